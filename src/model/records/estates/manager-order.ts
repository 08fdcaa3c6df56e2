/*
 * Validates orders to a manager by their `kind`, which picks one strict shape, so a field that
 * belongs to another kind is refused rather than dropped. A standing order wraps one such order
 * with its budget, its period and the next day it concerns, while `dutyFor` ties each kind to a
 * staff duty.
 */
import { z } from '../../base/schema.ts'
import { copper, day, id, key, periodDays, quantity } from '../fields.ts'
import { deliveryDays } from './estate-fields.ts'
import type { EstateStaff } from './estate-staff.ts'

/** What a letter or a standing order tells a property's manager to do. */
export const managerOrderSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('market'),
    exchangeId: id,
    commodityId: key,
    direction: z.enum(['buy', 'sell']),
    quantity,
    limitCopper: copper,
  }),
  z.strictObject({ kind: z.literal('message'), text: z.string().min(1).max(2000) }),
  z.strictObject({ kind: z.literal('report') }),
  z.strictObject({ kind: z.literal('project'), jobId: id, active: z.boolean() }),
  z.strictObject({ kind: z.literal('rent'), active: z.boolean() }),
  z.strictObject({ kind: z.literal('staff'), staffId: id, active: z.boolean() }),
  z.strictObject({
    kind: z.literal('supply'),
    stockId: id,
    quantity,
    materialKey: key,
    deliveryDays,
    deliveryCopper: copper,
  }),
])

export type ManagerOrder = z.infer<typeof managerOrderSchema>

/**
 * Typed over the kinds of the union, so a new kind doesn't compile until it has a duty here. Kinds
 * may share one: `market` and `supply` both give `supplies`.
 */
export const dutyFor: Readonly<Record<ManagerOrder['kind'], EstateStaff['duties'][number]>> = {
  message: 'reports',
  report: 'reports',
  project: 'projects',
  rent: 'rent',
  staff: 'staff',
  supply: 'supplies',
  market: 'supplies',
}

/** An order that repeats. */
export const standingOrderSchema = z.strictObject({
  id,
  propertyId: id,
  managerId: id,
  order: managerOrderSchema,
  budgetCopper: copper,
  periodDays,
  nextDay: day,
  active: z.boolean(),
  receipt: z.string().max(2000),
  /** It paused itself, and the DM hasn't looked at it since. */
  held: z.literal(true).optional(),
})

export type StandingOrder = z.infer<typeof standingOrderSchema>
