/*
 * Shows the dialog that the platform's store holds at the moment, or nothing when there is none.
 * Any module can ask through that store; the answer goes back through settleDialog with the
 * request's id, as text or null from a prompt and as true or false from a confirmation.
 */
import { useEffect, useSyncExternalStore } from 'react'
import { getDialog, registerDialogHost, settleDialog, subscribeDialog } from '#platform/dialogs.ts'
import { ConfirmDialog } from './confirm-dialog.tsx'
import { ThemedPromptDialog } from './themed-prompt-dialog.tsx'

/**
 * Used for confirmations only, by tone, and only where the request brings no label of its own: a
 * discard without labels offers "Discard changes" and "Keep editing".
 */
const promptLabels = {
  danger: { confirm: 'Delete', cancel: 'Cancel' },
  discard: { confirm: 'Discard changes', cancel: 'Keep editing' },
  default: { confirm: 'Continue', cancel: 'Cancel' },
} as const

/** Draws the questions that any part of the application asks. */
export function ThemedPromptHost() {
  useEffect(registerDialogHost, [])
  const request = useSyncExternalStore(subscribeDialog, getDialog, () => null)
  if (!request) return null
  // The key makes React mount anew for the next request; otherwise its field would keep the text
  // and error of the last one.
  if (request.kind === 'prompt') return <ThemedPromptDialog key={request.id} request={request} />
  const { id, container, options } = request
  const { title, body, tone = 'default' } = options
  return (
    <ConfirmDialog
      key={id}
      open
      // The answer yes comes first; closing then settles a question that is answered, which does nothing.
      onOpenChange={(open) => !open && settleDialog(id, false)}
      onConfirm={() => settleDialog(id, true)}
      title={title}
      body={body}
      tone={tone}
      copy={options.tone === 'danger' ? options.copy : null}
      confirmLabel={options.confirmLabel ?? promptLabels[tone].confirm}
      cancelLabel={options.cancelLabel ?? promptLabels[tone].cancel}
      container={container instanceof HTMLElement ? container : null}
    />
  )
}
