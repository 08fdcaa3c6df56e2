import { useSyncExternalStore } from 'react'
import { getRoomState, subscribeRoomState } from '#rooms/room-state-store.ts'
import type { RoomState } from '#storage/state/room-state.ts'

/** All that screens may know of shared play. */
export function useRoomState(): RoomState {
  return useSyncExternalStore(subscribeRoomState, getRoomState)
}
