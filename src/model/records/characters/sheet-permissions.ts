import { z } from '../../base/schema.ts'
import { abilityKeys } from './abilities.ts'
import type { CharacterSheet } from './character-sheet.ts'

/** The sheet's fields that the DM can open or lock for the player, with the names the DM reads. */
export const sheetFieldLabels = {
  name: 'Character name',
  portrait: 'Portrait',
  species: 'Species / subrace',
  classes: 'Classes / subclasses',
  background: 'Background',
  level: 'Level',
  edition: 'Rules edition',
  description: 'Personality & description',
  scores: 'Ability scores',
  proficiency: 'Proficiency bonus',
  saves: 'Saving throw training',
  skills: 'Skill training',
  maxHp: 'Maximum HP',
  ac: 'Armor class',
  speed: 'Speed',
  initiative: 'Initiative bonus',
  hitDice: 'Hit dice',
  spellAbility: 'Spellcasting ability',
  spellAttackExtra: 'Spell attack bonus',
  spellDcExtra: 'Spell save DC bonus',
  attacks: 'Attacks & damage',
  spells: 'Known spells',
  slots: 'Spell slot limits',
  resources: 'Resource definitions & limits',
  equipment: 'Add / edit inventory',
  coins: 'Adjust currency',
  features: 'Features & traits',
  source: 'Source credits',
} as const

/** What refusals call the sheet's fields. */
export const sheetFieldNames: Record<keyof CharacterSheet, string> = {
  ...sheetFieldLabels,
  version: 'Version',
  hp: 'Current HP',
  tempHp: 'Temporary HP',
  xp: 'Experience points',
  milestoneLevel: 'Milestone level',
  inspiration: 'Inspiration',
  deathSuccesses: 'Death save successes',
  deathFailures: 'Death save failures',
  conditions: 'Conditions',
  slots: 'Spell slots',
  resources: 'Limited-use resources',
  equipment: 'Equipment',
  coins: 'Coins',
  notes: 'Notes',
}

const partNames: Partial<Record<string, string>> = {
  bonus: 'attack bonus',
  current: 'remaining',
  damage: 'damage dice',
  equipped: 'worn',
  extra: 'extra bonus',
  formula: 'roll formula',
  max: 'maximum',
  rank: 'proficiency',
  requiresAttunement: 'attunement',
  unitCopper: 'value each (cp)',
  weight: 'unit weight',
}

/** What the screen calls a part of a field, such as a spell's formula or an ability. */
export const sheetPartName = (part: string) =>
  partNames[part] ?? (abilityKeys.some((ability) => ability === part) ? part.toUpperCase() : part)

export type SheetPermissionKey = keyof typeof sheetFieldLabels

export const sheetPermissionKeys = Object.keys(sheetFieldLabels) as SheetPermissionKey[]

/** What the DM lets a player change, field by field; a field without an entry follows the general rule. */
export const sheetPermissionsSchema = z.partialRecord(z.enum(sheetPermissionKeys), z.boolean())

export type SheetPermissions = z.infer<typeof sheetPermissionsSchema>
