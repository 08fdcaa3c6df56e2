import { useState } from 'react'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { ConfirmDialog } from '../dialogs/confirm-dialog.tsx'
import { clsx } from 'clsx'

interface RemoveButtonProps {
  label: string
  /** The question, for users who want to be asked. */
  title: string
  body: string
  onRemove: () => void
  className?: string
}

export function RemoveButton({ label, title, body, onRemove, className }: RemoveButtonProps) {
  const { confirmRemoves } = usePreferences().prefs
  const [isAsking, setAsking] = useState(false)
  return (
    <>
      <button
        type="button"
        className={clsx('text-button text-alarm', className)}
        onClick={() => (confirmRemoves ? setAsking(true) : onRemove())}
      >
        {label}
      </button>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title={title}
        body={body}
        confirmLabel="Remove"
        onConfirm={onRemove}
      />
    </>
  )
}
