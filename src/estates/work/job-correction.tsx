/*
 * Builds the command that moves a project to another stage or completes it, with a reason
 * attached. The form starts from the job's present stage and progress, turns progress into days
 * for the reader and back into hundredths on sending. Once the command is recorded the draft is
 * discarded, so the next correction starts from the job again.
 */
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { SmallFold } from '../operations/small-fold.tsx'

/** Beside the words that introduce it in the project's message. */
const longestReason = 985

/** The DM sets how far a project is, or ends it well. */
export function JobCorrection({ job }: { job: PropertyJob }) {
  return (
    <SmallFold title="DM progress correction or completion" isQuiet>
      <CorrectionForm job={job} />
    </SmallFold>
  )
}

interface Correction {
  /**
   * Counted from zero, as stored; the project's card shows it one higher.
   */
  stage: number
  /**
   * Days in the current stage, where the job stores hundredths: a progress of 250 is edited as
   * 2.5. The rounding on the way back is needed because 0.29 * 100 comes out just below 29, and
   * progress is to stay a whole number.
   */
  laborDays: number
  action: 'adjust' | 'complete'
  reason: string
}

function CorrectionForm({ job }: { job: PropertyJob }) {
  // The job's id is part of the form's name, which keeps the drafts of two projects apart.
  const edit = useDraft<Correction>({
    form: `correction/${job.id}`,
    subject: 'property operation',
    stored: { stage: job.stage, laborDays: job.progress / 100, action: 'adjust', reason: '' },
  })
  const { draft } = edit
  return (
    <PropertyCommandForm
      look="plain"
      title={`DM correction: ${job.name}`}
      variant="secondary"
      edit={edit}
      command={() => ({
        kind: 'estate-job-resolution',
        jobId: job.id,
        before: job,
        action: draft.action,
        stage: draft.stage,
        progress: Math.round(draft.laborDays * 100),
        reason: draft.reason,
      })}
      onRecorded={edit.discard}
    >
      <SelectField
        label="Correction action"
        options={{ adjust: 'Adjust remaining stage progress', complete: 'Complete with a recorded DM override' }}
        {...edit.field('action')}
      />
      <div className="work-pair">
        <NumberField label="Stage number (starting at zero)" max={19} {...edit.field('stage')} />
        <NumberField
          label="Labor days completed in stage"
          max={1_000_000_000}
          step={0.01}
          {...edit.field('laborDays')}
        />
      </div>
      <LongTextField
        label="Reason for correction"
        hint="Players read it."
        required
        rows={2}
        maxLength={longestReason}
        {...edit.field('reason')}
      />
      <p className="small hint">
        Paid receipts remain unchanged. Forced completion consumes held reservations and records any waived inputs in
        this reason.
      </p>
    </PropertyCommandForm>
  )
}
