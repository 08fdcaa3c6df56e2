/*
 * Gives the shape of the agreement that an order stores beside its request. The request holds the
 * customer's choices, and the terms hold what came of them: an animal's bare id there stands here
 * with its name and quantity. The offer is embedded whole and names are copied next to their ids,
 * so the terms can be read without looking up the current records. Fields are checked one by one:
 * whoever builds the terms has to make the price agree with its lines. Objects are strict, so a
 * new field must be declared here before an order that carries it can be read.
 */
import { z } from '../../base/schema.ts'
import { copper, id, key, name, quantity, trimmed } from '../fields.ts'
import { lessonCategories, serviceProviderKinds, settlementSizes } from './service-kinds.ts'
import { serviceOfferSchema } from './service-offer.ts'
import { letterText, mealsPerNight, orderUnits } from './service-order-request.ts'
import { deciMiles } from './service-routes.ts'

/** A name as it was when the order was placed; it may be empty. */
const nameThen = z.string().max(160)

/** What was agreed when the order was placed: later changes of the offer don't touch it. */
export const serviceOrderTermsSchema = z.strictObject({
  kind: z.enum(serviceProviderKinds),
  providerName: name,
  specialty: z.string().max(60).optional(),
  npcId: id,
  npcName: name,
  shopId: id,
  shopName: name,
  locationId: id,
  placeName: name,
  offer: serviceOfferSchema,
  units: orderUnits,
  beneficiaries: z.array(z.strictObject({ purseId: id, name: nameThen })).max(20),
  inn: z
    .strictObject({ tierKey: key, tierName: name, nightCopper: copper, mealCopper: copper, meals: mealsPerNight })
    .optional(),
  components: z
    .array(
      z.strictObject({
        key,
        label: name,
        /** Null: the provider supplies it. */
        holdingId: id.nullable(),
        holdingName: nameThen.optional(),
        quantity,
        supplied: z.enum(['party', 'provider']),
        copper,
        consumed: z.boolean(),
      }),
    )
    .max(10),
  /** How the price came about. */
  lines: z.array(z.strictObject({ label: z.string().max(300), copper })).max(20),
  priceCopper: copper,
  review: z.enum(['auto', 'dm']),
  workDays: z.int().min(0).max(3650),
  settlement: z.enum(settlementSizes),
  stabling: z
    .strictObject({
      animals: z.array(z.strictObject({ holdingId: id, name: nameThen, quantity })).max(50),
      feed: z.boolean(),
      nights: z.int().min(1).max(365),
    })
    .optional(),
  route: z
    .strictObject({
      key,
      toLocationId: id,
      placeName: nameThen,
      deciMiles,
      passengers: z.int().min(1).max(500),
      paceMilesPerDay: z.int().min(1).max(200),
    })
    .optional(),
  letter: z
    .strictObject({
      recipientNpcId: id,
      recipientName: nameThen,
      locationId: id,
      placeName: nameThen,
      deciMiles,
      text: letterText,
    })
    .optional(),
  lessons: z
    .strictObject({
      pupilId: id,
      pupilName: nameThen,
      category: z.enum(lessonCategories),
      topic: trimmed(1, 160),
      dayCopper: copper,
      maxDays: z.int().min(1).max(250),
    })
    .optional(),
  item: z.strictObject({ holdingId: id, name: nameThen, notesBefore: z.string().max(4000) }).optional(),
})

/**
 * Inferred from the schema, so a change there reaches all users of this type. A component's
 * holding may be null, but its key can't be left out.
 */
export type ServiceOrderTerms = z.infer<typeof serviceOrderTermsSchema>
