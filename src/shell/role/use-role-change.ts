import { type ReactNode, useState } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { awaitOpening } from '#platform/one-press.ts'

/** Hands this device to the other side of the screen; whoever offers it shows the dialog that it may take. */
export function useRoleChange(): { changeRole: () => void; dialog: ReactNode } {
  const seat = useSeat()
  const [dialog, setDialog] = useState<ReactNode>()
  const changeRole = () =>
    void reportFailure(async () => {
      let isWanted = true
      const arrive = awaitOpening(() => (isWanted = false))
      try {
        const { startRoleChange } = await import('./role-change.tsx')
        const next = isWanted && (await startRoleChange(seat, () => setDialog(undefined)))
        if (isWanted) setDialog(next)
      } finally {
        arrive()
      }
    })
  return { changeRole, dialog }
}
