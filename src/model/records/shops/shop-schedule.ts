import { z } from '../../base/schema.ts'

/** A shop's repeating cycle of opening days, and how often its stock is filled up again. */
export const shopScheduleSchema = z
  .object({
    cycleDays: z.int().min(1).max(30),
    /** Days of the cycle (campaign day modulo `cycleDays`) on which the shop is open. None: it stays closed. */
    openDays: z.array(z.int().min(0).max(29)).max(30),
    /** 0: never. */
    restockEveryDays: z.int().min(0).max(3650),
    /** What each limited stock line is raised to, at least. */
    restockQuantity: z.int().min(1).max(100_000),
    lastRestockDay: z.int().min(0).max(1_000_000_000),
  })
  .refine(
    ({ cycleDays, openDays }) => new Set(openDays).size === openDays.length && openDays.every((day) => day < cycleDays),
    'Choose distinct opening days within the cycle.',
  )

export type ShopSchedule = z.infer<typeof shopScheduleSchema>
