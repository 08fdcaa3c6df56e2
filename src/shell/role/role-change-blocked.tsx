/*
 * Tells in a dialog why the role can't change now; its OK button and the dialog's own closing both
 * end in the same `onClose`.
 */
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'

export function RoleChangeBlocked({ reason, onClose }: { reason: string; onClose: () => void }) {
  return (
    <ThemedDialog open onOpenChange={onClose} title="Role change blocked">
      <p>{reason}</p>
      <DialogFoot>
        <Button variant="secondary" onClick={onClose}>
          OK
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}
