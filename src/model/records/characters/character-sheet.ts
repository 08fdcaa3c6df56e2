import { z } from '../../base/schema.ts'
import { cutText } from '../../base/text.ts'
import { image, storedCopper, storedId, weight } from '../fields.ts'
import { itemUsesSchema } from '../items/item-uses.ts'
import { attunementText } from '../items/unidentified-cover.ts'
import { abilityKeys, skillNames } from './abilities.ts'

const shortLength = 120
const shortText = z.string().trim().max(shortLength)
const filledText = shortText.min(1)
const longLength = 12_000
const longText = z.string().max(longLength)
const count = z.int().min(0).max(9999)
const bonus = z.int().min(-100).max(100)
const score = z.int().min(1).max(30)

const portrait = z
  .string()
  .max(500_000)
  .regex(
    /^(?:data:image\/(?:png|jpeg|webp);base64,[A-Za-z0-9+/=]+|\/art\/[a-z0-9-]+\.webp)?$/,
    'A portrait must be a PNG, JPEG or WebP picture.',
  )

/** How well a save or skill is trained: the roll adds `rank` times the proficiency bonus, and `extra`. */
const trainingEntrySchema = z.object({ rank: z.int().min(0).max(2), extra: bonus })

/**
 * An item as the sheet shows it; a line that isn't saved yet has no id. What is optional at the end only a file tells, and
 * the characters that are made of it: what a campaign's character carries has it already.
 */
const sheetEquipmentLineSchema = z.object({
  id: storedId.optional(),
  name: z.string(),
  kind: z.enum(['item', 'property']).optional(),
  unitCopper: storedCopper.optional(),
  quantity: z.int().min(0),
  notes: z.string(),
  weight,
  equipped: z.boolean(),
  category: z.string().max(80).optional(),
  image: image.optional(),
  uses: itemUsesSchema.optional(),
  requiresAttunement: attunementText.optional(),
})

const sheetAttackSchema = z.object({ name: filledText, bonus, damage: shortText, notes: longText })

const sheetSpellSchema = z.object({
  name: filledText,
  level: count.max(9),
  prepared: z.boolean(),
  description: longText,
  formula: shortText,
  source: z.string().max(4000),
})

const spellSlotLimitSchema = z.object({ level: z.int().min(1).max(9), max: count.max(99), used: count.max(99) })

const sheetResourceSchema = z.object({
  name: filledText,
  max: count,
  current: count,
  recovery: z.enum(['short', 'long', 'manual']),
})

const coinCount = z.int().min(0)

/** A character's sheet. Its fields stand in the order in which every device writes them. */
export const characterSheetSchema = z
  .object({
    version: z.literal(1),
    name: filledText,
    species: shortText,
    classes: shortText,
    background: shortText,
    level: z.int().min(1).max(20),
    xp: z.int().min(0).max(100_000_000).optional(),
    milestoneLevel: z.int().min(1).max(20).optional(),
    edition: z.enum(['2014', '2024', 'custom']),
    description: longText,
    portrait,
    scores: z.object({ str: score, dex: score, con: score, int: score, wis: score, cha: score }),
    proficiency: z.int().min(0).max(20),
    saves: z.record(z.enum(abilityKeys), trainingEntrySchema),
    skills: z.partialRecord(z.enum(skillNames), trainingEntrySchema),
    hp: count,
    maxHp: count,
    tempHp: count,
    ac: count.max(99),
    speed: shortText,
    initiative: bonus,
    inspiration: z.boolean(),
    deathSuccesses: count.max(3),
    deathFailures: count.max(3),
    conditions: shortText,
    hitDice: shortText,
    spellAbility: z.enum(abilityKeys),
    spellAttackExtra: bonus,
    spellDcExtra: bonus,
    attacks: z.array(sheetAttackSchema).max(50),
    spells: z.array(sheetSpellSchema).max(200),
    slots: z.array(spellSlotLimitSchema).max(9),
    resources: z.array(sheetResourceSchema).max(50),
    equipment: z.array(sheetEquipmentLineSchema).max(10_000),
    coins: z.object({ cp: coinCount, sp: coinCount, ep: coinCount, gp: coinCount, pp: coinCount }),
    features: longText,
    notes: longText,
    source: longText,
  })
  .refine(
    (sheet) =>
      sheet.hp <= sheet.maxHp &&
      sheet.resources.every((resource) => resource.current <= resource.max) &&
      sheet.slots.every((slot) => slot.used <= slot.max) &&
      new Set(sheet.slots.map((slot) => slot.level)).size === sheet.slots.length,
    'Current HP/resources and used slots must fit their maximums; slot levels must be unique.',
  )

/** As much of a text as a sheet's short fields hold, in the form in which they keep it. */
export function shortSheetText(text: string): string {
  return cutText(text.trim(), shortLength).trimEnd()
}

const lackOfRoom = '\n\n(There was no room for the rest.)'

/** As much of a text as a sheet's long fields hold; what is missing is told there, since nobody typed it just now. */
export function longSheetText(text: string): string {
  return text.length <= longLength ? text : cutText(text, longLength - lackOfRoom.length) + lackOfRoom
}

export type CharacterSheet = z.infer<typeof characterSheetSchema>
export type TrainingEntry = z.infer<typeof trainingEntrySchema>
export type SheetEquipmentLine = z.infer<typeof sheetEquipmentLineSchema>
export type SheetAttack = z.infer<typeof sheetAttackSchema>
export type SheetSpell = z.infer<typeof sheetSpellSchema>
export type SheetResource = z.infer<typeof sheetResourceSchema>
