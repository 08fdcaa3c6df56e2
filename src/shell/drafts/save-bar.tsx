import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import './save-bar.css'

interface SaveBarProps {
  /** What is at stake. */
  status: string
  label: string
  isSaving: boolean
  /** Why the last try failed. */
  error: string
  onSave: () => void
}

/** Unsaved changes, and the way to save them, in reach for as long as there are any. */
export function SaveBar({ status, label, isSaving, error, onSave }: SaveBarProps) {
  return (
    <div className="save-bar">
      <p>{status}</p>
      <ErrorLine>{error}</ErrorLine>
      <Button disabled={isSaving} onClick={onSave}>
        {isSaving ? 'Saving…' : label}
      </Button>
    </div>
  )
}
