import { refuse } from '#model/base/refusal.ts'
import type { CommandOutcome } from './command-outcome.ts'

/** What the ledger needs of a shared room. The rooms' client fills it in when it joins one. */
export interface RoomPort {
  /** Commands of this seat wait for the room to accept them. */
  hasPendingCommands(): boolean
  queueRoomCommand(command: { kind: string }): Promise<CommandOutcome>
  /** Sends several commands that only count together. */
  approveInOneStep(batchId: string, commands: readonly { kind: string }[]): Promise<CommandOutcome>
  /** Asks the room what is new. */
  pollRoom(): Promise<void>
}

const refuseToSend = () => refuse('This device isn’t in a shared room. Join the room again before sending this action.')

const alone: RoomPort = {
  hasPendingCommands: () => false,
  queueRoomCommand: refuseToSend,
  approveInOneStep: refuseToSend,
  pollRoom: () => Promise.resolve(),
}

let port = alone

export function connectRoom(room: RoomPort | undefined): void {
  port = room ?? alone
}

export function roomPort(): RoomPort {
  return port
}
