import { lazy, type ReactNode, Suspense } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'

const MapVisibilityPublisher = lazy(async () => ({
  default: (await import('../maps/sight/map-visibility-publisher.tsx')).MapVisibilityPublisher,
}))

/** What players get to see of the DM's maps is made on the DM's device, whatever screen is open there. */
export function PlayerDisplayHost({ children }: { children: ReactNode }) {
  const isDm = useSeat().role === 'dm'
  const hasScenes = useLedgerValue(({ journal }) => journal.world?.maps.some(({ tabletop }) => tabletop))
  return (
    <>
      {children}
      <Suspense>{isDm && hasScenes && <MapVisibilityPublisher />}</Suspense>
    </>
  )
}
