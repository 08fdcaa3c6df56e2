/*
 * Saves a project at a property as a player or the DM submits it, and carries out what its new
 * status asks for. Two guards split the roles: a player may only hand in an untouched draft, and
 * the DM may not rewrite progress or closed work. Materials, ship work and the message are settled
 * on the saved copy before it takes its place in the list. News comes last, since it compares the
 * saved status with the stored one.
 */
import { sameCanonical } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { type PropertyJob, propertyJobSchema } from '../../records/estates/property-job.ts'
import { jobAnswer } from '../../rules/answers/property-answers.ts'
import { jobStages } from '../../rules/estates/job-stages.ts'
import { addInPlaceOfClosed, isOpenRecord } from '../../rules/estates/list-room.ts'
import { siteTemplates } from '../../rules/estates/property-storage.ts'
import { releaseMaterials, reserveStageMaterials } from '../../rules/estates/stage-materials.ts'
import { applyCompletedShipWork } from '../../rules/fleet/ship-work.ts'
import { tellFormerGuest, writePropertyNews } from '../write-news.ts'
import { defineEstateCommand, type EstateCommandWork, usableProperty } from './define-estate-command.ts'

/** Somebody plans work at a property: a player proposes it, the DM approves, changes, pauses or ends it. */
export const estateJob = defineEstateCommand({
  kind: 'estate-job',
  forPlayers: true,
  schema: z.object({ before: propertyJobSchema.nullable(), job: propertyJobSchema }),
  event: 'request',
  propertyOf: ({ job }) => job.propertyId,
  describe: ({ job }) => `Property project: ${job.name}`,
  terms: 'This project changed. Reload before submitting.',
  // `held` is split off here, so nothing of it gets into the saved record.
  run(work, { id: commandId, job: { held: _, ...job } }) {
    const { context, stored, operations, day } = work
    usableProperty(work, job.propertyId)
    const known = findById(stored.jobs, job.id)
    must(
      !known || (known.propertyId === job.propertyId && known.purseId === job.purseId),
      'Project property and payer cannot change.',
    )
    if (context.actor.role === 'dm') assertLawful(known, job)
    else assertProposal(work, known, job)

    // Who asked and on what day come from the stored project, or from the actor and today for a
    // new one. What the form sends for these two is overwritten.
    const saved = {
      ...job,
      requestedBy: known?.requestedBy ?? context.actor.id,
      createdDay: known?.createdDay ?? day,
    }
    const isOver = saved.status === 'cancelled' || saved.status === 'denied'
    // What the work waited for until then would stand there as the reason.
    if (isOver && saved.message === known?.message) saved.message = ''
    // This has to come before the reservation below: an active project with a changed recipe first
    // lets go of its old materials and then reserves for the new recipe.
    if (known && (isOver || !sameCanonical(known.recipe, saved.recipe))) releaseMaterials(work, saved)
    if (saved.status === 'active') {
      const site = stored.sites.find(({ propertyId }) => propertyId === saved.propertyId)
      must(site?.enabled, 'Activate the property before approving work.')
      const isReady = reserveStageMaterials(work, saved, commandId)
      // Only a message that starts with these words is replaced once the materials are there. Any
      // other text that the DM wrote stays.
      const isStale = isReady && saved.message.startsWith('Waiting for ')
      if (isStale) saved.message = `Ready for ${jobStages(saved)[saved.stage]?.name}.`
    }
    if (saved.status === 'completed') applyCompletedShipWork(work, saved)
    // The place is found in the stored list but used on the working one, so both must still have
    // the same order here. The old entry goes first, or the project would be listed twice.
    const place = stored.jobs.findIndex((candidate) => candidate.id === job.id)
    if (place >= 0) operations.jobs.splice(place, 1)
    addInPlaceOfClosed(operations, 'jobs', saved)
    // Stays falsy for a new project, for an unchanged status and for one without an entry in
    // `toldChanges`, such as 'denied'.
    const told = known && saved.status !== known.status && toldChanges[saved.status]
    if (told && !(known.status === 'draft' && saved.status === 'active')) tellOfWork(work, saved, told)
    // A draft that is approved or denied gets an answer of its own, so the line above skips the
    // approval. A draft that is cancelled is told there like other work.
    if (known?.status === 'draft' && (saved.status === 'active' || saved.status === 'denied'))
      tellFormerGuest(context, saved, (property) => jobAnswer(saved, property))
    return known
  },
})

/** What players read of work whose state the DM changes. Of what they asked for, the answer tells them. */
const toldChanges: Partial<Record<PropertyJob['status'], string>> = {
  active: 'goes on',
  paused: 'was paused',
  completed: 'is done',
  cancelled: 'was cancelled',
}

/** Whoever pays for work, and who is let in there, hears what the DM did with it: no days tell them. */
export function tellOfWork(
  { context }: EstateCommandWork,
  { propertyId, purseId, name }: PropertyJob,
  did: string,
  reason?: string,
): void {
  const property = findById(context.before.holdings, propertyId)?.name ?? 'your property'
  // A missing or empty reason is filtered out, so that no lone separator ends the text.
  const text = [`Work at ${property} ${did}: ${name}`, reason].filter(Boolean).join(' · ')
  writePropertyNews(context, { propertyId, ownerIds: [purseId] }, { text })
}

/** What has been done and paid. Only days that pass may change it. */
function workDone({ stage, progress, paidProgress, paidCopper, ...job }: PropertyJob): readonly number[] {
  // The order of these numbers matters, because assertLawful compares two such lists place by
  // place. A job without a remainder equals one whose remainder is 0.
  return [stage, progress, paidProgress, paidCopper, job.characterWorkRemainder ?? 0, job.paidWorkRemainder ?? 0]
}

const isUntouched = (job: PropertyJob) => workDone(job).every((amount) => amount === 0)

function assertProposal(
  { context, stored }: EstateCommandWork,
  known: PropertyJob | undefined,
  job: PropertyJob,
): void {
  const site = stored.sites.find(({ propertyId }) => propertyId === job.propertyId)
  // Without a site there are no recipes, and the last condition below then refuses every proposal.
  const recipes = site ? siteTemplates(stored, site).flatMap((template) => template.recipes ?? []) : []
  const isOwn = (purseId: string) => context.actor.purseIds.includes(purseId)
  // The recipe must match in key and in content, so a known key with altered costs is refused. A
  // project that isn't stored yet counts as a draft.
  must(
    isOwn(job.purseId) &&
      job.status === 'draft' &&
      (known?.status ?? 'draft') === 'draft' &&
      isUntouched(job) &&
      !job.approvedChecks &&
      job.completedDay === undefined &&
      job.assignments.every(({ purseId }) => isOwn(purseId)) &&
      recipes.some((recipe) => recipe.key === job.recipeKey && sameCanonical(recipe, job.recipe)),
    "Submit a draft using the DM's recipe and your assigned workers. The DM approves work and checks.",
  )
}

/** What not even the DM does to a project by hand. */
function assertLawful(known: PropertyJob | undefined, job: PropertyJob): void {
  if (!known) {
    must(isUntouched(job) && job.status !== 'completed', 'New projects start with zero progress.')
    return
  }
  must(isOpenRecord('jobs', known), 'This project is closed. Create a new project for further work.')
  // Compares the stored work with the submitted work, so even a change of one remainder is refused
  // here.
  must(
    sameCanonical(workDone(known), workDone(job)),
    'Progress is applied through reviewed downtime. Pause or cancel this job and create a correction recipe when necessary.',
  )
  // Before any work is done, the DM may still swap the recipe.
  must(
    isUntouched(known) || sameCanonical(known.recipe, job.recipe),
    'Do not rewrite a partially completed recipe. Cancel it and create a correction project.',
  )
}
