import { useState } from 'react'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { ConfirmDialog } from '../dialogs/confirm-dialog.tsx'
import { clsx } from 'clsx'

interface RemoveButtonProps {
  label: string
  /** The question, for users who want to be asked. */
  title: string
  body: string
  /** Something of worth goes too: everybody is asked. */
  alwaysAsks?: boolean
  onRemove: () => void
  className?: string
}

export function RemoveButton({ label, title, body, alwaysAsks = false, onRemove, className }: RemoveButtonProps) {
  const { confirmRemoves } = usePreferences().prefs
  const [isAsking, setAsking] = useState(false)
  return (
    <>
      <button
        type="button"
        className={clsx('text-button text-alarm', className)}
        onClick={() => (confirmRemoves || alwaysAsks ? setAsking(true) : onRemove())}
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
