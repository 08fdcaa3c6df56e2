import { useState } from 'react'
import { toast } from '#platform/toasts.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { failureText, runCommand, tellOutcome } from '../run.ts'

/** Sends what is done with a quest, one thing at a time, and tells how it went; true when it worked. */
export function useQuestCommand() {
  const [busy, setBusy] = useState(false)
  const run = async (command: DeviceCommand, successText: string): Promise<boolean> => {
    setBusy(true)
    try {
      const pending = `${successText} It is waiting to be sent.`
      tellOutcome(await runCommand(command), successText, { pending })
      return true
    } catch (error) {
      toast.error(failureText(error, 'The quest could not be saved.'))
      return false
    } finally {
      setBusy(false)
    }
  }
  return { busy, run }
}
