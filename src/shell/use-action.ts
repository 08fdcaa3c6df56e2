import { useState } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { isTold } from '#rooms/account-service/account-request.ts'
import { useFault } from '#ui/messages/use-fault.ts'
import { useKeptFocus } from '#ui/use-kept-focus.ts'

/**
 * For what takes a moment after a press: `isBusy` turns its controls off meanwhile, and the focus comes back to the one that
 * was pressed. Name the `control` if a dialog has the focus by then.
 */
export function useAction() {
  const [isBusy, setBusy] = useState(false)
  const [fault, setFault] = useFault()
  const keepFocus = useKeptFocus(isBusy)

  async function whileBusy<Result>(action: () => Promise<Result>, control?: Element | null): Promise<Result> {
    keepFocus(control)
    setBusy(true)
    try {
      return await action()
    } finally {
      setBusy(false)
    }
  }
  return {
    isBusy,
    whileBusy,
    /** What went wrong, for a line in place. */
    fault,
    setFault,
    /** Tells in place what went wrong; `otherwise` is for what fails without words. True when it worked. */
    carryOut: async (
      action: () => Promise<unknown>,
      otherwise?: string,
      control?: Element | null,
    ): Promise<boolean> => {
      setFault('')
      try {
        await whileBusy(action, control)
        return true
      } catch (error) {
        if (!isTold(error)) setFault(failureText(error, otherwise))
        return false
      }
    },
    /** The same, told at the window's edge. */
    report: (...action: Parameters<typeof reportFailure>) => whileBusy(() => reportFailure(...action)),
  }
}
