import { useSyncExternalStore } from 'react'
import { type CommandOutcome, outcomeMessage } from '#rooms/command-outcome.ts'
import { subscribeRoomState } from '#rooms/room-state-store.ts'

/** How an action went, and what to say once it is done. */
export interface ToldOutcome extends CommandOutcome {
  text: string
}

/**
 * What a form says of its last action for as long as it stands there: what waited for the room is told as done as soon as
 * the room has it, or somebody would do it again.
 */
export function useOutcomeText(told: ToldOutcome | undefined): string {
  const isWaiting = told?.status === 'pending'
  return useSyncExternalStore(isWaiting ? subscribeRoomState : subscribeNothing, () =>
    told ? outcomeMessage(told, told.text) : '',
  )
}

const subscribeNothing = () => () => {}
