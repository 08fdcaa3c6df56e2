import { sameAsSeen } from '../../base/as-seen.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { id } from '../../records/fields.ts'
import {
  type DowntimeActivities,
  parseDowntimeActivities,
  type TrainingRequest,
  trainingRequestSchema,
  unavailableNpc,
} from '../../records/finance/downtime-activities.ts'
import { redactForTable } from '../../rules/items/redact-unidentified.ts'
import { lessonFeeCopper } from '../../rules/services/service-offers.ts'
import { lessonSessionOrder } from '../../rules/training/lesson-sessions.ts'
import { remainingTrainingMinutes } from '../../rules/training/training-hours.ts'
import { checkTrainingPair } from '../../rules/training/training-pair.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { chargeLessonSession } from '../services/charge-lesson-session.ts'
import {
  assertOwnTrainer,
  assertTrainingDm,
  draftActivities,
  playerLinkRefusal,
  writeTrainingEvent,
} from './training.ts'

/** The DM counts hours as spent, or gives them back. */
export const downtimeTrainingReview = defineCommand({
  kind: 'downtime-training-review',
  schema: z.strictObject({
    requestId: id,
    before: trainingRequestSchema,
    approve: z.boolean(),
    note: z.string().max(4000),
    /** The DM knows that it happened earlier. */
    historicalConfirmed: z.literal(true).optional(),
  }),
  describe: () => 'Decide about training',
  run(context, { requestId, before: seen, approve, note, historicalConfirmed }) {
    const activities = draftActivities(context)
    const request = undecidedRequest(context, activities, requestId, seen)
    assertTrainingDm(context)
    if (approve) {
      if (seen.lessonOrderId === undefined) assertTrainingHappened(context, seen, note, historicalConfirmed)
      else approveLesson(context, seen)
    }
    Object.assign(request, {
      status: approve ? 'approved' : 'denied',
      reviewNote: note,
      decidedAt: context.now,
    } satisfies Partial<TrainingRequest>)
    writeTrainingEvent(context)
  },
})

/** Whoever asked for it changes their mind, and has the hours back. */
export const downtimeTrainingCancel = defineCommand({
  kind: 'downtime-training-cancel',
  forPlayers: true,
  playerLinkRefusal,
  schema: z.strictObject({ requestId: id, before: trainingRequestSchema }),
  describe: ({ before }) => `Cancel training: ${before.topic}`,
  run(context, { requestId, before: seen }) {
    const request = undecidedRequest(context, draftActivities(context), requestId, seen)
    assertOwnTrainer(context, request.trainerId)
    Object.assign(request, { status: 'cancelled', decidedAt: context.now } satisfies Partial<TrainingRequest>)
    writeTrainingEvent(context)
  },
})

/** A request that waits for the DM, if it still is as somebody saw it: players read less of it. */
function undecidedRequest(
  { before }: CommandContext,
  { requests }: DowntimeActivities,
  requestId: string,
  seen: TrainingRequest,
): TrainingRequest {
  const stored = findById(parseDowntimeActivities(before.journal.downtimeActivities).requests, requestId)
  const { npcName } = seen
  const asShown = stored && { ...stored, ...(npcName === unavailableNpc && { npcName }) }
  const isAsSeen = sameAsSeen(redactForTable(before, asShown), redactForTable(before, seen))
  const request = stored?.status === 'pending' && isAsSeen && requests.find((each) => each.id === requestId)
  return request || refuse('This training request changed or has already been decided.')
}

function approveLesson(context: CommandContext, request: TrainingRequest): void {
  const { before } = context
  const { minutes, trainingHoursPerDay, feeCopper } = request
  const order = lessonSessionOrder(before, request)
  checkTrainingPair(before, { ...request, isHistorical: false, isLesson: true })
  assertHoursLeft(context, request)
  must(
    lessonFeeCopper(minutes, order.terms.lessons.dayCopper, trainingHoursPerDay) === feeCopper,
    "The session's fee changed. Deny it and ask the player to log it again.",
  )
  chargeLessonSession(context, order.id, request)
}

function assertTrainingHappened(
  context: CommandContext,
  request: TrainingRequest,
  note: string,
  isConfirmed = false,
): void {
  const isHistorical = isConfirmed || request.historicalContext !== undefined
  const hasNote = note.trim() !== ''
  must(
    !isHistorical || (isConfirmed && hasNote),
    'Confirm historical location, equal-or-lower levels and completed time in the DM review note.',
  )
  const { verify } = checkTrainingPair(context.before, { ...request, isHistorical, isLesson: false })
  must(
    !verify || hasNote,
    'Record DM confirmation of the equal-or-lower level requirement when a sheet or class level is unavailable.',
  )
  assertHoursLeft(context, request)
}

function assertHoursLeft({ before }: CommandContext, { windowId, trainerId, npcId, minutes }: TrainingRequest): void {
  const activities = parseDowntimeActivities(before.journal.downtimeActivities)
  must(
    [trainerId, npcId].every((purseId) => remainingTrainingMinutes(activities, windowId, purseId) >= minutes),
    'The trainer or NPC no longer has enough hours in this downtime period.',
  )
}
