import { z } from '../../base/schema.ts'
import { copper, key, name, weight } from '../fields.ts'
import { lessonCategories } from './service-kinds.ts'

/** A material that an offer needs. */
const serviceComponentSchema = z.strictObject({
  key,
  label: name,
  /** What a handed-over holding must be made of. */
  materialKey: key.optional(),
  /** The least that a handed-over holding must be worth. */
  minCopper: copper,
  quantity: z.int().min(1).max(1000),
  /** The quantity counts for each unit ordered. */
  perUnit: z.boolean(),
  /** The material is used up. */
  consumed: z.boolean(),
  supply: z.enum(['party', 'provider', 'either']),
  /** The provider's price for each piece it supplies. */
  supplyCopper: copper,
})

export type ServiceComponent = z.infer<typeof serviceComponentSchema>

const serviceTimeSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('instant'), castingMinutes: z.int().min(0).max(14_400).optional() }),
  z.strictObject({ kind: z.literal('downtime-days'), days: z.int().min(1).max(3650), perUnit: z.boolean() }),
  z.strictObject({ kind: z.literal('per-night'), maxNights: z.int().min(1).max(365) }),
  z.strictObject({ kind: z.literal('training') }),
  z.strictObject({ kind: z.literal('delivery') }),
  z.strictObject({ kind: z.literal('coach') }),
])

export type ServiceTime = z.infer<typeof serviceTimeSchema>

/** What the customer receives: nothing but the service done, or an item. */
const serviceOutputSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('record') }),
  z.strictObject({
    kind: z.literal('holding'),
    name,
    unitCopper: copper,
    weight,
    category: z.string().max(80),
    notes: z.string().max(1500),
  }),
])

/** A class of rooms. */
const innTierSchema = z.strictObject({
  key,
  name,
  /** For each guest and night. */
  nightCopper: copper,
  mealCopper: copper,
  offered: z.boolean(),
})

export type InnTier = z.infer<typeof innTierSchema>

export const serviceOfferSchema = z.strictObject({
  key,
  name,
  description: z.string().max(1500),
  /** Only what the DM approved can be ordered. */
  approved: z.boolean(),
  /** For each unit, night, mile or day, as the kind of service counts. */
  priceCopper: copper,
  spellLevel: z.int().min(0).max(9).optional(),
  time: serviceTimeSchema,
  /** `dm`: every order waits for the DM. */
  review: z.enum(['auto', 'dm']),
  maxUnits: z.int().min(1).max(100).optional(),
  components: z.array(serviceComponentSchema).max(5).optional(),
  output: serviceOutputSchema,
  tiers: z.array(innTierSchema).max(10).optional(),
  /** The offer looks at one item that the customer carries. */
  target: z.literal('held-item').optional(),
  category: z.enum(lessonCategories).optional(),
  /** Feed for each animal and night. */
  feedCopper: copper.optional(),
  /** The most days of lessons. */
  maxDays: z.int().min(1).max(250).optional(),
})

export type ServiceOffer = z.infer<typeof serviceOfferSchema>
