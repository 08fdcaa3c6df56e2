import { useEffect, useEffectEvent, useId } from 'react'
import { clsx } from 'clsx'
import { useRoomLink } from '#ledger/use-ledger.ts'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { confirmDiscard } from '#platform/dialogs.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { FormMessages } from '#shell/form-messages.tsx'
import { type Sent, useCommandForm } from '#shell/use-command-form.ts'
import type { DraftedFields } from '#shell/world-action-form.tsx'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Form } from '#ui/controls/form.tsx'
import { Button, type ButtonVariant } from '#ui/controls/button.tsx'
import './operations.css'

interface PropertyCommandFormOptions {
  /** Names the form, and begins what it tells once it worked. */
  title: string
  /** Told in place of that. */
  done?: string
  /** Stands above the fields in its place. */
  heading?: string
  /** Makes the command out of the fields, or several that only count together; what it throws is told. */
  command: () => Sent
  label?: string
  disabled?: boolean
  submitDisabled?: boolean
  /** Puts the form away; what was typed there may go by then. */
  onCancel?: () => void
  cancelLabel?: string
  onAccepted?: () => void
  onState?: (state: { dirty: boolean; busy: boolean }) => void
  /** Hears also of what still waits for the room. */
  onRecorded?: (command: DeviceCommand, told: ToldOutcome) => void
  /**
   * A slip of paper; on the board fields one below another, in columns, or in a line with the button; or only the button,
   * in a row of actions.
   */
  look?: 'slip' | 'plain' | 'columns' | 'line' | 'action'
  variant?: ButtonVariant
}

export type PropertyCommandFormProps = PropertyCommandFormOptions & DraftedFields

/** Everything that is done with a property goes through this form. Its draft is settled once that is recorded. */
export function PropertyCommandForm(props: PropertyCommandFormProps) {
  const { title, children, command, label = 'Save', disabled = false, submitDisabled = false, edit } = props
  const { look = 'slip', variant = look === 'action' ? 'ghost' : 'primary' } = props
  const isResting = useRoomLink().viewOnly === true
  const isDirty = edit?.isDirty ?? false
  const { isBusy, error, notice, send, hush } = useCommandForm({
    done: props.done ?? `${title} recorded.`,
    failed: 'This property operation could not be recorded.',
  })
  const tellState = useEffectEvent((dirty: boolean, busy: boolean) => props.onState?.({ dirty, busy }))
  useEffect(() => tellState(isDirty, isBusy), [isDirty, isBusy])

  const isHeld = disabled || isResting
  const isSubmittable = !submitDisabled && !edit?.isClashing
  const submit = () => {
    let built: Sent
    return send(
      () => {
        built = command()
        return built
      },
      (told) => {
        edit?.settle()
        if (told.status === 'committed') props.onAccepted?.()
        const [first] = [built].flat()
        if (first) props.onRecorded?.(first, told)
      },
    )
  }
  const cancel = async () => {
    if (isDirty && !(await confirmDiscard(['property operation']))) return
    edit?.discard()
    props.onCancel?.()
  }
  const titleId = useId()
  const submitButton = (
    // A screen shows several of them, and each is called “Save”: what it saves is read after that.
    <Button
      type="submit"
      variant={variant}
      disabled={!isSubmittable}
      aria-describedby={look === 'action' ? undefined : titleId}
    >
      <span className="work-word">{isBusy ? 'Recording…' : label}</span>
    </Button>
  )
  return (
    <Form
      // Named, each of the many in a list would be a landmark.
      aria-label={look === 'action' ? undefined : title}
      className={clsx('work-form', `work-form--${look}`, isHeld && 'is-waiting')}
      data-tone={look === 'slip' && !isHeld ? 'paper' : undefined}
      onInput={hush}
      onSend={() => !isHeld && isSubmittable && submit()}
    >
      <fieldset disabled={isHeld || isBusy} aria-label={look === 'action' ? title : undefined}>
        {look !== 'action' && (
          <legend id={titleId} className="subheading">
            {props.heading ?? title}
          </legend>
        )}
        {look !== 'action' && children}
        {props.onCancel ? (
          <div className="work-foot">
            <Button variant="ghost" onClick={() => void cancel()}>
              {props.cancelLabel ?? 'Cancel'}
            </Button>
            {submitButton}
          </div>
        ) : (
          submitButton
        )}
      </fieldset>
      {edit && <DraftNotice of={edit} />}
      <FormMessages error={error} notice={notice} />
      {isResting && <p className="small hint">Leave the historical view to make changes.</p>}
    </Form>
  )
}
