/*
 * Describes kinds of property as data: a list of capabilities, plus optional blocks with the terms
 * for storage, rental, staff, recipes and ships. The schema doesn't tie the two together, so
 * `rental` may be listed without rental terms, and code that needs the terms has to check for the
 * block itself.
 */
import { z } from '../../base/schema.ts'
import { copper, key, name, periodDays } from '../fields.ts'
import { shipConfigSchema } from '../fleet/ship-config.ts'
import { shipyardConfigSchema } from '../fleet/ship-facility.ts'
import { propertyTypes } from '../property/property-particulars.ts'
import { storageWeight } from './estate-fields.ts'
import { propertyRecipeSchema } from './property-recipe.ts'

/**
 * The `as const` keeps the literal names, which both the enum in the template and the
 * `PropertyCapability` type are built from. There are 16, which is also the limit of a template's
 * `capabilities`; with a seventeenth, a template could no longer list them all.
 */
export const propertyCapabilities = [
  'storage',
  'rental',
  'construction-site',
  'trade',
  'crafting',
  'lodging',
  'farming',
  'extraction',
  'stabling',
  'postal',
  'research',
  'training',
  'healing',
  'administration',
  'defense',
  'transport',
] as const

export type PropertyCapability = (typeof propertyCapabilities)[number]

/** What a kind of property is, and what it can do. */
export const propertyTemplateSchema = z.strictObject({
  key,
  name,
  propertyType: z.enum(propertyTypes),
  capabilities: z.array(z.enum(propertyCapabilities)).max(16),
  storage: z
    .strictObject({ defaultAccess: z.enum(['party-members', 'owner']), capacityWeight: storageWeight })
    .optional(),
  rental: z.strictObject({ incomeCopper: copper, upkeepCopper: copper, periodDays }).optional(),
  /** Whom the place needs. */
  staff: z
    .array(
      z.strictObject({
        role: name,
        minimum: z.int().min(0).max(1000),
        wageCopper: copper,
        periodDays,
        purpose: z.enum(['operation', 'automation']),
      }),
    )
    .max(30)
    .optional(),
  recipes: z.array(propertyRecipeSchema).max(100).optional(),
  /** The property is a ship, or a dock or shipyard. */
  ship: shipConfigSchema.optional(),
  shipyard: shipyardConfigSchema.optional(),
})

export type PropertyTemplate = z.infer<typeof propertyTemplateSchema>
