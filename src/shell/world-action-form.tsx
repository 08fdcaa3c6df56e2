import type { ReactNode } from 'react'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button, type ButtonVariant } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { DraftNotice, type SentDraft } from './drafts/draft-notice.tsx'
import { FootBar } from './frame/foot-bar.tsx'
import { FormMessages } from './form-messages.tsx'
import { useCommandForm } from './use-command-form.ts'

/** What was filled in isn't lost: there are no fields without their draft (`useDraft`), or null where nothing is typed. */
export type DraftedFields = { children: ReactNode; edit: SentDraft | null } | { children?: undefined; edit?: undefined }

interface WorldActionFormOptions {
  /** Makes the command out of the draft; what it throws is told. */
  submit: () => DeviceCommand | Promise<DeviceCommand>
  /** Stands on the button. */
  label: string
  /** Says what changed elsewhere, too. */
  clash?: string | undefined | false
  submitDisabled?: boolean
  /** Whoever closes the form with it tells the outcome elsewhere. */
  onDone?: (told: ToldOutcome) => void
  variant?: ButtonVariant
  /** The button stays in reach at the form's foot, beside these words. Why it can't be pressed stands there, too. */
  foot?: ReactNode
}

/** A form for a single command. Its draft is settled once that is recorded, and after a refusal it is as it was left. */
export function WorldActionForm(props: WorldActionFormOptions & DraftedFields) {
  const { children, submit, label, edit, onDone, variant, foot } = props
  const submitDisabled = props.submitDisabled === true || edit?.isClashing === true
  const { isBusy, error, notice, send, hush } = useCommandForm()
  const button = (
    <Button type="submit" variant={variant} className="justify-self-start" disabled={submitDisabled}>
      {isBusy ? 'Saving…' : label}
    </Button>
  )
  return (
    <Form
      className="grid gap-3"
      onInput={hush}
      onSend={() => {
        if (submitDisabled) return
        void send(submit, (told) => {
          edit?.settle()
          onDone?.(told)
        })
      }}
    >
      <fieldset disabled={isBusy} className="grid gap-3">
        {children}
        {foot === undefined ? (
          button
        ) : (
          <FootBar label="Save" className="reach--form">
            {edit && <DraftNotice of={edit} clash={props.clash || undefined} />}
            {error ? <ErrorLine>{error}</ErrorLine> : foot}
            {button}
          </FootBar>
        )}
      </fieldset>
      {edit && foot === undefined && <DraftNotice of={edit} clash={props.clash || undefined} />}
      <FormMessages error={foot === undefined ? error : ''} notice={notice} />
    </Form>
  )
}

interface WorldActionButtonProps {
  input: DeviceCommand
  variant?: ButtonVariant
  children: string
}

/** A button for a command that needs no fields. */
export function WorldActionButton({ input, variant = 'secondary', children }: WorldActionButtonProps) {
  return <WorldActionForm label={children} submit={() => input} variant={variant} />
}
