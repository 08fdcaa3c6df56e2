/*
 * Turns the quoted path at the start of a refusal into words from the screen, looking up in the
 * draft whose value it is.
 */
import { isRecord } from '#model/base/is-record.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'

const fieldNames: Partial<Record<string, string>> = {
  partySize: 'Party size',
  level: 'Party level',
  round: 'Round',
  name: 'The name',
  notes: 'The notes',
  hp: 'HP',
  maxHp: 'Max HP',
  ac: 'AC',
  initiative: 'Initiative',
  initiativeBonus: 'The initiative modifier',
  conditions: 'Conditions',
  cr: 'CR',
  xp: 'XP',
  quantity: 'Quantity',
  unitCopper: 'The value',
  value: 'The value players see',
  weight: 'Weight',
  cp: 'CP',
  sp: 'SP',
  ep: 'EP',
  gp: 'GP',
  pp: 'PP',
}

/** A refused value is named as the code has it; this is whose it is, and what its field is called on the screen. */
export function withFieldName(fault: string, draft: Encounter | undefined): string {
  // With "combatants.0.maxHp" and a first fighter called Grub, the path becomes "Grub: Max HP". A
  // field that isn't listed keeps its quoted path.
  return fault.replace(/^"([\w.]+)"/, (path, parts: string) => {
    const steps = parts.split('.')
    const { [steps.pop() ?? '']: field } = fieldNames
    let place: unknown = draft
    let owner = ''
    for (const step of steps) {
      place = isRecord(place) || Array.isArray(place) ? (place as Record<string, unknown>)[step] : undefined
      // The innermost name wins. The draft's own name is never looked at, so "round" becomes plain
      // "Round".
      if (isRecord(place) && typeof place['name'] === 'string') owner = place['name']
    }
    return field ? `${owner ? `${owner}: ` : ''}${field}` : path
  })
}
