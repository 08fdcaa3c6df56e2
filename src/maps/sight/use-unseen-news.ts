import { useEffect, useEffectEvent } from 'react'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { createSharedPoller } from '#platform/poller.ts'
import { loadRoomClient } from '#rooms/resume-room.ts'
import { getRoomState } from '#rooms/room-state-store.ts'

/** Then the table has gone home, and the window was forgotten. */
const longestLull = 3_600_000

const poller = createSharedPoller(async () => (await loadRoomClient()).pollRoom())

/**
 * A window that nobody sees asks its room for nothing. But while the DM reads in another one, players walk on, and what they
 * and the table's screen see of it is made here.
 */
export function useUnseenNews(isNeeded: () => boolean): void {
  const { joined, code = '' } = useRoomLink()
  const isAsked = useEffectEvent(isNeeded)
  useEffect(() => {
    if (!joined) return undefined
    let last: number | undefined
    let changedAt = 0
    return poller.subscribe(code, {
      intervalMs: 2000,
      wanted() {
        const { revision } = getRoomState()
        const now = performance.now()
        if (!document.hidden || revision !== last) changedAt = now
        last = revision
        return document.hidden && now < changedAt + longestLull && isAsked()
      },
      onResult() {},
      // The next one makes up for it.
      onError() {},
    })
  }, [joined, code])
}
