import { z } from '../../base/schema.ts'
import { told } from '../who-reads.ts'
import { copper, id, key, name, periodDays, trimmed } from '../fields.ts'
import { providerPresets, serviceProviderKinds, settlementSizes } from './service-kinds.ts'
import { serviceOfferSchema } from './service-offer.ts'
import {
  coachRouteSchema,
  coachTripSchema,
  courierDestinationSchema,
  courierRecipientSchema,
} from './service-routes.ts'
import { serviceRumourSchema } from './service-rumour.ts'

const hireRoleSchema = z.strictObject({ key, name, wageCopper: copper, periodDays, npcId: id.optional() })

const bankLoanTermsSchema = z.strictObject({
  /** Interest of each period, in hundredths of a percent. */
  rateBps: z.int().min(0).max(100_000),
  periodDays,
  compound: z.boolean(),
  maxCopper: copper,
})

/** What a provider that leads to another screen offers there. */
const serviceLinkSchema = z.strictObject({
  loan: bankLoanTermsSchema.optional(),
  roles: z.array(hireRoleSchema).max(20).optional(),
})

/** Somebody who does things for money: a temple, an inn, a courier. */
export const serviceProviderSchema = z.strictObject({
  id,
  kind: z.enum(serviceProviderKinds),
  preset: z.enum(providerPresets),
  specialty: trimmed(0, 60).optional(),
  /** The shop where the service is given, and the NPC who gives it. */
  shopId: id,
  npcId: id,
  name,
  description: z.string().max(1500),
  /** It takes no orders for now. */
  paused: z.strictObject({ reason: trimmed(1, 500) }).optional(),
  /** Orders that cost more wait for the DM. */
  reviewAboveCopper: copper.optional(),
  settlement: z.enum(settlementSizes).optional(),
  offers: z.array(serviceOfferSchema).max(200),
  rumours: z.array(serviceRumourSchema).max(200).optional(),
  link: serviceLinkSchema.optional(),
  routes: z.array(coachRouteSchema).max(50).optional(),
  destinations: z.array(courierDestinationSchema).max(200).optional(),
  // Only in a player's copy, which lacks what these are worked out from.
  recipients: z.array(courierRecipientSchema).max(500).optional(),
  trips: z.array(coachTripSchema).max(5000).optional(),
  /** Who takes lessons here by now, whoever pays for them. */
  pupils: z
    .array(z.strictObject({ offerKey: key, purseId: id }))
    .max(5000)
    .optional(),
  /** Which characters and animals have a place here for tonight, whoever pays for it. */
  staying: told(z.array(id).max(5000).optional()),
})

export type HireRole = z.infer<typeof hireRoleSchema>
export type BankLoanTerms = z.infer<typeof bankLoanTermsSchema>
export type ServiceLink = z.infer<typeof serviceLinkSchema>
export type ServiceProvider = z.infer<typeof serviceProviderSchema>
