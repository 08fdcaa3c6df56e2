import { type ReactNode, useState } from 'react'
import type { SaveCopy } from '#platform/dialogs.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { Button } from './button.tsx'
import { ConfirmDialog } from '../dialogs/confirm-dialog.tsx'

interface RemoveButtonProps {
  label: string
  /** The question, for users who want to be asked. */
  title: string
  body: string
  /** Something of worth goes too: everybody is asked. */
  alwaysAsks?: boolean
  /** Saves what is about to go as a file; null: nobody could want it back. */
  copy: SaveCopy | null
  onRemove: () => void
  /** Stands on the button in place of its label, which is read aloud then. */
  children?: ReactNode
  className?: string
}

export function RemoveButton(props: RemoveButtonProps) {
  const { label, title, body, alwaysAsks = false, copy, onRemove, children, className } = props
  const { confirmRemoves } = usePreferences().prefs
  // Of the buttons in a long list, hardly one ever asks.
  const [isAsking, setAsking] = useState<boolean>()
  return (
    <>
      <Button
        variant="remove"
        aria-label={label}
        className={className}
        onClick={() => (confirmRemoves || alwaysAsks ? setAsking(true) : onRemove())}
      >
        {children ?? label}
      </Button>
      {isAsking !== undefined && (
        <ConfirmDialog
          open={isAsking}
          onOpenChange={setAsking}
          title={title}
          body={body}
          tone="danger"
          copy={copy}
          confirmLabel="Remove"
          onConfirm={onRemove}
        />
      )}
    </>
  )
}
