import { useLocation } from '@tanstack/react-router'
import { useState } from 'react'
import { RecordedSessions } from '#encounters/journal/recorded-sessions.tsx'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { FeatureGround, type FeatureProps } from '#shell/features/feature-screen.tsx'
import { TravelSection } from '#tabletop/travel/travel-section.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { DowntimeActivities } from '#world/training/downtime-activities.tsx'
import { campaignRecordsOnly } from './desk-head.tsx'
import { DowntimeHistory } from './downtime-history.tsx'
import { FinanceDesk } from './finance-desk.tsx'
import { SessionAtHand } from './session-at-hand.tsx'

/** The days between the evenings: what they bring and cost, who travels meanwhile and what everybody does. */
export function DowntimeScreen({ dm }: FeatureProps) {
  const table = useTable()
  const seat = useSeat()
  const lesson = useLocation({ select: ({ search }) => (search as { lesson?: string }).lesson })
  const travel = table && <TravelSection table={table} seat={seat} />
  const activities = <DowntimeActivities initialLessonId={lesson} />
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

const records = 'time-records'

/** What was played, and what passed between. */
function PastTime({ table }: { table: CampaignTable }) {
  const [shown, setShown] = useState<'sessions' | 'days'>('sessions')
  const { sessions, finance } = table.journal
  const days = parseFinance(finance).downtime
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
