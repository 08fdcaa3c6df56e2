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
}

/** A refused value is named as the code has it; this is whose it is, and what its field is called on the screen. */
export function withFieldName(fault: string, draft: Encounter | undefined): string {
  return fault.replace(/^"(?:combatants\.(\d+)\.)?(\w+)"/, (path, index: string | undefined, field: string) => {
    const { [field]: name } = fieldNames
    const { name: whose } = draft?.combatants[Number(index)] ?? {}
    return name ? `${whose ? `${whose}: ` : ''}${name}` : path
  })
}
