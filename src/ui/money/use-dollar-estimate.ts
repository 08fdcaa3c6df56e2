import { useCallback } from 'react'
import { copperToDollars } from '#model/base/money/money-text.ts'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'

/** Whether this device tells what things would cost today. Until somebody chooses, only the DM sees it. */
export function useShowDollars(): boolean {
  const { dollarsChosen, showDollars } = usePreferences().prefs
  const { role } = useSeat()
  return dollarsChosen ? showDollars : role !== 'player'
}

/** Turns copper into "≈ $117 modern" at the campaign's rate, or into nothing while estimates are off. */
export function useDollarEstimate(): (copper: number) => string | undefined {
  const isShown = useShowDollars()
  const rate = useLedgerValue(({ realm }) => realm.gpDollars)
  return useCallback(
    (copper) => (isShown && rate !== undefined ? `≈ ${copperToDollars(copper, rate)} modern` : undefined),
    [isShown, rate],
  )
}
