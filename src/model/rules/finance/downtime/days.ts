import { propertyOperationsQuote } from '../../estates/days/property-operations-quote.ts'
import { simulatePropertyDays } from '../../estates/days/simulate-property-days.ts'
import { scheduleGrounds } from '../../estates/operating-readiness.ts'
import { planShopSchedules } from '../../market/plan-shop-schedules.ts'
import { Agreements } from '../agreements.ts'
import type { DowntimeStep } from './downtime-step.ts'

/**
 * Day after day, agreements are settled, then shops open and restock, and with what is left, projects, deliveries, letters
 * and standing orders go on: so a month at once brings what its single days would.
 */
export const passDays: DowntimeStep = ({ table, finance, days, evening, journeyIds, balances }) => {
  const agreements = new Agreements(finance, balances)
  const market = days > 0 ? planShopSchedules(table.shops, table.stock, finance.day + days) : []
  const estates = simulatePropertyDays({ table, finance, days, evening, balances, agreements, journeyIds, market })
  if (!estates) {
    const grounds = scheduleGrounds(table)
    for (let passed = 0; passed < days; passed += 1) agreements.passDay(grounds)
  }
  return {
    ...agreements.outcome(),
    ...(market.length > 0 && { market }),
    ...(estates && { estates, propertyOperations: propertyOperationsQuote(table, estates) }),
  }
}
