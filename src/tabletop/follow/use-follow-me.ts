import { useEffect, useEffectEvent, useRef } from 'react'
import { useRoomLink } from '#ledger/use-ledger.ts'
import type { Seat } from '#storage/device/seat.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { followScopeKey, isFollowing } from './follow-choice.ts'
import { followTokensToMap } from './follow-token.ts'

/** Whoever only passes by a map leaves the token where it is. */
const stayMs = 1500

interface FollowMeProps {
  /** The map that is shown. */
  mapId: string
  seat: Seat
  proposeJourney: () => void
}

/** Brings the player's token along when the player goes on to another map. */
export function useFollowMe({ mapId, seat, proposeJourney }: FollowMeProps): void {
  const { code, viewOnly } = useRoomLink()
  const last = useRef(mapId)
  const follow = useEffectEvent(() => {
    if (seat.role !== 'player' || viewOnly || isPreviewing() || !isFollowing(followScopeKey(code, seat.purseIds)))
      return
    void followTokensToMap(seat, mapId, proposeJourney)
  })
  useEffect(() => {
    if (mapId === last.current) return undefined
    last.current = mapId
    const timer = setTimeout(() => follow(), stayMs)
    return () => clearTimeout(timer)
  }, [mapId])
}
