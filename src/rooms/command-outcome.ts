import { roomLink } from '#storage/state/room-link.ts'
import { listPendingCommands } from './room-state-store.ts'

/** An action is done, or waits in a room until this seat's turn is submitted. */
export interface CommandOutcome {
  status: 'committed' | 'pending'
  /** What waits. */
  commandId?: string
}

/** How a change by hand went. What waits is sent in its order: the change has arrived when the last of it has. */
export function editOutcome(): CommandOutcome {
  const last = listPendingCommands().at(-1)
  return last ? { status: 'pending', commandId: last.id } : { status: 'committed' }
}

let arrived: ReadonlySet<string> = new Set()

/** Takes note of this seat's actions that the room has. */
export function noteArrived(commandIds: readonly string[]): void {
  arrived = new Set(commandIds)
}

/** What to tell of an action as things stand: what waited may have arrived since. Empty when it was taken back. */
export function outcomeMessage(
  { status, commandId }: CommandOutcome,
  text = 'Saved.',
  inTurn = 'Action accepted as pending. Submit your turn or check Multiplayer sync status.',
): string {
  if (status === 'committed') return text
  if (commandId !== undefined) {
    if (arrived.has(commandId)) return text
    if (!listPendingCommands().some(({ id }) => id === commandId)) return ''
  }
  return roomLink().live
    ? 'Not confirmed by the room yet: this waits on your device, and is sent as soon as the room can be reached.'
    : inTurn
}
