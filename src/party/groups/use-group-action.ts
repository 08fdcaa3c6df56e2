import { useState } from 'react'
import { toast } from 'sonner'
import { failureText } from '#ledger/run.ts'
import { type CommandOutcome, outcomeMessage } from '#rooms/command-outcome.ts'

/** One thing at a time is done with the party's groups; what was refused is told in its place. */
export function useGroupAction() {
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const run = async (action: () => Promise<CommandOutcome>, text = 'Saved.'): Promise<boolean> => {
    if (isBusy) return false
    setBusy(true)
    setError('')
    try {
      toast.success(outcomeMessage(await action(), text))
      return true
    } catch (fault) {
      setError(failureText(fault, "That didn't save. Nothing changed; try again."))
      return false
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, error, run }
}
