import { tellOutcome } from '#ledger/run.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import { useAction } from '#shell/use-action.ts'

/** One thing at a time is done with the party's groups; what was refused is told in its place. */
export function useGroupAction() {
  const { isBusy, fault: error, carryOut } = useAction()
  const run = async (action: () => Promise<CommandOutcome>, text = 'Saved.'): Promise<boolean> => {
    if (isBusy) return false
    return carryOut(async () => {
      const outcome = await action()
      tellOutcome(outcome, text)
    }, "That didn't save. Nothing changed; try again.")
  }
  return { isBusy, error, run }
}
