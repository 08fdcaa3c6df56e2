import { useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { reportFailure } from '#ledger/run.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { Button } from '#ui/controls/button.tsx'

/** Lets a Test campaign begin again as it was made. */
export function TestModeResetButton() {
  const { testMode, role } = useRoomState()
  const [isBusy, setBusy] = useState(false)
  if (!testMode || role !== 'dm') return null

  const reset = async () => {
    const question = {
      title: 'Reset this Test campaign?',
      body: 'All its simulated data is cleared.',
      tone: 'danger',
      copy: null,
      confirmLabel: 'Reset Test campaign',
    } as const
    if (!(await askConfirm(question))) return
    setBusy(true)
    const isDone = await reportFailure(async () => (await loadRoomTools()).resetTestMode(), 'Reset failed')
    if (isDone) toast.success('Test campaign reset')
    setBusy(false)
  }
  return (
    <Button variant="ghost" className="text-alarm" disabled={isBusy} onClick={() => void reset()}>
      Reset Test mode — clear all data
    </Button>
  )
}
