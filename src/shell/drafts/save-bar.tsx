import { Button } from '#ui/controls/button.tsx'
import './save-bar.css'

interface SaveBarProps {
  /** What is at stake. */
  status: string
  label: string
  isSaving: boolean
  onSave: () => void
}

/** Unsaved changes, and the way to save them, in reach for as long as there are any. */
export function SaveBar({ status, label, isSaving, onSave }: SaveBarProps) {
  return (
    <div className="save-bar">
      <p>{status}</p>
      <Button disabled={isSaving} onClick={onSave}>
        {isSaving ? 'Saving…' : label}
      </Button>
    </div>
  )
}
