import { z } from '../../base/schema.ts'
import { copper, day, id, name } from '../fields.ts'
import { period } from './estate-fields.ts'

const managerDuties = ['deliveries', 'projects', 'rent', 'supplies', 'staff', 'reports'] as const

/** Somebody who works at a property; a manager also spends money for its owner. */
export const estateStaffSchema = z.strictObject({
  id,
  propertyId: id,
  name,
  role: name,
  /** The account of the NPC that it is. */
  npcId: id.optional(),
  wageCopper: copper,
  periodDays: period,
  status: z.enum(['proposed', 'active', 'paused', 'dismissed', 'denied']),
  manager: z.boolean(),
  duties: z.array(z.enum(managerDuties)).max(6),
  budgetCopper: copper,
  budgetPeriodDays: period,
  budgetStartDay: day,
  budgetSpentCopper: copper,
  notes: z.string().max(2000),
})

export type EstateStaff = z.infer<typeof estateStaffSchema>
