/*
 * Describes how a single property is let: its tenant, income and upkeep in copper with a period of
 * 1 to 3650 days, and DM-only notes.
 */
import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { copper, id, periodDays } from '../fields.ts'

/** How a property is let. */
export const propertyRentalSchema = z.strictObject({
  propertyId: id,
  tenant: z.string().max(160),
  occupied: z.boolean(),
  active: z.boolean(),
  incomeCopper: copper,
  upkeepCopper: copper,
  periodDays,
  notes: dmOnly(z.string().max(2000).default('')),
})

export type PropertyRental = z.infer<typeof propertyRentalSchema>
