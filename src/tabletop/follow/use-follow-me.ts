import { useEffect, useEffectEvent, useRef } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import type { Seat } from '#storage/device/seat.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { followScopeKey, isFollowing } from './follow-choice.ts'

/** Whoever only passes by a map leaves the token where it is. */
const stayMs = 1500

interface FollowMeProps {
  /** The map that is shown. */
  mapId: string
  /** It is the DM who shows it. */
  isLed: boolean
  seat: Seat
  proposeJourney: () => void
}

/** Brings the player's token along when the player goes on to another map, not when the DM shows one to everybody. */
export function useFollowMe({ mapId, isLed, seat, proposeJourney }: FollowMeProps): void {
  const { code, viewOnly } = useRoomLink()
  const last = useRef(mapId)
  const follow = useEffectEvent(() => {
    if (isLed || seat.role !== 'player' || viewOnly || isPreviewing()) return
    if (!isFollowing(followScopeKey(code, seat.purseIds))) return
    void reportFailure(async () => {
      const { followTokensToMap } = await import('./follow-token.ts')
      await followTokensToMap(seat, mapId, proposeJourney)
    }, 'Your token stays where it is.')
  })
  useEffect(() => {
    if (mapId === last.current) return undefined
    last.current = mapId
    const timer = setTimeout(() => follow(), stayMs)
    return () => clearTimeout(timer)
  }, [mapId])
}
