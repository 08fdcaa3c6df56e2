import { useEffect, useSyncExternalStore } from 'react'
import {
  getHistoryState,
  hasUnloadedHistory,
  type HistoryState,
  subscribeHistory,
} from '#rooms/history/held-history.ts'
import { loadAllHistory } from '#rooms/history/load-history.ts'

/** How much of a shared campaign's earlier history this window has. */
export function useHistoryState(): HistoryState {
  return useSyncExternalStore(subscribeHistory, getHistoryState)
}

/** Loads the whole history as soon as it is needed, and tells whether it is there. What fails, the notes tell. */
export function useWholeHistory(isNeeded = true): boolean {
  const isWhole = useSyncExternalStore(subscribeHistory, () => !hasUnloadedHistory())
  // What reaches the room meanwhile can be loaded, too.
  const awaited = useSyncExternalStore(subscribeHistory, () => getHistoryState().awaited.size)
  useEffect(() => {
    if (isNeeded && !isWhole) void loadAllHistory().catch(() => undefined)
  }, [isNeeded, isWhole, awaited])
  return isWhole
}
