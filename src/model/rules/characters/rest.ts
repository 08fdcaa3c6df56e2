import type { CampaignTable } from '../../records/campaign-table.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'

/** The last rest of each kind that the DM gave a character, by its id. */
export type LastRests = Partial<Record<'short' | 'long', string | undefined>>

export function lastRests({ journal }: CampaignTable, purseId: string): LastRests {
  const last = (kind: keyof LastRests) =>
    journal.world?.timeHistory?.findLast(({ rest, purseIds }) => rest === kind && purseIds.includes(purseId))?.id
  return { short: last('short'), long: last('long') }
}

/** How somebody has rested since: a long rest gives back what a short one does. */
export function restSince(earlier: LastRests, now: LastRests): keyof LastRests | undefined {
  return (['long', 'short'] as const).find((kind) => now[kind] !== undefined && now[kind] !== earlier[kind])
}

export function afterShortRest({ resources }: CharacterSheet): Pick<CharacterSheet, 'resources'> {
  return { resources: recovered(resources, (recovery) => recovery === 'short') }
}

/** Temporary hit points, hit dice and conditions are for the players to settle. */
export function afterLongRest({ maxHp, slots, resources }: CharacterSheet): Partial<CharacterSheet> {
  return {
    hp: maxHp,
    deathSuccesses: 0,
    deathFailures: 0,
    slots: slots.map((slot) => ({ ...slot, used: 0 })),
    resources: recovered(resources, (recovery) => recovery !== 'manual'),
  }
}

/** The sheet after a rest. */
export function applyRest(sheet: CharacterSheet, rest: 'short' | 'long'): CharacterSheet {
  return { ...sheet, ...(rest === 'long' ? afterLongRest(sheet) : afterShortRest(sheet)) }
}

type Resources = CharacterSheet['resources']

function recovered(resources: Resources, isDue: (recovery: Resources[number]['recovery']) => boolean): Resources {
  return resources.map((resource) => (isDue(resource.recovery) ? { ...resource, current: resource.max } : resource))
}
