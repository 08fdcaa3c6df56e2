/*
 * Plans shop changes up to the day on which the run ends: from day 10, three days plan up to day
 * 13.
 */
import { planShopSchedules } from '../../market/plan-shop-schedules.ts'
import type { DowntimeStep } from './downtime-step.ts'

/** Shops open, close and restock. */
export const openAndRestockShops: DowntimeStep = ({ table, finance, days }) => {
  const market = planShopSchedules(table.shops, table.stock, finance.day + days)
  return market.length > 0 ? { market } : {}
}
