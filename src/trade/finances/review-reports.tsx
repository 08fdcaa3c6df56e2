import { ReportsScreen } from '#encounters/records/reports-screen.tsx'
import { EconomyHealth } from './economy-health.tsx'
import { FinancialOverview } from './financial-overview.tsx'

/** All that the DM looks back on: the money, then the records. */
export function ReviewReports() {
  return (
    <>
      <div className="money-reports">
        <FinancialOverview />
        <EconomyHealth />
      </div>
      <ReportsScreen />
    </>
  )
}
