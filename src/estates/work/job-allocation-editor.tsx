/*
 * Lets the workers, shares and check notes of an existing project be edited in a fold on its card.
 * The draft holds only those four fields and is laid over the whole job when the command is built,
 * so the rest of the job comes from the latest props.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { SmallFold } from '../operations/small-fold.tsx'
import { ShareFields, ShareInput } from './share-fields.tsx'

/** The DM says who works on a project, and whether they can. */
export function JobAllocationEditor({ job }: { job: PropertyJob }) {
  return (
    <SmallFold title="Edit work allocations & checks" isQuiet>
      <AllocationForm job={job} />
    </SmallFold>
  )
}

/** What the form changes: days that pass meanwhile change the rest. */
function allocationOf({ assignments, paidWorkers, approvedChecks, checkNotes }: PropertyJob) {
  return { assignments, paidWorkers, approvedChecks, checkNotes }
}

/**
 * The job before is built with the draft's base and the job after with the draft itself. The two
 * therefore differ only in what was edited here, even if the project moved on while the form stood
 * open.
 */
function AllocationForm({ job }: { job: PropertyJob }) {
  // Until the ledger has a value the list is empty, and the share fields then draw nothing.
  const people = useLedgerValue((table) => pursesToChoose(table).filter(({ kind }) => kind === 'character')) ?? []
  const form = useDraft({ form: `allocation/${job.id}`, subject: 'property operation', stored: allocationOf(job) })
  const { assignments } = form.draft
  return (
    <PropertyCommandForm
      look="plain"
      title={`Work allocation: ${job.name}`}
      edit={form}
      variant={form.isDirty ? 'primary' : 'secondary'}
      command={() => ({
        kind: 'estate-job',
        before: { ...job, ...form.base },
        job: { ...job, ...form.draft },
      })}
    >
      <label className="work-count">
        Paid workers
        <ShareInput {...form.field('paidWorkers')} />
      </label>
      <ShareFields
        people={people}
        label="downtime share (%)"
        shareOf={(purseId) => assignments.find((entry) => entry.purseId === purseId)?.share ?? 0}
        onChange={(purseId, share) => {
          // The person's old entry is taken out before the new one goes to the end, so nobody is
          // listed twice. With ana 50 and ben 25, setting ana to 75 gives ben 25, ana 75; setting
          // ana to 0 leaves ben alone.
          const others = assignments.filter((entry) => entry.purseId !== purseId)
          form.change({ assignments: share > 0 ? [...others, { purseId, share }] : others })
        }}
      />
      <CheckboxRow label="Tools, location and skill checks approved by DM" {...form.tick('approvedChecks')} />
      <LongTextField
        label="Work / roll notes"
        hint="Players read them."
        rows={2}
        maxLength={2000}
        {...form.field('checkNotes')}
      />
    </PropertyCommandForm>
  )
}
