import { AlertDialog } from 'radix-ui'
import { type KeyboardEvent, type ReactNode, useContext } from 'react'
import { isSecondEnter } from '#platform/one-press.ts'
import { Button, type ButtonVariant } from '../controls/button.tsx'
import { PortalContainerContext } from './portal-container.ts'
import { DialogFoot } from './themed-dialog.tsx'
import { useReturnFocus } from './use-return-focus.ts'

interface ConfirmDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  title: ReactNode
  body?: ReactNode
  confirmLabel: string
  onConfirm: () => void
  tone?: 'danger' | 'discard' | 'default'
  cancelLabel?: string
  container?: HTMLElement | null
}

/** Which button stands out. Where a draft is at stake, it is the one that keeps it. */
const prominence: Record<NonNullable<ConfirmDialogProps['tone']>, { cancel: ButtonVariant; confirm: ButtonVariant }> = {
  danger: { cancel: 'secondary', confirm: 'danger' },
  discard: { cancel: 'primary', confirm: 'secondary' },
  default: { cancel: 'secondary', confirm: 'primary' },
}

/** Whoever pressed Enter twice to be asked would never see the question. */
const keepAsking = (event: KeyboardEvent) => {
  if (event.key === 'Enter' && isSecondEnter()) event.preventDefault()
}

/** A question of yes or no. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { open, onOpenChange, title, body, confirmLabel, onConfirm, container } = props
  const { tone = 'danger', cancelLabel = 'Cancel' } = props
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
