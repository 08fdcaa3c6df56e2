import { z } from '../../base/schema.ts'
import { allDistinct } from '../fields.ts'

/** A shop's repeating cycle of opening days, and how its stock comes back. */
export const shopScheduleSchema = z
  .object({
    cycleDays: z.int().min(1).max(30),
    openDays: z.array(z.int().min(0).max(29)).max(30),
    /** 0: the stock never comes back by itself. */
    restockEveryDays: z.int().min(0).max(3650),
    restockQuantity: z.int().min(1).max(100_000),
    lastRestockDay: z.int().min(0).max(1_000_000_000),
  })
  .refine(
    ({ openDays, cycleDays }) => allDistinct(openDays) && openDays.every((day) => day < cycleDays),
    'Choose distinct opening days within the cycle.',
  )

export type ShopSchedule = z.infer<typeof shopScheduleSchema>
