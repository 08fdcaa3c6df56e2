import { PlaySessions } from '#encounters/journal/play-sessions.tsx'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { TravelSection } from '#tabletop/travel/travel-section.tsx'
import { FinanceDesk } from './finance-desk.tsx'

/** The days between the evenings: what they bring and cost, who travels meanwhile, and for the DM the evenings themselves. */
export function DowntimeScreen({ dm }: FeatureProps) {
  const table = useLedgerValue((whole) => whole)
  const seat = useSeat()
  return (
    <>
      <h2 className="read-aloud">Between the sessions</h2>
      <FinanceDesk section="downtime" />
      {table && <TravelSection table={table} seat={seat} />}
      {dm && <PlaySessions defaultOpen isReviewed />}
    </>
  )
}
