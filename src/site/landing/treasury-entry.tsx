/*
 * Requests the spending total once after mounting, checks it and shows it with an explanation of
 * what it counts. Data goes from the request through `parseSiteSpending` into state, and from
 * there to SiteSpendingTotal, which only formats it. Until a valid and large enough total is
 * there, nothing is rendered.
 */
import { useEffect, useState } from 'react'
import { formatMoment } from '#platform/format-moment.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { SmallCaps } from '../site-marks.tsx'
import { formatSpentGold, parseSiteSpending, type SiteSpending } from './site-spending.ts'

/** What was spent in all shared campaigns, once that is a sum worth telling. */
export function TreasuryEntry() {
  const [spending, setSpending] = useState<SiteSpending>()
  useEffect(() => {
    const visit = new AbortController()
    // Parsing happens inside the chain, so an answer that makes it throw ends in the same `catch`
    // as a failed request and leaves the state undefined.
    accountRequest('site-analytics', undefined, visit.signal)
      .then((answer) => setSpending(parseSiteSpending(answer)))
      .catch(() => {})
    return () => visit.abort()
  }, [])
  // At 100 copper to the gold piece, the threshold is 10,000 gp: 1,000,000 copper is shown and
  // 999,999 is not.
  if (!spending || spending.spentCopper < 1_000_000) return null
  return (
    <div className="landing-entry landing-entry--sum">
      <SmallCaps>The treasury</SmallCaps>
      <SiteSpendingTotal spending={spending} />
    </div>
  )
}

/**
 * Relies on values that `parseSiteSpending` has checked: `asOf` is either null or a moment a Date
 * can hold, so `toISOString` can't throw. Time and scope can be missing independently, and each
 * has its own sentence for that.
 */
function SiteSpendingTotal({ spending: { spentCopper, scope, asOf } }: { spending: SiteSpending }) {
  return (
    <>
      <div className="slip" data-tone="paper">
        <p role="status">
          <span className="great great--mid summed">{formatSpentGold(spentCopper)} gp</span> spent
        </p>
      </div>
      <div>
        <p>Across shared campaigns</p>
        <Disclosure variant="inline" summary="About this total">
          <p>
            Recorded purchases and outgoing payments across current shared campaigns. Transfers, adjustments, sales,
            loan funding and validly voided entries are excluded.
          </p>
          <p>
            Local-only saves, private cloud backups, unsubmitted actions and owner Test campaigns are excluded. This
            total can decrease after a valid reversal or campaign deletion.
          </p>
          <p>The total is recounted about every half hour; this page reads the latest count when opened.</p>
          <p>
            {scope ? 'Returned scope: current shared campaigns.' : 'Returned scope information is unavailable.'}{' '}
            {asOf === null ? (
              'Snapshot time is unavailable.'
            ) : (
              <>
                As of <time dateTime={new Date(asOf).toISOString()}>{formatMoment(asOf)}</time>.
              </>
            )}
          </p>
        </Disclosure>
      </div>
    </>
  )
}
