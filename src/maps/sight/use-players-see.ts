import { useSyncExternalStore } from 'react'
import { getWholeTable, subscribeSnapshot } from '#ledger/snapshot.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { seenMeanwhile } from '#model/view/world/missing-frames.ts'
import type { PlayersSee } from './player-view-status.ts'

/** What players see until their pictures are there, as far as this device can know; undefined once all are. */
export function usePlayersSee(): PlayersSee | undefined {
  const { pending = 0 } = useRoomLink()
  const seen = useSyncExternalStore(subscribeSnapshot, () => {
    const table = getWholeTable()
    return table && seenMeanwhile(table)
  })
  return seen && pending > 0 ? 'before' : seen
}
