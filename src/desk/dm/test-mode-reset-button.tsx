/*
 * Offers the DM of a Test campaign a button that asks for confirmation, resets the campaign
 * through the room tools and confirms success with a toast. The tools are loaded only after the DM
 * has agreed.
 */
import { toast } from '#platform/toasts.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { loadRoomTools } from '#rooms/resume-room.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'

/** Lets a Test campaign begin again as it was made. */
export function TestModeResetButton() {
  const { testMode, role } = useRoomState()
  const { isBusy, report } = useAction()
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
    // The loading stands inside the reported action, so a failure to fetch the tools is handled
    // like a failed reset. The toast below depends on the outcome.
    const isDone = await report(async () => (await loadRoomTools()).resetTestMode(), 'Reset failed')
    if (isDone) toast.success('Test campaign reset')
  }
  return (
    <Button variant="ghost" className="text-alarm" disabled={isBusy} onClick={() => void reset()}>
      Reset Test mode — clear all data
    </Button>
  )
}
