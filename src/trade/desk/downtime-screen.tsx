import { useLocation } from '@tanstack/react-router'
import { PlaySessions } from '#encounters/journal/play-sessions.tsx'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { TravelSection } from '#tabletop/travel/travel-section.tsx'
import { DowntimeActivities } from '#world/training/downtime-activities.tsx'
import { FinanceDesk } from './finance-desk.tsx'

/** The days between the evenings: what they bring and cost, who travels meanwhile and what everybody does. */
export function DowntimeScreen({ dm }: FeatureProps) {
  const table = useLedgerValue((whole) => whole)
  const seat = useSeat()
  const lesson = useLocation({ select: ({ search }) => (search as { lesson?: string }).lesson })
  return (
    <>
      <h2 className="read-aloud">Between the sessions</h2>
      <FinanceDesk section="downtime" />
      {table && <TravelSection table={table} seat={seat} />}
      <DowntimeActivities initialLessonId={lesson} />
      <p className="empty:hidden">
        <FeatureLink feature="properties">Property Management</FeatureLink>
      </p>
      {dm && <PlaySessions defaultOpen isReviewed />}
    </>
  )
}
