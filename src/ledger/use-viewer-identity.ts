import { useMemo, useSyncExternalStore } from 'react'
import { subscribeCampaignRegistry } from '#storage/device/campaign-registry.ts'
import type { Seat } from '#storage/device/seat.ts'
import { ownsOpenCampaign } from '#storage/device/whose.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { useRoomLink } from './use-ledger.ts'
import type { Rights } from '#model/records/actor.ts'

export interface ViewerIdentity extends Rights {
  /** The seat in a shared room. */
  id?: string
  /** The DM is at home: on a device of the campaign's owner, who reads every archived report. */
  ownedDevice: boolean
  /** A player sees the maps as the table shows them. */
  tabletopProjected: boolean
}

/** Who looks at the campaign, for the rules of what may be seen. */
export function useViewerIdentity({ role, purseIds }: Seat): ViewerIdentity {
  const { joined, seatId } = useRoomLink()
  const isOwn = useSyncExternalStore(subscribeCampaignRegistry, ownsOpenCampaign)
  return useMemo(
    () => ({
      role,
      purseIds,
      ...(joined && seatId && { id: seatId }),
      ownedDevice: role === 'dm' && !joined && !isGuestSession() && isOwn,
      tabletopProjected: role === 'player' && (joined || isGuestSession()),
    }),
    [role, purseIds, joined, seatId, isOwn],
  )
}
