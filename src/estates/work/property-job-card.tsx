/*
 * Draws one project with its state, message, stages and costs, and gives the DM the controls to
 * change it. Progress is stored in hundredths of a labor day within the current stage, and both
 * the rising picture and the row of stages are worked out from that by the same helper. Each
 * status button sends the job as it was along with a copy that has the new status. Allocations and
 * corrections have their own forms further down the card.
 */
import { type CSSProperties, memo } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { jobStages } from '#model/rules/estates/job-stages.ts'
import { remedyFor } from '#model/rules/estates/remedies.ts'
import { iconFolder } from '#ui/icons/navigation-icons.ts'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { SmallFold } from '../operations/small-fold.tsx'
import { WorkState } from '../operations/work-state.tsx'
import { type StatusAction, StatusActions } from '../status-actions.tsx'
import { JobAllocationEditor } from './job-allocation-editor.tsx'
import { JobCorrection } from './job-correction.tsx'
import { workIcon } from './work-emblem.tsx'
import './work.css'

type Status = PropertyJob['status']

/**
 * A project in one of these states shows no remedy, no stages and no DM actions.
 */
const closed: readonly Status[] = ['completed', 'cancelled', 'denied']

interface PropertyJobCardProps {
  job: PropertyJob
  /** The card stands in another one, which approves and denies. */
  review?: boolean
}

/** One project: how far it has come, and what the DM can do about it. */
export const PropertyJobCard = memo(function PropertyJobCard({ job, review = false }: PropertyJobCardProps) {
  const isDm = useSeat().role === 'dm'
  // Inside a review card the name stands one heading level higher than in the plain list.
  const Name = review ? 'h4' : 'h5'
  const { name, status, stage, progress, paidCopper, message, checkNotes } = job
  // The remedy is looked up from the text of the message, so rewording a message can lose its
  // hint.
  const remedy = closed.includes(status) ? '' : remedyFor(message)
  return (
    <article className="work-record work-record--job">
      <RisingWork job={job} />
      <div className="work-record-body">
        <Name className="work-name">
          {name}
          <WorkState state={status} />
        </Name>
        <p>{message}</p>
        {remedy && <p className="small hint">{remedy}</p>}
        {!closed.includes(status) && <WorkStages job={job} />}
        <p className="work-meta">
          Stage {stage + 1} · {countOf(progress / 100, 'labor day')} · paid {formatCopper(paidCopper)}
        </p>
        {checkNotes && <p className="say">{checkNotes}</p>}
        {isDm && !closed.includes(status) && <JobActions job={job} review={review} />}
      </div>
    </article>
  )
})

function JobActions({ job, review }: { job: PropertyJob; review: boolean }) {
  const { name, status } = job
  // A draft in the plain list gets approve, pause, cancel and deny; an active project there gets
  // the first three. In a review card a draft keeps pause and cancel, and anything else keeps only
  // cancel, because the surrounding card offers the rest.
  const actions: readonly StatusAction<Status>[] = [
    ...(review ? [] : [approvalOf(status)]),
    // The card around work that is held up pauses it.
    ...(review && status !== 'draft' ? [] : [{ status: 'paused', label: 'Pause' } as const]),
    { status: 'cancelled', label: 'Cancel work' },
    ...(status === 'draft' && !review ? [{ status: 'denied', label: 'Deny' } as const] : []),
  ]
  // The recipe and its stages may repeat the same requirement. The set keeps each text once, which
  // also lets the text serve as the key of its paragraph.
  const requirements = new Set([job.recipe.requirement, ...jobStages(job).map(({ requirement }) => requirement)])
  // Drops empty requirements; if nothing is left, the fold for approving checks isn't shown.
  const needed = [...requirements].filter(Boolean)
  return (
    <>
      <StatusActions
        name={name}
        actions={actions}
        command={(next) => ({ kind: 'estate-job', before: job, job: { ...job, status: next } })}
      />
      <div className="work-more">
        {needed.length > 0 && (
          <SmallFold title={`Approve checks: ${name}`} isQuiet={job.approvedChecks}>
            <PropertyCommandForm
              look="plain"
              title={`Approve checks: ${name}`}
              variant="secondary"
              submitDisabled={job.approvedChecks}
              edit={null}
              command={() => ({ kind: 'estate-job', before: job, job: { ...job, approvedChecks: true } })}
            >
              {needed.map((requirement) => (
                <p key={requirement} className="say">
                  {requirement}
                </p>
              ))}
              <p className="small hint">
                Confirm the recorded tools, skills and checks using the existing character sheet and roll controls.
              </p>
            </PropertyCommandForm>
          </SmallFold>
        )}
        <JobAllocationEditor job={job} />
        <JobCorrection job={job} />
      </div>
    </>
  )
}

/** Only what waits for the DM has the button that stands out. */
function approvalOf(status: Status): StatusAction<Status> {
  // Example: a paused project gets the secondary look, an active one the ghost.
  const variant = status === 'draft' ? 'primary' : status === 'active' ? 'ghost' : 'secondary'
  return { status: 'active', label: 'Approve / resume', title: 'Approve / resume', variant }
}

/** How much of each stage is done, with the days that it takes. */
function stagesDone(job: Pick<PropertyJob, 'recipe' | 'stage' | 'progress' | 'status'>) {
  return jobStages(job).map(({ laborDays }, index) => {
    // A completed project counts as full in every stage, even if it was ended early and its stage
    // number never got to the last.
    if (job.status === 'completed' || index < job.stage) return { laborDays, done: 1 }
    // With stages of 2 and 3 days, stage 1 and progress 150, the first stage is 1 and the second
    // 150 / 100 / 3 = 0.5. Progress beyond the stage's length is capped at 1, and later stages
    // stay at 0.
    return { laborDays, done: index === job.stage ? Math.min(1, job.progress / 100 / laborDays) : 0 }
  })
}

/** What is built rises from the ground as the work goes on. */
function RisingWork({ job }: { job: PropertyJob }) {
  const stages = stagesDone(job)
  const days = stages.reduce((sum, { laborDays }) => sum + laborDays, 0)
  // Weighted by days, so a long stage lifts the picture more than a short one. In the example of 2
  // and 3 days, 2 + 1.5 makes 3.5 of 5 days, or 70%.
  const worked = stages.reduce((sum, { laborDays, done }) => sum + laborDays * done, 0)
  // The icon is used as a mask: its shape comes from the image, the fill from the style sheet.
  const mask = `url("${iconFolder}${workIcon(job.recipe.name, job.recipe.output?.name)}")`
  return (
    <span
      aria-hidden
      className="rising"
      style={{ '--at': percent(worked / days), maskImage: mask, WebkitMaskImage: mask } as CSSProperties}
    />
  )
}

/** The stages side by side, each as long as its days of work. */
function WorkStages({ job }: { job: PropertyJob }) {
  // The index can be the key because a stage is known by its place, and the pieces hold no state.
  return (
    <span aria-hidden className="work-stages">
      {stagesDone(job).map(({ laborDays, done }, index) => (
        <i key={index} style={{ '--days': laborDays, '--at': percent(done) } as CSSProperties} />
      ))}
    </span>
  )
}

/**
 * Takes a share from 0 to 1 and keeps one decimal: 0.3333 becomes 33.3%.
 */
function percent(share: number): string {
  return `${Math.round(share * 1000) / 10}%`
}
