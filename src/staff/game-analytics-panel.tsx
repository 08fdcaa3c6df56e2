/*
 * Shows the owner's game totals behind a button that opens them. Opening mounts Analytics, which
 * runs readAnalytics through useAnswer; the result, a snapshot with the display groups made from
 * it, is spread into Totals. Refreshing goes through reload of the same hook, so loading, error
 * and answer are held in a single place.
 */
import { useState } from 'react'
import { countOf } from '#model/base/text.ts'
import { analyticsSnapshotIsValid } from '#monitor/analytics-snapshot.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { useAnswer } from '#shell/use-answer.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'

/** What all shared campaigns come to, for the owner alone. */
export function GameAnalyticsPanel() {
  // Analytics exists only while this is true, so nothing is requested before the panel is opened,
  // and closing it unmounts the reader.
  const [isOpen, setOpen] = useState(false)
  return (
    <section className="staff-analytics" aria-labelledby="staff-analytics-title">
      <div className="staff-fold-head">
        <div>
          <h3 id="staff-analytics-title" className="subheading">
            Private game analytics
          </h3>
          <p className="small hint">
            Read-only totals across currently stored shared campaigns. These are fantasy game records, not real money,
            unique people, attendance, or play time.
          </p>
        </div>
        <Button variant="secondary" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? 'Close game analytics' : 'Open game analytics'}
        </Button>
      </div>
      {isOpen && <Analytics />}
    </section>
  )
}

/**
 * Runs inside useAnswer, which supplies the signal; passing it on lets an abandoned request be
 * aborted. A failure in the request or in the grouping rejects the whole reading, so Totals never
 * gets one without the other.
 */
async function readAnalytics(signal: AbortSignal) {
  const snapshot = await accountRequest('owner/analytics', undefined, signal)
  // analyticsSnapshotIsValid yields no boolean here: its result is the list of titled metric
  // groups that Totals maps over.
  return { snapshot, groups: analyticsSnapshotIsValid(snapshot) }
}

function Analytics() {
  const { answer, error, isLoading, reload } = useAnswer(readAnalytics, { fallback: 'Game analytics is unavailable.' })
  // The refresh button is disabled while loading, and a disabled button can lose keyboard focus.
  const keepFocus = useKeptFocus(isLoading)
  // Totals are withheld during loading and after an error, so older figures don't stand beside
  // either message.
  return (
    <div className="grid gap-3 justify-items-start">
      <Button
        variant="secondary"
        disabled={isLoading}
        onClick={() => {
          // Has to come before reload, while the button is still enabled and focused.
          keepFocus()
          reload()
        }}
      >
        Refresh game analytics
      </Button>
      <p role="status" className="hint empty:hidden">
        {isLoading && 'Loading game analytics…'}
      </p>
      {error && <ErrorLine>Game analytics is unavailable. {error}</ErrorLine>}
      {!isLoading && !error && answer && <Totals {...answer} />}
      <Disclosure variant="inline" summary="What these totals include" bodyClassName="staff-explained small">
        <p>
          Only accepted records of shared campaigns count. Campaigns that are only on a device, private account backups,
          reusable character profiles, pending actions and test rooms are left out. A campaign that is hosted in two
          rooms counts twice.
        </p>
        <p>
          Spending means what purchases and outgoing payments took, with approved repayments of external loans and
          downtime expenses. Internal transfers, loans, loan proceeds, balance adjustments and revenue are left out.
          Sales are shown apart, and ledger entries of no known kind stay unclassified.
        </p>
        <p>
          Reversals, imports, restores and the deletion of rooms can lower the totals. Money is exact copper: 100 cp are
          1 gp. The inventory includes properties, and numbers of characters identify no person. Rooms are read one
          after another, so this is no picture of a single moment.
        </p>
        <p>
          This panel is private to the owner of the site. It adds no collection and no public metric, and shows no
          campaign names, room codes, chats or individual ledgers.
        </p>
      </Disclosure>
    </div>
  )
}

/**
 * The props are typed from what readAnalytics resolves to, so a change there is checked here. asOf
 * must be a valid time, because toISOString throws a RangeError on an invalid date.
 */
function Totals({ groups, snapshot: { sharedCampaigns, asOf } }: Awaited<ReturnType<typeof readAnalytics>>) {
  return (
    <>
      <p className="small">
        {countOf(sharedCampaigns.toLocaleString(), 'stored shared campaign')} · Snapshot{' '}
        <time dateTime={new Date(asOf).toISOString()}>{formatMoment(asOf)}</time>. Campaigns are counted every half
        hour, and this panel does not refresh automatically.
      </p>
      <div className="staff-groups">
        {groups.map(({ title, metrics }) => (
          <section key={title}>
            <h4 className="caps hint">{title}</h4>
            <dl className="lines small">
              {metrics.map(({ key, label, value }) => (
                <FactRow key={key} label={label} className="figure">
                  {value}
                </FactRow>
              ))}
            </dl>
          </section>
        ))}
      </div>
    </>
  )
}
