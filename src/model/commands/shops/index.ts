import { shopLocation } from './shop-location.ts'
import { shopSchedule } from './shop-schedule.ts'

/** Where a shop is, and when it is open. */
export const shopCommands = [shopLocation, shopSchedule] as const
