import { lazy, type ReactNode, Suspense } from 'react'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'

const MapVisibilityPublisher = lazy(async () => ({
  default: (await import('../maps/sight/map-visibility-publisher.tsx')).MapVisibilityPublisher,
}))

const PlayerDisplayController = lazy(async () => ({
  default: (await import('../tabletop/display/player-display-controller.tsx')).PlayerDisplayController,
}))

/** What players get to see of the DM's maps is made on the DM's device, whatever screen is open there. */
export function PlayerDisplayHost({ children }: { children: ReactNode }) {
  const { role, openedAt } = useSeat()
  const isDm = role === 'dm'
  const { code = '' } = useRoomLink()
  const hasDisplay = useLedgerValue(({ journal }) => journal.world?.tabletop?.tvEnabled === true)
  const hasScenes = useLedgerValue(({ journal }) => journal.world?.maps.some(({ tabletop }) => tabletop))
  return (
    <>
      {children}
      <Suspense>{isDm && hasScenes && <MapVisibilityPublisher />}</Suspense>
      <Suspense>
        {isDm && hasDisplay && <PlayerDisplayController key={[getActiveCampaignId(), openedAt, code].join(':')} />}
      </Suspense>
    </>
  )
}
