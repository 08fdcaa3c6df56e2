import type { ReactNode } from 'react'
import { DraftNotice, type NoticedDraft } from '#shell/drafts/draft-notice.tsx'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Form } from '#ui/controls/form.tsx'
import { Button } from '#ui/controls/button.tsx'

interface HoursFormProps {
  /** Stands on the button. */
  label: string
  /** What is filled in (`useDraft`). */
  edit: NoticedDraft
  disabled: boolean
  submit: () => DeviceCommand
  onDone: () => void
  /** What the hours come to, on paper beside the fields. */
  sum: ReactNode
  /** The fields. */
  children: ReactNode
}

/** Hours that somebody wants to spend: fields on the board, and on paper what is signed. */
export function HoursForm({ label, edit, disabled, submit, onDone, sum, children }: HoursFormProps) {
  const { isBusy, error, notice, send, hush } = useCommandForm()
  return (
    <Form onInput={hush} onSend={() => !disabled && send(submit, onDone)}>
      <fieldset disabled={isBusy} className="training-ask">
        <div className="training-fields">{children}</div>
        <div className="sheet training-sum" data-tone="paper">
          {sum}
          <Button type="submit" disabled={disabled}>
            {isBusy ? 'Saving…' : label}
          </Button>
          <DraftNotice of={edit} />
          <FormMessages error={error} notice={notice} />
        </div>
      </fieldset>
    </Form>
  )
}
