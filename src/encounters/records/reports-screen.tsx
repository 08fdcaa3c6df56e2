import { AppLink } from '#shell/links/app-link.tsx'
import { CampaignRecords } from './campaign-records.tsx'
import { PriceChangeHistory } from './price-change-history.tsx'

/** The DM's records of the whole campaign. */
export function ReportsScreen() {
  return (
    <>
      <div className="min-w-0">
        <CampaignRecords />
        <PriceChangeHistory />
      </div>
      <p>
        <AppLink href="/party?section=funds" className="link">
          Open full ledger & funds <span className="arrow">→</span>
        </AppLink>
      </p>
    </>
  )
}
