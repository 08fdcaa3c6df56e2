import { useCallback, useEffect, useRef, useState } from 'react'
import type { CampaignRollPolicy } from '#contract/accounts/sheets.ts'
import { failureText } from '#platform/failure-text.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { useManualAllowed } from '#ledger/use-room-state.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { useAction } from '#shell/use-action.ts'

/** Whether typed totals count in a shared campaign, and who plays there. */
export function useRollPolicy(code: string) {
  const [readings, read] = useState(0)
  const [known, setKnown] = useState<{ code: string; policy?: CampaignRollPolicy; error: string }>()
  const { isBusy, whileBusy } = useAction()
  // What was read before a change of one's own was saved would undo it on the screen.
  const changes = useRef(0)
  // Another device of the DM may have changed it.
  const told = useManualAllowed()
  useEffect(() => {
    if (!code) return undefined
    const before = changes.current
    const show = (next: typeof known) => before === changes.current && setKnown(next)
    return whileWanted(
      (signal) => SheetRouter('sheets/campaign', { code }, signal),
      (policy) => show({ code, policy, error: '' }),
      (error) => show({ code, error: failureText(error) }),
    )
  }, [code, readings, told])
  const { policy, error = '' } = known?.code === code ? known : {}

  const allow = async (allowed: boolean) => {
    if (!policy) return
    const show = (manualAllowed: boolean, fault = '') =>
      setKnown((now) => (now?.code === code ? { code, policy: { ...policy, manualAllowed }, error: fault } : now))
    changes.current += 1
    show(allowed)
    try {
      await whileBusy(() => SheetRouter('sheets/policy', { code, allowed }))
    } catch (fault) {
      show(policy.manualAllowed, failureText(fault))
    }
    changes.current += 1
  }
  return { policy, error, isBusy, allow, reload: useCallback(() => read((count) => count + 1), []) }
}
