import { z } from '../../base/schema.ts'
import { told } from '../who-reads.ts'
import { between, copper, day, id, key, minuteOfDay, name, weight } from '../fields.ts'
import { smithSkills, workDays } from './smith-profile.ts'

const chosenPartSchema = z.strictObject({
  partKey: key,
  optionKey: key,
  materialKey: key,
  /** What the customer brings for it; null: the smith supplies the material. */
  holdingId: id.nullable(),
})

/** What a customer wants to have made. */
export const smithDesignSchema = z.strictObject({
  itemKey: key,
  name,
  engraving: z.string().max(500),
  enchantmentKey: key.nullable(),
  parts: z.array(chosenPartSchema).min(1).max(30),
})

export type ChosenPart = z.infer<typeof chosenPartSchema>
export type SmithDesign = z.infer<typeof smithDesignSchema>

/** What was agreed when the commission was placed: later changes of the forge don't touch it. */
export const smithOrderTermsSchema = z.strictObject({
  design: smithDesignSchema,
  makerId: id,
  makerName: name,
  skill: z.enum(smithSkills),
  quality: z.string().max(1000),
  shopId: id,
  shopName: name,
  locationId: id,
  costCopper: copper,
  valueCopper: copper,
  workDays: between(1, 3650),
  weight,
  kind: z.enum(['weapon', 'armor']),
  description: z.string().max(24_000),
  materials: z
    .array(
      z.strictObject({
        materialKey: key,
        quantity: between(1, 3_000_000),
        holdingId: id.nullable(),
        name,
        unit: name,
        rarity: z.string().max(20),
        valueCopper: copper,
      }),
    )
    .max(30),
})

export type SmithOrderTerms = z.infer<typeof smithOrderTermsSchema>

export const smithOrderSchema = z.strictObject({
  id,
  /** Who pays. */
  purseId: id,
  /** Who ordered it with the party's money where only a hidden group is: nobody else hears of it. */
  askedBy: told(id.optional()),
  terms: smithOrderTermsSchema,
  orderedDay: day,
  orderedMinute: minuteOfDay,
  progressDays: workDays,
  status: z.enum(['active', 'paused', 'ready', 'claimed', 'cancelled']),
  completedDay: day.optional(),
  completedMinute: minuteOfDay.optional(),
  claimedDay: day.optional(),
  message: z.string().max(1000),
})

export type SmithOrder = z.infer<typeof smithOrderSchema>
