/*
 * Turns a wish for hours with an NPC into a pending request among the downtime activities. Free
 * training and paid lessons take the same path; a lesson order id adds the checks of those lessons
 * and a fee. The checks read the table as it was before the command, and one that fails stops the
 * run, so the request is added only after they have passed. The fee is just noted on the request;
 * nothing is charged here.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { sameParts } from '../../base/same-parts.ts'
import { countOf, cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { id } from '../../records/fields.ts'
import {
  type DowntimeWindow,
  parseDowntimeActivities,
  type TrainingRequest,
  trainingRequestSchema,
} from '../../records/finance/downtime-activities.ts'
import { lessonFeeCopper } from '../../rules/services/service-offers.ts'
import { assertLessonsGoOn, type LessonsOrder, lessonSessionOrder } from '../../rules/training/lesson-sessions.ts'
import { lessonProgress, trainingDays } from '../../rules/training/training-counters.ts'
import { remainingTrainingMinutes } from '../../rules/training/training-hours.ts'
import { checkTrainingPair, chooseTrainingPair, notTogether } from '../../rules/training/training-pair.ts'
import { defineCommand } from '../define-command.ts'
import { latestOf } from '../terms.ts'
import { assertOwnTrainer, draftActivities, playerLinkRefusal, writeTrainingEvent } from './training.ts'

const { category, topic, description, className, minutes, historicalContext } = trainingRequestSchema.shape

/** Somebody wants to spend hours with an NPC, as a trainer or in a paid lesson. They are kept until the DM decides. */
export const downtimeTraining = defineCommand({
  kind: 'downtime-training',
  forPlayers: true,
  playerLinkRefusal,
  schema: z.strictObject({
    windowId: id,
    trainerId: id,
    npcId: id,
    category,
    topic,
    description,
    className: className.default(''),
    minutes,
    historicalContext,
    lessonOrderId: id.optional(),
  }),
  describe: (command) => `${command.lessonOrderId ? 'Paid lesson' : 'Training'}: ${command.topic}`,
  alike({ journal }, { id: requestId, windowId, trainerId, npcId, topic: learned, minutes: spent }) {
    const logged = { windowId, trainerId, npcId, topic: learned.trim(), minutes: spent }
    const { requests } = parseDowntimeActivities(journal.downtimeActivities)
    // The five logged fields are laid over a stored request, and if that changes nothing, the two
    // are alike. Another description or category makes no difference: 600 minutes of Bows in the
    // same window with the same two people match, 540 don't.
    return latestOf(requests, (request) => request.id !== requestId && sameParts({ ...request, ...logged }, request))
  },
  run(context, { kind: _, ...asked }) {
    const activities = draftActivities(context)
    const { before, now, options } = context
    const { windowId, trainerId, npcId, historicalContext: earlier } = asked
    assertOwnTrainer(context, trainerId)
    const lessons = asked.lessonOrderId === undefined ? undefined : lessonSessionOrder(before, asked)
    if (lessons) assertLessonsGoOn(lessons)
    must(!lessons || earlier === undefined, 'Log paid lessons as they happen, not as earlier training.')
    const isHistorical = earlier !== undefined
    // Whom lessons name is no secret, only where they are by now.
    must(context.shownPurse(npcId), lessons ? notTogether : chooseTrainingPair)
    const { trainer, npc } = checkTrainingPair(before, { ...asked, isHistorical, isLesson: lessons !== undefined })
    const stored = parseDowntimeActivities(before.journal.downtimeActivities)
    const window = findById(stored.windows, windowId) ?? refuse('Choose approved campaign downtime.')
    const feeCopper = lessons && sessionFee(before, lessons, asked.minutes, window)
    // A player's copy doesn't tell the hours of others.
    const isNpcKnown = !options.preview || window.budgets.some(({ purseId }) => purseId === npcId)
    // Pending requests are taken off already, so an hour can't be promised twice. An exact fit
    // passes: with 1320 minutes left, 1320 are accepted and 1321 refused.
    const hasHours = (purseId: string) => remainingTrainingMinutes(stored, windowId, purseId, true) >= asked.minutes
    must(
      hasHours(trainerId) && (!isNpcKnown || hasHours(npcId)),
      'Insufficient unallocated hours for the trainer or NPC in this downtime period.',
    )
    // Names, training hours per day and the fee are written down as they are now, so the request
    // keeps its terms when settings change later. A fee of zero is kept too, since only undefined
    // leaves the field out.
    const request: TrainingRequest = {
      ...asked,
      trainerName: cutText(trainer.name, 160),
      npcName: cutText(npc.name, 160),
      trainingHoursPerDay: window.settings.trainingHoursPerDay,
      status: 'pending',
      at: now,
      reviewNote: '',
      ...(feeCopper !== undefined && { feeCopper }),
    }
    activities.requests.push(request)
    writeTrainingEvent(context)
  },
})

/** What a session costs, if the lessons have as many days left. */
function sessionFee(
  table: CampaignTable,
  order: LessonsOrder,
  sessionMinutes: number,
  { settings: { trainingHoursPerDay } }: DowntimeWindow,
): number {
  const { maxDays, dayCopper } = order.terms.lessons
  // Pending sessions count as well, or two of them could claim the same last day.
  const { approved, pending } = lessonProgress(table, order)
  const left = maxDays - approved - pending
  // This text is only for the refusal, rounded to hundredths and not below zero; the check itself
  // uses the exact rest. Of 2 days with 1.25 taken it says 0.75.
  const days = String(Math.round(Math.max(0, left) * 100) / 100)
  // Thirds of a day never add up to whole ones exactly.
  const hasDays = trainingDays({ minutes: sessionMinutes, trainingHoursPerDay }) <= left + 1e-9
  must(hasDays, `These lessons have ${countOf(days, 'training day')} left.`)
  return lessonFeeCopper(sessionMinutes, dayCopper, trainingHoursPerDay)
}
