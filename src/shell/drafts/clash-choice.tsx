import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

interface ClashChoiceProps {
  /** Says what changed elsewhere, too, and that nothing was saved. */
  text: string
  onDecide: (prefer: 'mine' | 'theirs') => void
}

/** Where a `useMergedDraft` and another window changed the same field: the user says which counts. */
export function ClashChoice({ text, onDecide }: ClashChoiceProps) {
  return (
    <div className="flex basis-full flex-wrap items-center gap-2">
      <ErrorLine>{text}</ErrorLine>
      <Button variant="secondary" onClick={() => onDecide('mine')}>
        Keep mine
      </Button>
      <Button variant="secondary" onClick={() => onDecide('theirs')}>
        Take theirs
      </Button>
    </div>
  )
}
