import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { stayInList } from '#ui/stay-in-list.ts'

interface ClashChoiceProps {
  /** Says what changed elsewhere, too, and that nothing was saved. */
  text: string
  onDecide: (prefer: 'mine' | 'theirs') => void
}

/** Where a draft (`useDraft`) and another window changed the same field: the user says which counts. */
export function ClashChoice({ text, onDecide }: ClashChoiceProps) {
  const choice = (label: string, prefer: 'mine' | 'theirs') => (
    <Button
      variant="secondary"
      // The question goes with its answer: what follows is the button that saves.
      onClick={({ currentTarget }) =>
        void stayInList(currentTarget.parentElement, 'button', async () => onDecide(prefer))
      }
    >
      {label}
    </Button>
  )
  return (
    <div className="col-span-full flex basis-full flex-wrap items-center gap-2">
      <ErrorLine>{text}</ErrorLine>
      {choice('Keep mine', 'mine')}
      {choice('Take theirs', 'theirs')}
    </div>
  )
}
