import { useDeferredValue } from 'react'
import { ReportsScreen } from '#encounters/records/reports-screen.tsx'
import { EconomyHealth } from './economy-health.tsx'
import { FinancialOverview } from './financial-overview.tsx'

/** All that the DM looks back on: the money, then the records. */
export function ReviewReports() {
  // Years of records stand below what shows first, and come after it.
  const hasShown = useDeferredValue(true, false)
  return (
    <>
      <div className="money-reports parts">
        <FinancialOverview />
        <EconomyHealth />
      </div>
      {hasShown && <ReportsScreen />}
    </>
  )
}
