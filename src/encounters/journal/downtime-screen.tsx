import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { TravelSection } from '#tabletop/travel/travel-section.tsx'
import { PlaySessions } from './play-sessions.tsx'

/** The days between the evenings: who travels meanwhile, and for the DM the evenings themselves. */
export function DowntimeScreen({ dm }: FeatureProps) {
  const table = useLedgerValue((whole) => whole)
  const seat = useSeat()
  return (
    <>
      <h2 className="read-aloud">Between the sessions</h2>
      {table && <TravelSection table={table} seat={seat} />}
      {dm && <PlaySessions defaultOpen />}
    </>
  )
}
