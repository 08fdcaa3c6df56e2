import { z } from '../../base/schema.ts'
import { copper, day, id, name, periodDays } from '../fields.ts'

export const managerDuties = ['deliveries', 'projects', 'rent', 'supplies', 'staff', 'reports'] as const

/**
 * Somebody who works at a property; a manager also spends money for its owner. Players send their proposals back whole, so
 * no field is the DM's alone: it would be lost.
 */
export const estateStaffSchema = z.strictObject({
  id,
  propertyId: id,
  name,
  role: name,
  /** The purse of the NPC that it is. */
  npcId: id.optional(),
  wageCopper: copper,
  periodDays,
  status: z.enum(['proposed', 'active', 'paused', 'dismissed', 'denied']),
  manager: z.boolean(),
  duties: z.array(z.enum(managerDuties)).max(6),
  budgetCopper: copper,
  budgetPeriodDays: periodDays,
  budgetStartDay: day,
  budgetSpentCopper: copper,
  notes: z.string().max(2000),
})

export type EstateStaff = z.infer<typeof estateStaffSchema>
