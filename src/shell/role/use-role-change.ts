import { type ReactNode, useState } from 'react'
import { reportFailure } from '#ledger/run.ts'
import { useSeat } from '#ledger/use-ledger.ts'

/** Hands this device to the other side of the screen; whoever offers it shows the dialog that it may take. */
export function useRoleChange(): { changeRole: () => void; dialog: ReactNode } {
  const seat = useSeat()
  const [dialog, setDialog] = useState<ReactNode>()
  const changeRole = () =>
    void reportFailure(async () => {
      const { startRoleChange } = await import('./role-change.tsx')
      setDialog(await startRoleChange(seat, () => setDialog(undefined)))
    })
  return { changeRole, dialog }
}
