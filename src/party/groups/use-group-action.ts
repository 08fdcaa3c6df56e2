import { useState } from 'react'
import { failureText, tellOutcome } from '#ledger/run.ts'
import { type CommandOutcome, outcomeMessage } from '#rooms/command-outcome.ts'
import { useFault } from '#ui/messages/use-fault.ts'

/** One thing at a time is done with the party's groups; what was refused is told in its place. */
export function useGroupAction() {
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useFault()
  const run = async (action: () => Promise<CommandOutcome>, text = 'Saved.'): Promise<boolean> => {
    if (isBusy) return false
    setBusy(true)
    setError('')
    try {
      const outcome = await action()
      tellOutcome(outcome, text, { pending: outcomeMessage(outcome) })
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
