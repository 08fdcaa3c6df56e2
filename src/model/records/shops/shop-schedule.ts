import { z } from '../../base/schema.ts'

/** Opening days and restocking of a shop. */
export const shopScheduleSchema = z.looseObject({})

export type ShopSchedule = z.infer<typeof shopScheduleSchema>
