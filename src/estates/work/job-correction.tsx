import { useState } from 'react'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { NumberField } from '../operations/form-fields.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { SmallFold } from '../operations/small-fold.tsx'
import { useStoredDraft } from '../use-stored-draft.ts'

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

function CorrectionForm({ job }: { job: PropertyJob }) {
  const stored = { stage: job.stage, laborDays: job.progress / 100 }
  const { draft, change, release } = useStoredDraft(stored, stored)
  const [action, setAction] = useState<'adjust' | 'complete'>('adjust')
  const [reason, setReason] = useState('')
  return (
    <PropertyCommandForm
      look="plain"
      title={`DM correction: ${job.name}`}
      variant="secondary"
      command={() => ({
        kind: 'estate-job-resolution',
        jobId: job.id,
        before: job,
        action,
        stage: draft.stage,
        progress: Math.round(draft.laborDays * 100),
        reason,
      })}
      onRecorded={release}
    >
      <FormField label="Correction action">
        <Select
          options={{ adjust: 'Adjust remaining stage progress', complete: 'Complete with a recorded DM override' }}
          value={action}
          onChange={setAction}
        />
      </FormField>
      <div className="work-pair">
        <NumberField
          label="Stage number (starting at zero)"
          max={19}
          value={draft.stage}
          set={(stage) => change({ stage })}
        />
        <NumberField
          label="Labor days completed in stage"
          step={0.01}
          value={draft.laborDays}
          set={(laborDays) => change({ laborDays })}
        />
      </div>
      <FormField label="Reason for correction">
        <TextArea
          required
          rows={2}
          maxLength={longestReason}
          value={reason}
          onChange={({ currentTarget }) => setReason(currentTarget.value)}
        />
      </FormField>
      <p className="small hint">
        Paid receipts remain unchanged. Forced completion consumes held reservations and records any waived inputs in
        this reason.
      </p>
    </PropertyCommandForm>
  )
}
