import type { ReactNode } from 'react'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'

interface HoursFormProps {
  /** Stands on the button. */
  label: string
  /** Names the draft where it could be lost. */
  draft: string
  dirty: boolean
  disabled: boolean
  submit: () => DeviceCommand
  onDone: () => void
  /** What the hours come to, on paper beside the fields. */
  sum: ReactNode
  /** The fields. */
  children: ReactNode
}

/** Hours that somebody wants to spend: fields on the board, and on paper what is signed. */
export function HoursForm({ label, draft, dirty, disabled, submit, onDone, sum, children }: HoursFormProps) {
  const { isBusy, error, notice, send, hush } = useCommandForm({
    done: 'Recorded.',
    failed: 'The action failed. Your draft is retained.',
  })
  useDraftGuard(dirty, draft)
  return (
    <form
      onInput={hush}
      onSubmit={(event) => {
        event.preventDefault()
        if (!disabled) void send(submit, onDone)
      }}
    >
      <fieldset disabled={isBusy} className="training-ask">
        <div className="training-fields">{children}</div>
        <div className="sheet training-sum" data-tone="paper">
          {sum}
          <Button type="submit" disabled={disabled}>
            {isBusy ? 'Saving…' : label}
          </Button>
          <FormMessages error={error} notice={notice} />
        </div>
      </fieldset>
    </form>
  )
}
