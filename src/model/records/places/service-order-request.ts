/*
 * Describes what a customer may send when ordering, with purses, holdings, tiers and routes named
 * by id or key only. The sections for inn, stabling, route and letter are each optional, and
 * nothing here ties them to a kind of provider.
 */
import { z } from '../../base/schema.ts'
import { id, key, trimmed } from '../fields.ts'

export const orderUnits = z.int().min(1).max(1000)
/**
 * Zero means a stay without meals. The agreed terms use this same limit.
 */
export const mealsPerNight = z.int().min(0).max(3)
export const letterText = trimmed(1, 2000)

/** A material that the customer brings along. */
const componentContributionSchema = z.strictObject({
  componentKey: key,
  holdingId: id,
  quantity: z.int().min(1).max(1000),
})

export type ComponentContribution = z.infer<typeof componentContributionSchema>

/** What a customer asks a provider for. */
export const serviceOrderRequestSchema = z.strictObject({
  beneficiaryPurseIds: z.array(id).max(20),
  units: orderUnits,
  contributions: z.array(componentContributionSchema).max(10),
  inn: z.strictObject({ tierKey: key, meals: mealsPerNight }).optional(),
  itemHoldingId: id.optional(),
  stabling: z.strictObject({ animalHoldingIds: z.array(id).min(1).max(50), feed: z.boolean() }).optional(),
  routeKey: key.optional(),
  letter: z.strictObject({ recipientNpcId: id, text: letterText }).optional(),
})

export type ServiceOrderRequest = z.infer<typeof serviceOrderRequestSchema>
