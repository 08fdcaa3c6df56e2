/*
 * Asks whether to open the guide and reports one yes or no to its caller, which has to unmount it.
 * Dismissing it, by Escape for instance, counts as a no.
 */
import { Button } from '#ui/controls/button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'

export function OfferDialog({ onAnswer }: { onAnswer: (isWanted: boolean) => void }) {
  return (
    <ThemedDialog open onOpenChange={() => onAnswer(false)} title="View the instructions?">
      <p>View the guide now, or open Help anytime.</p>
      <DialogFoot>
        <Button variant="secondary" onClick={() => onAnswer(false)}>
          Not now
        </Button>
        <Button data-autofocus onClick={() => onAnswer(true)}>
          View guide
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}
