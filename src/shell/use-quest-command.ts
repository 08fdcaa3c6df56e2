import { reportCommand } from '#ledger/run.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { useAction } from './use-action.ts'

/** Sends what is done with a quest, one thing at a time, and tells how it went; true when it worked. */
export function useQuestCommand() {
  const { isBusy: busy, whileBusy } = useAction()
  const run = (command: DeviceCommand, text: string): Promise<boolean> => {
    const pending = `${text} It is waiting to be sent.`
    return whileBusy(() => reportCommand(command, { text, pending, fallback: 'The quest could not be saved.' }))
  }
  return { busy, run }
}
