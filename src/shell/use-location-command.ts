import { useCommandId } from '#ledger/use-command-id.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { type CommandForm, useCommandForm } from './use-command-form.ts'

interface LocationCommand extends Omit<CommandForm, 'send'> {
  /** True when it worked. */
  send: (command: DeviceCommand, doneText: string) => Promise<boolean>
}

/** A form whose draft is sent under one id, however often somebody presses: `inputs` is the draft as text. */
export function useLocationCommand(inputs: string): LocationCommand {
  const { commandId, renew } = useCommandId(inputs)
  const { send, ...form } = useCommandForm({ done: 'Saved.', failed: 'Nothing was saved.' })
  return { ...form, send: (command, doneText) => send(() => ({ ...command, id: commandId }), renew, doneText) }
}
