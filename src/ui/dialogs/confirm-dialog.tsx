/*
 * Asks before something is done, in an alert dialog whose `open` belongs to the caller. `remember`
 * runs when the focus enters and `giveBack` when the dialog closes. The tone decides which of the
 * two answers stands out. Where a `copy` is given, `CopyFirst` stands above the answers with a
 * state of its own; its button is neither Cancel nor Action, so pressing it leaves the question
 * open.
 */
import { AlertDialog } from 'radix-ui'
import { type KeyboardEvent, type ReactNode, useContext, useState } from 'react'
import type { SaveCopy } from '#platform/dialogs.ts'
import { failureText } from '#platform/failure-text.ts'
import { isSecondKey } from '#platform/one-press.ts'
import { Button, type ButtonVariant } from '../controls/button.tsx'
import { TextButton } from '../controls/text-button.tsx'
import { ErrorLine } from '../messages/error-line.tsx'
import { PortalContainerContext } from './portal-container.ts'
import { DialogFoot } from './themed-dialog.tsx'
import { useReturnFocus } from './use-return-focus.ts'

interface ConfirmDialogProps {
  open: boolean
  /**
   * Radix calls this with false after either answer, so it can't be read as a no: what a yes does
   * belongs in `onConfirm`.
   */
  onOpenChange: (open: boolean) => void
  title: ReactNode
  /**
   * Without it, `aria-describedby` is set to undefined, or the dialog would point to a description
   * that isn't there.
   */
  body?: ReactNode
  confirmLabel: string
  onConfirm: () => void
  tone: 'danger' | 'discard' | 'default'
  /** Saves what is about to go as a file; null: nobody could want it back. */
  copy: SaveCopy | null
  cancelLabel?: string
  container?: HTMLElement | null
}

/** Which button stands out. Where a draft is at stake, it is the one that keeps it. */
const prominence: Record<ConfirmDialogProps['tone'], { cancel: ButtonVariant; confirm: ButtonVariant }> = {
  danger: { cancel: 'secondary', confirm: 'danger' },
  discard: { cancel: 'primary', confirm: 'secondary' },
  default: { cancel: 'secondary', confirm: 'primary' },
}

/** Whoever pressed a key twice to be asked would never see the question. */
const keepAsking = (event: KeyboardEvent) => {
  // Radix puts the focus on Cancel at opening, so a second Enter would land there. Preventing its
  // keydown keeps the browser from making a click of it.
  if (isSecondKey()) event.preventDefault()
}

/** A question of yes or no. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { open, onOpenChange, title, body, confirmLabel, onConfirm, tone, copy, container } = props
  const { cancelLabel = 'Cancel' } = props
  // A `container` from the props goes before this one. If both are null, Radix draws into the
  // body.
  const around = useContext(PortalContainerContext)
  const { remember, giveBack } = useReturnFocus()
  return (
    <AlertDialog.Root open={open} onOpenChange={onOpenChange}>
      <AlertDialog.Portal container={container ?? around}>
        <AlertDialog.Overlay className="modal-overlay is-question" />
        <AlertDialog.Content
          className="modal-pop is-question"
          data-themed-dialog="confirm"
          data-tone={tone}
          onOpenAutoFocus={remember}
          onCloseAutoFocus={giveBack}
          {...(!body && { 'aria-describedby': undefined })}
        >
          <div className="modal-head">
            <AlertDialog.Title className="heading">{title}</AlertDialog.Title>
          </div>
          <div className="modal-body">
            {body && (
              <AlertDialog.Description className="small hint whitespace-pre-line">{body}</AlertDialog.Description>
            )}
            {copy && <CopyFirst save={copy} />}
            <DialogFoot>
              <AlertDialog.Cancel asChild>
                <Button data-dialog-cancel variant={prominence[tone].cancel} onKeyDown={keepAsking}>
                  {cancelLabel}
                </Button>
              </AlertDialog.Cancel>
              <AlertDialog.Action asChild>
                <Button data-dialog-confirm variant={prominence[tone].confirm} onClick={onConfirm}>
                  {confirmLabel}
                </Button>
              </AlertDialog.Action>
            </DialogFoot>
          </div>
        </AlertDialog.Content>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  )
}

/** The question waits until the file is there. */
export function CopyFirst({ save }: { save: SaveCopy }) {
  // Goes from unsaved to saving and then to saved, or back to unsaved when nothing was saved, so
  // that it can be tried again.
  const [state, setState] = useState<'unsaved' | 'saving' | 'saved'>('unsaved')
  const [error, setError] = useState('')
  const run = async () => {
    setState('saving')
    // A new try takes away the message of the last one.
    setError('')
    try {
      // Only an exact false means that no file was saved, and it brings no message. A `save` that
      // resolves with nothing counts as saved.
      setState((await save()) === false ? 'unsaved' : 'saved')
    } catch (failure) {
      // Caught here, as the press doesn't wait for `run`: a failure would otherwise end as an
      // unhandled rejection.
      setError(failureText(failure, 'The copy could not be saved.'))
      setState('unsaved')
    }
  }
  // The status line stays in the page while it is empty, since screen readers announce changes
  // more reliably in one that is already there.
  return (
    <div className="mt-3 grid justify-items-start gap-2">
      <TextButton aria-disabled={state === 'saving'} onClick={() => void run()}>
        Download a copy first
      </TextButton>
      <p role="status" className="small hint empty:hidden">
        {state === 'saving' ? 'Preparing the copy…' : state === 'saved' && 'The copy is saved.'}
      </p>
      <ErrorLine>{error}</ErrorLine>
    </div>
  )
}
