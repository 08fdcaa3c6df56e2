import { propertyOperationsQuote } from '../../estates/days/property-operations-quote.ts'
import { simulatePropertyDays } from '../../estates/days/simulate-property-days.ts'
import type { DowntimeStep } from './downtime-step.ts'

/** Projects, deliveries, letters and standing orders go on, with what the agreements of these days leave. */
export const runEstates: DowntimeStep = ({ finance, ...days }, { rules }) => {
  const estates = simulatePropertyDays({ ...days, finance: { ...finance, rules } })
  return estates
    ? { estates, rules: estates.rules, propertyOperations: propertyOperationsQuote(days.table, estates) }
    : {}
}
