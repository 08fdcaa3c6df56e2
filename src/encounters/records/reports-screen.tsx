/*
 * Stacks the campaign's records above the history of price changes, in one column, and ends with a
 * link to the party's funds.
 */
import { ArrowLink } from '#shell/links/arrow-link.tsx'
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
        <ArrowLink href="/party?section=funds">Open full ledger & funds</ArrowLink>
      </p>
    </>
  )
}
