import { useState } from 'react'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import type { CommandForm } from '#shell/use-command-form.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { type Choice, SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import './services.css'

/** What the DM can do about work that was ordered, as far as it has come. */
export function workControls(status: string, cancel: string): Choice<'pause' | 'resume' | 'cancel'>[] {
  return [
    ...(status === 'active' ? [{ value: 'pause', label: 'Pause work' } as const] : []),
    ...(status === 'paused' ? [{ value: 'resume', label: 'Resume work' } as const] : []),
    { value: 'cancel', label: cancel },
  ]
}

interface CommissionControlProps<Action extends string> {
  /** The first is chosen. Others need another `key`. */
  actions: readonly Choice<Action>[]
  /** The card's: what it tells outlasts these fields. */
  form: CommandForm
  /** Where the reason is kept until it is sent. */
  draft: string
  commandFor: (action: Action, reason: string) => DeviceCommand
}

/** The DM steps in where something is being made, at a forge or anywhere else. No money moves. */
export function CommissionControl<Action extends string>({
  actions,
  form,
  draft,
  commandFor,
}: CommissionControlProps<Action>) {
  const [action, setAction] = useState(actions[0]?.value)
  const edit = useTextDraft({ form: draft, subject: 'commission control' })
  const reason = edit.text.trim()
  return (
    <div className="service-control">
      <SelectField label="Commission control" options={actions} value={action} onChange={setAction} />
      <LongTextField
        label="Reason for commission control"
        hint="A reason must be given, and its player reads it. A cancel never refunds automatically."
        rows={1}
        maxLength={1000}
        value={edit.text}
        onChange={edit.write}
      />
      <DraftNotice of={edit} />
      <Button
        variant="secondary"
        disabled={form.isBusy || reason === ''}
        onClick={() => action && void form.send(() => commandFor(action, reason), edit.settle)}
      >
        Record commission control
      </Button>
    </div>
  )
}
