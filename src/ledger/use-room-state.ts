import { useSyncExternalStore } from 'react'
import { getRoomState, subscribeRoomState } from '#rooms/room-state-store.ts'
import type { RoomState } from '#storage/state/room-state.ts'

/** All that screens may know of shared play. */
export function useRoomState(): RoomState {
  return useSyncExternalStore(subscribeRoomState, getRoomState)
}

/** Whether the room rests: nobody sees a ping, though the DM goes on preparing. */
export function useIsPlayPaused(): boolean {
  return useSyncExternalStore(subscribeRoomState, () => getRoomState().viewOnly)
}

/** How many characters of accounts wait for the DM of the open campaign, or of a player's own. */
export function useWaitingImports(): number {
  return useSyncExternalStore(subscribeRoomState, () => getRoomState().waitingImports)
}

/** Whether totals of dice on the table count in the open shared campaign; undefined until it has answered. */
export function useManualAllowed(): boolean | undefined {
  return useSyncExternalStore(subscribeRoomState, () => getRoomState().manualAllowed)
}

/** Whether the site's owner only tries things out in the open campaign. */
export function useTestMode(): boolean {
  return useSyncExternalStore(subscribeRoomState, () => getRoomState().testMode)
}
