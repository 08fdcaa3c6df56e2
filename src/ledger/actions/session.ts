import { toast } from 'sonner'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { failureText, pendingText, runCommand } from '../run.ts'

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

async function record(command: DeviceCommand, text: string): Promise<string | null> {
  try {
    const { status } = await runCommand(command)
    toast.success(status === 'pending' ? pendingText : text)
    return null
  } catch (error) {
    return failureText(error, 'Could not save')
  }
}
