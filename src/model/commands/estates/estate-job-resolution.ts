/*
 * Lets the DM set by hand how far a project has come, apart from the passing of days. The job is
 * looked up twice: `known` is the stored record, read for comparison and returned at the end,
 * while `job` is the entry in the operations that gets changed. Completing goes through
 * finishProject, adjusting writes stage and progress directly. Both ways then share the same news
 * and one event for the property.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { workDone } from '../../records/estates/estate-fields.ts'
import { propertyJobSchema } from '../../records/estates/property-job.ts'
import { between, id, trimmed } from '../../records/fields.ts'
import { jobAnswer } from '../../rules/answers/property-answers.ts'
import { finishProject } from '../../rules/estates/finish-project.ts'
import { jobStages } from '../../rules/estates/job-stages.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import { releaseMaterials } from '../../rules/estates/stage-materials.ts'
import { tellFormerGuest } from '../write-news.ts'
import { defineEstateCommand } from './define-estate-command.ts'
import { tellOfWork } from './estate-job.ts'

const reviewOngoing = 'Review an ongoing project before applying a DM correction.'

/** The DM corrects how far a project has come, or lets it be done. */
export const estateJobResolution = defineEstateCommand({
  kind: 'estate-job-resolution',
  schema: z.object({
    jobId: id,
    before: propertyJobSchema,
    action: z.enum(['complete', 'adjust']),
    stage: between(0, 19),
    progress: workDone,
    reason: trimmed(1, 1000),
  }),
  propertyOf: ({ before }) => before.propertyId,
  describe: () => 'Correct work at a property',
  terms: reviewOngoing,
  run(work, { id: commandId, jobId, action, stage, progress, reason }) {
    const { context, stored, operations } = work
    const known = findById(stored.jobs, jobId)
    const job = operations.jobs.find((candidate) => candidate.id === jobId)
    must(job && known && isOpenRecord('jobs', known), reviewOngoing)
    const message = `DM correction: ${reason}`
    // The prefix takes 15 characters, so a reason of 986 passes the schema but would give a
    // message of 1001.
    must(message.length <= 1000, 'Shorten the reason to 985 characters, so that the project can show it.')
    if (action === 'complete') finishProject(work, job, { message, notes: `DM completion: ${reason}` })
    else {
      // A stage of 3 labor days takes progress up to 300. A stage that the recipe lacks gives -1,
      // so the limit is -100 and even 0 is refused.
      const laborDays = jobStages(known)[stage]?.laborDays ?? -1
      must(progress <= laborDays * 100, 'Choose progress within the selected stage.')
      releaseMaterials(work, known)
      // Paid progress never exceeds the new progress: 120 paid and a correction to 80 leaves 80.
      // Another stage starts with nothing paid.
      const paidProgress = stage === known.stage ? Math.min(known.paidProgress, progress) : 0
      Object.assign(job, { stage, progress, paidProgress, message })
      // A missing remainder counts as 0, so both start afresh with the corrected progress.
      delete job.characterWorkRemainder
      delete job.paidWorkRemainder
    }
    tellOfWork(work, known, action === 'complete' ? 'is done' : 'was corrected by the DM', reason)
    if (known.status === 'draft' && action === 'complete')
      tellFormerGuest(context, known, (property) => jobAnswer(job, property))
    context.writeEvent({
      id: derivedId(commandId, '-correction'),
      purseId: known.purseId,
      propertyId: known.propertyId,
      summary: `${known.name}: ${message}`,
    })
    return known
  },
})
