/*
 * Asks for one line of text and hands the answer to settleDialog: the text once validate finds no
 * fault, or null when the dialog is cancelled or closed. An empty text is therefore an answer, and
 * differs from null. The text and the error live in this component's state and start from the
 * request's defaults, so each request needs a fresh mount, which the host's key gives it.
 */
import { useRef, useState } from 'react'
import { type DialogRequest, settleDialog } from '#platform/dialogs.ts'
import { Button } from '../controls/button.tsx'
import { TextInput } from '../controls/text-input.tsx'
import { ErrorLine } from '../messages/error-line.tsx'
import { CopyFirst } from './confirm-dialog.tsx'
import { Form } from '../controls/form.tsx'
import { DialogFoot, ThemedDialog } from './themed-dialog.tsx'

/** Asks for a line of text. */
export function ThemedPromptDialog({ request }: { request: Extract<DialogRequest, { kind: 'prompt' }> }) {
  const { id, options, container } = request
  const { title, body, label, defaultValue = '', validate, tone = 'default' } = options
  const [text, setText] = useState(defaultValue)
  const [error, setError] = useState('')
  const input = useRef<HTMLInputElement>(null)
  // Built from the request's id, so that label and error line point at this very field: an id of 7
  // gives themed-prompt-7 and themed-prompt-7-error.
  const inputId = `themed-prompt-${id}`
  const errorId = `${inputId}-error`
  const submit = () => {
    // Without validate, or when it returns nothing or an empty string, the text counts as good and
    // the request is settled. Any other string is shown as the error, and the request stays open.
    const fault = validate?.(text)
    if (!fault) return settleDialog(id, text)
    setError(fault)
    // Enter or the confirm button may have sent the form, so the focus goes back to the field. Its
    // onFocus selects the text only while it still equals the default.
    input.current?.focus()
  }
  return (
    <ThemedDialog
      open
      onOpenChange={(open) => !open && settleDialog(id, null)}
      title={title}
      container={container instanceof HTMLElement ? container : null}
      role={tone === 'danger' ? 'alertdialog' : 'dialog'}
      data-themed-dialog="prompt"
      data-tone={tone}
    >
      <Form onSend={submit} className="grid gap-3">
        {body && <p className="small hint whitespace-pre-line">{body}</p>}
        {options.tone === 'danger' && options.copy && <CopyFirst save={options.copy} />}
        <div className="field">
          <label className="label" htmlFor={inputId}>
            {label}
          </label>
          <TextInput
            ref={input}
            id={inputId}
            {...(options.isSecret && { type: 'password', autoComplete: 'off' })}
            value={text}
            data-autofocus
            onFocus={({ currentTarget }) => text === defaultValue && currentTarget.select()}
            onChange={(text) => {
              setText(text)
              // The error belongs to the text that was sent. It goes with the first change, and
              // validate runs again only at the next submit.
              setError('')
            }}
            aria-invalid={error !== ''}
            aria-describedby={error ? errorId : undefined}
          />
          <ErrorLine id={errorId}>{error}</ErrorLine>
        </div>
        <DialogFoot>
          <Button variant="secondary" data-dialog-cancel onClick={() => settleDialog(id, null)}>
            {options.cancelLabel ?? 'Cancel'}
          </Button>
          <Button type="submit" data-dialog-confirm variant={tone === 'danger' ? 'danger' : 'primary'}>
            {options.confirmLabel ?? 'OK'}
          </Button>
        </DialogFoot>
      </Form>
    </ThemedDialog>
  )
}
