/*
 * Puts together the page for the time between sessions, in one shape for players and another for
 * the DM. Players get the current day, links, activities and travel; the DM gets the downtime
 * desk, the session at hand, and the records of past sessions and days under two tabs. The table
 * is read once at the top and handed down to most parts, while FinanceDesk reads it for itself.
 * Sessions and receipts both come from the table's journal, and what a running session moved comes
 * from its summary.
 */
import { useLocation } from '@tanstack/react-router'
import { useState } from 'react'
import { RecordedSessions } from '#encounters/journal/recorded-sessions.tsx'
import { useSessionSummary } from '#ledger/archives/use-archives.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { settledLines } from '#model/rules/finance/pending-downtime.ts'
import { movementParts } from '#model/rules/journal/period-totals.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { FeatureGround, type FeatureProps } from '#shell/features/feature-screen.tsx'
import { SessionForm } from '#shell/session/session-form.tsx'
import { sessionInfo } from '#shell/session/session-info.ts'
import { TravelSection } from '#tabletop/travel/travel-section.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { DowntimeActivities } from '#world/training/downtime-activities.tsx'
import { MoneySums } from '../finances/money-sums.tsx'
import { campaignRecordsOnly } from './desk-head.tsx'
import { FinanceDesk } from './finance-desk.tsx'

/** The days between the evenings: what they bring and cost, who travels meanwhile and what everybody does. */
export function DowntimeScreen({ dm }: FeatureProps) {
  const table = useTable()
  const seat = useSeat()
  // Only this one search parameter is selected. Without it the activities get undefined as their
  // initial lesson.
  const lesson = useLocation({ select: ({ search }) => (search as { lesson?: string }).lesson })
  // Made once for both shapes of the page, which place it differently. While there is no table, it
  // renders nothing.
  const travel = table && <TravelSection table={table} seat={seat} />
  const activities = <DowntimeActivities initialLessonId={lesson} />
  // The split comes after the hooks above, which have to run in the same order for everybody.
  // Players see their page even before there is a table, with the day that parseFinance gives for
  // a missing record.
  if (!dm) {
    return (
      <>
        <FeatureGround>
          <p>
            Day <strong>{parseFinance(table?.journal.finance).day}</strong>
          </p>
          <FeatureLink feature="journal">Journal</FeatureLink>
          <FeatureLink feature="properties">Property Management</FeatureLink>
        </FeatureGround>
        <h2 className="read-aloud">Between the sessions</h2>
        {activities}
        {travel}
      </>
    )
  }
  // The DM's page needs the table throughout, so until there is one nothing is shown.
  return (
    table && (
      <>
        <div className="days-desk parts">
          <FinanceDesk section="downtime" />
          <div className="py-2 border-y border-line">{travel}</div>
          <SessionAtHand table={table} />
          <div className="days-others">
            {activities}
            <p>
              <FeatureLink feature="properties">Property Management</FeatureLink>
            </p>
          </div>
        </div>
        <PastTime table={table} />
        <FoldSection
          look="plain"
          title="How days, interest and balances are counted"
          hint="Only complete periods accrue; unused days carry forward"
        >
          <div className="grid gap-2 max-w-176 small hint">
            <p>
              Only complete periods accrue; unused days carry forward. Each day settles by itself, so a month at once
              comes to the same as its weeks: first income, then loan installments in creation order, then expenses, and
              with what is left, work at properties and ships. Payments never overdraw a purse. Interest is charged per
              completed period before its installment; repayments pay interest first. Fractional copper interest carries
              forward. Approve after review at the end of this recorded session, now, or when starting the next session.
              Session Time advances the clock without settling a season.
            </p>
            <p>{campaignRecordsOnly}</p>
          </div>
        </FoldSection>
      </>
    )
  )
}

/**
 * Given to the tabs as well as to their panel; both have to use the same prefix to belong
 * together.
 */
const records = 'time-records'

/** What was played, and what passed between. */
function PastTime({ table }: { table: CampaignTable }) {
  // The sessions come first, even if there are none and only days have been prepared.
  const [shown, setShown] = useState<'sessions' | 'days'>('sessions')
  const { sessions, finance } = table.journal
  const days = parseFinance(finance).downtime
  // The section is left out only if both lists are empty: with no session and 2 receipts it still
  // appears, and its tabs count 0 and 2. The state above has to stay before this return, as hooks
  // can't be skipped.
  if (sessions.length + days.length === 0) return null
  return (
    <section aria-label="What was played and what passed" className="min-w-0">
      <Tabs
        label="Records"
        look="heads"
        prefix={records}
        current={shown}
        onChange={setShown}
        tabs={[
          { id: 'sessions', label: 'Recorded sessions', count: sessions.length },
          { id: 'days', label: 'Downtime history', count: days.length },
        ]}
      />
      <div {...tabPanel(records, shown)}>
        {shown === 'sessions' ? <RecordedSessions /> : <DowntimeHistory table={table} />}
      </div>
    </section>
  )
}

/** The days that were prepared so far, and what became of them. */
function DowntimeHistory({ table }: { table: CampaignTable }) {
  // No status is filtered out here, so a receipt that still waits for its approval is listed along
  // with those already decided.
  const receipts = parseFinance(table.journal.finance).downtime
  return (
    <div className="py-2">
      {receipts.length === 0 && <p className="hint">No days were prepared yet.</p>}
      {receipts.toReversed().map((receipt) => (
        <PastDays key={receipt.id} receipt={receipt} />
      ))}
    </div>
  )
}

function PastDays({ receipt }: { receipt: DowntimeReceipt }) {
  // The quote was stored with the receipt, so old entries keep the amounts they were prepared
  // with, whatever has become of the agreements since.
  const { name, days, fromDay, status, appliedAt, quote } = receipt
  // Says whether the amounts below were really moved or only worked out. The line about funds goes
  // by appliedAt instead, since it needs the moment itself.
  const verb = status === 'applied' ? 'Applied' : 'Preview'
  return (
    <Disclosure
      variant="inline"
      summary={`${name} · ${countOf(days, 'day')}, from day ${fromDay} to ${fromDay + days} · ${status}`}
    >
      <p className="small">{appliedAt === undefined ? 'No funds moved' : `Applied ${formatMoment(appliedAt)}`}</p>
      <ul className="small">
        {settledLines(quote).map(({ id, name: agreement, paid, interest, unpaid }) => (
          <li key={id}>
            {agreement}: {verb} {formatCopper(paid)} · Interest {formatCopper(interest)} · Unpaid {formatCopper(unpaid)}
          </li>
        ))}
      </ul>
    </Disclosure>
  )
}

/**
 * The sheet of prepared days links to this very name as #sessions, so changing it here alone would
 * break that link.
 */
const anchor = 'sessions'

/** The evening that goes on, with what it moved, and the way to the next one. */
function SessionAtHand({ table }: { table: CampaignTable }) {
  // Without a session in progress running is undefined; the number is only shown beside a running
  // one. The form below stands in both cases.
  const { running, number } = sessionInfo(table.journal)
  useAddressed(anchor)
  return (
    <section id={anchor} className="sheet days-session" data-tone="paper" aria-label="Session">
      {running ? (
        <>
          <header>
            <p className="caps">Session {number} · in progress</p>
            <h2 className="heading">{running.name}</h2>
            <p className="small hint">{formatMoment(running.startedAt)}</p>
          </header>
          <Moved session={running} />
        </>
      ) : (
        <header>
          <h2 className="heading">No session in progress</h2>
          <p className="small hint">Each session records what comes in and goes out.</p>
        </header>
      )}
      <SessionForm isReviewed />
    </section>
  )
}

/**
 * A component of its own, because its hook needs a session: SessionAtHand couldn't call it only
 * while one is running.
 */
function Moved({ session }: { session: PlaySession }) {
  const moved = useSessionSummary(session)
  // Shows nothing while the summary is missing or unavailable, so that unknown sums aren't taken
  // for zero.
  if (!moved?.available) return null
  // The net is taken from the summary and not added up here; it follows the single movements as
  // their total.
  return (
    <MoneySums
      sums={[...movementParts(moved.summary), { label: 'Net', copper: moved.summary.net, className: 'total summed' }]}
    />
  )
}
