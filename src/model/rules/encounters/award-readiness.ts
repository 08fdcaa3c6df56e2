import type { Encounter } from '../../records/encounters/encounter.ts'

interface ReadinessInput {
  body: Pick<Encounter, 'tables'>
  /** Something isn't saved. */
  dirty: boolean
  /** A request is under way. */
  busy: boolean
  /** The campaign is closed. */
  closed: boolean
}

/** What keeps an encounter from being concluded; nothing when it can be. */
export function lootAwardReadiness({ body, dirty, busy, closed }: ReadinessInput): { conclude: string[] } {
  const common = [
    closed && 'Reopen this campaign before changing its encounters.',
    busy && 'Wait for the current request to finish.',
    dirty && 'Save the encounter changes first.',
  ]
  const undecided = body.tables.filter(({ selected }) => selected === null)
  return {
    conclude: [...common, ...undecided.map(({ name }) => `Choose or roll a result for ${name}.`)].filter(
      (sentence) => sentence !== false,
    ),
  }
}
