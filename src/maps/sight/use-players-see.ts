import { useSyncExternalStore } from 'react'
import { getWholeTable, subscribeSnapshot } from '#ledger/snapshot.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { seenMeanwhile } from '#model/view/world/missing-frames.ts'
import { useTakesLong } from '#platform/use-takes-long.ts'
import type { PlayersSee } from './player-view-status.ts'

/** Each stroke of the fog takes a moment to reach the room: nobody could read a text that changes with every one. */
const sendingTime = 1000

/** What players see of a map, or of any, until their pictures are there, as far as this device can know; undefined once all are. */
export function usePlayersSee(mapId?: string): PlayersSee | undefined {
  const { pending = 0 } = useRoomLink()
  const seen = useSyncExternalStore(subscribeSnapshot, () => {
    const table = getWholeTable()
    return table && seenMeanwhile(table, mapId)
  })
  const isHeldUp = useTakesLong(pending > 0, sendingTime)
  return seen && isHeldUp ? 'before' : seen
}
