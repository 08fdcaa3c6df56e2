import { useCommandId } from '#ledger/use-command-id.ts'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { type CommandForm, useCommandForm } from './use-command-form.ts'

interface LocationCommand extends Omit<CommandForm, 'send'> {
  /** True when it worked; `onDone` hears what there is to tell, for a form that goes away with it. */
  send: (command: DeviceCommand, doneText: string, onDone?: (told: ToldOutcome) => void) => Promise<boolean>
}

/** A form whose draft is sent under one id, however often somebody presses: `inputs` is the draft as text. */
export function useLocationCommand(inputs: string): LocationCommand {
  const { commandId, renew } = useCommandId(inputs)
  const { send, ...form } = useCommandForm({ done: 'Saved.', failed: 'Nothing was saved.' })
  return {
    ...form,
    send: (command, doneText, onDone) =>
      send(
        () => ({ ...command, id: commandId }),
        (told) => {
          renew()
          onDone?.(told)
        },
        doneText,
      ),
  }
}
