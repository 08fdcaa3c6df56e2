import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { ClashChoice } from './clash-choice.tsx'
import './save-bar.css'

interface SaveBarProps {
  /** What is at stake. */
  status: string
  label: string
  isSaving: boolean
  /** Why the last try failed. */
  error: string
  /** Given where that is for somebody to decide who changed the same elsewhere. */
  onDecide?: ((prefer: 'mine' | 'theirs') => void) | undefined
  onSave: () => void
}

/** Unsaved changes, and the way to save them, in reach for as long as there are any. */
export function SaveBar({ status, label, isSaving, error, onDecide, onSave }: SaveBarProps) {
  return (
    <div className="save-bar">
      <p>{status}</p>
      {onDecide ? <ClashChoice text={error} onDecide={onDecide} /> : <ErrorLine>{error}</ErrorLine>}
      <Button disabled={isSaving} onClick={onSave}>
        {isSaving ? 'Saving…' : label}
      </Button>
    </div>
  )
}
