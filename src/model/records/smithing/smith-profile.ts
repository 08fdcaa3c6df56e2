/*
 * Describes a forge as nested strict records, which refuse unknown fields: a profile holds
 * materials, items and enchantments, an item its parts, and a part its styles. Parts point to
 * materials by key, so one material can serve many parts. Orders reuse the skills and the range of
 * work days, so narrowing either also affects commissions already stored.
 */
import { z } from '../../base/schema.ts'
import { between, copper, id, key, name, trimmed, weight } from '../fields.ts'

/** The lowest first. */
export const smithSkills = ['apprentice', 'journeyman', 'expert', 'master', 'legendary'] as const
/**
 * Not the rarities of shop stock, which have 'magic' but neither 'very rare' nor 'legendary'.
 */
export const materialRarities = ['common', 'uncommon', 'rare', 'very rare', 'legendary'] as const

/** Days of work that something adds. */
export const workDays = between(0, 3650)

/**
 * Zero is allowed and cancels whatever it multiplies; the time multiplier has a range of its own,
 * from 0.01.
 */
const factor = z.number().min(0).max(1000)

const smithMaterialSchema = z.strictObject({
  materialKey: key,
  name,
  unit: name,
  rarity: z.enum(materialRarities),
  unitCopper: copper,
  rarityMultiplier: factor,
  /** Units in stock; null: as much as anybody needs. */
  quantity: between(0, 1_000_000_000).nullable(),
})

const smithStyleSchema = z.strictObject({ key, name, description: z.string().max(500), copper, days: workDays })

/**
 * At least one option is required, because a chosen part in an order must name an option key.
 */
const smithPartSchema = z.strictObject({
  key,
  name,
  /** Units of whichever material it is made of. */
  quantity: between(1, 100_000),
  materialKeys: z.array(key).min(1).max(100),
  options: z.array(smithStyleSchema).min(1).max(100),
})

/**
 * Labour takes at least one day, as do the agreed work days of an order; styles and enchantments
 * may add none.
 */
const smithItemSchema = z.strictObject({
  key,
  name,
  kind: z.enum(['weapon', 'armor']),
  baseCopper: copper,
  laborCopper: copper,
  laborDays: between(1, 3650),
  weight,
  description: z.string().max(1500),
  parts: z.array(smithPartSchema).min(1).max(30),
})

/**
 * An order may go without one by a null key, so a profile's list of these may be empty.
 */
const smithEnchantmentSchema = z.strictObject({
  key,
  name,
  description: z.string().max(1500),
  minimumSkill: z.enum(smithSkills),
  approved: z.boolean(),
  copper,
  days: workDays,
  valueCopper: copper,
})

/** How a shop's forge works: its smith, what lies in stock and what can be ordered. */
export const smithProfileSchema = z.strictObject({
  shopId: id,
  npcId: id,
  skill: z.enum(smithSkills),
  magicalForge: z.boolean(),
  /** On the fees for labour. */
  priceMultiplier: factor,
  valueMultiplier: factor,
  timeMultiplier: z.number().min(0.01).max(1000),
  quality: trimmed(1, 1000),
  engravingCopper: copper,
  engravingDays: workDays,
  materials: z.array(smithMaterialSchema).min(1).max(100),
  items: z.array(smithItemSchema).min(1).max(100),
  enchantments: z.array(smithEnchantmentSchema).max(100),
})

export type SmithSkill = (typeof smithSkills)[number]
export type SmithMaterial = z.infer<typeof smithMaterialSchema>
export type SmithStyle = z.infer<typeof smithStyleSchema>
export type SmithPart = z.infer<typeof smithPartSchema>
export type SmithItem = z.infer<typeof smithItemSchema>
export type SmithEnchantment = z.infer<typeof smithEnchantmentSchema>
export type SmithProfile = z.infer<typeof smithProfileSchema>
