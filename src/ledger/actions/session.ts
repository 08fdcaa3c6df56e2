import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { commandFault } from '../run.ts'

interface SessionFields {
  name: string
  /** The same id counts once, however often the button is pressed. */
  commandId: string
}

/** Both give what went wrong, for the form to show in place; null when it worked. */
export const sessionActions = {
  /** Starts an evening of play; one that still goes on ends with it. */
  startSession: ({ name, commandId }: SessionFields): Promise<string | null> =>
    record({ kind: 'session', id: commandId, name, end: false }, 'Session record saved.'),

  endSession: ({ name, commandId }: SessionFields): Promise<string | null> =>
    record({ kind: 'session', id: commandId, name, end: true }, 'Recorded session ended. Room access is unchanged.'),
}

function record(command: DeviceCommand, text: string): Promise<string | null> {
  return commandFault(command, { text, fallback: 'Could not save' })
}
