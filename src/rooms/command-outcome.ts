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

/** Whether an action still waits for the room. */
export const isAwaiting = ({ status, commandId }: Partial<CommandOutcome>): boolean =>
  status === 'pending' && (commandId === undefined || listPendingCommands().some(({ id }) => id === commandId))

/** What an action waits for: in a turn, that its user ends it, and between sessions the DM. */
export function waitingText(
  inTurn = 'Action accepted as pending. Submit your turn or check Multiplayer sync status.',
): string {
  const { live, viewOnly } = roomLink()
  if (viewOnly) return 'Not confirmed by the room yet: this waits on your device until your DM resumes play.'
  return live
    ? 'Not confirmed by the room yet: this waits on your device, and is sent as soon as the room can be reached.'
    : inTurn
}

/** What to tell of an action as things stand: what waited may have arrived since. Empty when it was taken back. */
export function outcomeMessage(outcome: CommandOutcome, text = 'Saved.', inTurn?: string): string {
  const { status, commandId } = outcome
  if (status === 'committed' || (commandId !== undefined && arrived.has(commandId))) return text
  return isAwaiting(outcome) ? waitingText(inTurn) : ''
}
