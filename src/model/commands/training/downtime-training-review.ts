/*
 * Settles a pending training request: the DM approves or denies it, or the player's side cancels
 * it. Each command looks the request up in the draft, insists that it is pending and writes the
 * new status onto it. `requestTerms` sets the stored request beside the one that the sender saw,
 * so that a decision on outdated details can be refused. Approval has further checks, which read
 * the campaign as it was before the command, and for a lesson it ends by charging the session.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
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
import type { Terms } from '../terms.ts'
import { assertOwnTrainer, draftActivities, onlyDm, playerLinkRefusal, writeTrainingEvent } from './training.ts'

/** The DM counts hours as spent, or gives them back. */
export const downtimeTrainingReview = defineCommand({
  kind: 'downtime-training-review',
  onlyDm,
  answers: 'training',
  schema: z.strictObject({
    requestId: id,
    before: trainingRequestSchema,
    approve: z.boolean(),
    note: z.string().max(4000),
    /** The DM knows that it happened earlier. */
    historicalConfirmed: z.literal(true).optional(),
  }),
  describe: () => 'Decide about training',
  terms: requestTerms,
  run(context, { requestId, before: seen, approve, note, historicalConfirmed }) {
    const activities = draftActivities(context)
    const request = undecidedRequest(activities, requestId)
    if (approve) {
      // A lesson has an order and a fee to settle, while other training has to be shown to have
      // taken place. A denial skips both, so a changed fee or a lack of hours can't block it.
      if (seen.lessonOrderId === undefined) assertTrainingHappened(context, seen, note, historicalConfirmed)
      else approveLesson(context, seen)
    }
    // `request` is an entry of the draft's own list, so assigning to it is what records the
    // decision.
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
  terms: requestTerms,
  run(context, { requestId }) {
    const request = undecidedRequest(draftActivities(context), requestId)
    // The trainer is read from the stored request, not from the copy that the player sent.
    assertOwnTrainer(context, request.trainerId)
    Object.assign(request, { status: 'cancelled', decidedAt: context.now } satisfies Partial<TrainingRequest>)
    writeTrainingEvent(context)
  },
})

const decidedAlready = 'This training request changed or has already been decided.'

/** A request that waits for the DM. */
function undecidedRequest({ requests }: DowntimeActivities, requestId: string): TrainingRequest {
  const request = requests.find(({ id: each }) => each === requestId)
  // A request that can't be found is refused in the same words as one that was decided.
  return request?.status === 'pending' ? request : refuse(decidedAlready)
}

/** Players read less of what they decide on. */
function requestTerms(
  table: CampaignTable,
  { requestId, before: seen }: { requestId: string; before: TrainingRequest },
): Terms {
  const stored = findById(parseDowntimeActivities(table.journal.downtimeActivities).requests, requestId)
  const { npcName } = seen
  // Someone who was shown the placeholder instead of the NPC's name sends the placeholder back.
  // The stored copy then takes it too, or the hidden name would count as a change; any other name
  // has to match. If no request is stored, this stays undefined and can't equal what was sent.
  const asShown = stored && { ...stored, ...(npcName === unavailableNpc && { npcName }) }
  return { [decidedAlready]: [redactForTable(table, asShown), redactForTable(table, seen)] }
}

function approveLesson(context: CommandContext, request: TrainingRequest): void {
  const { before } = context
  const { minutes, trainingHoursPerDay, feeCopper } = request
  const order = lessonSessionOrder(before, request)
  // They were together when it was logged, and may have travelled on since.
  checkTrainingPair(before, { ...request, isHistorical: true, isLesson: true })
  assertHoursLeft(context, request)
  // The fee is worked out again from the order's present day price but with the request's own
  // hours per day. A new price therefore stops the approval, while new downtime settings don't.
  must(
    lessonFeeCopper(minutes, order.terms.lessons.dayCopper, trainingHoursPerDay) === feeCopper,
    "The session's fee changed. Deny it and ask the player to log it again.",
  )
  // Charging comes last, after the pair, the hours and the fee have passed.
  chargeLessonSession(context, order.id, request)
}

function assertTrainingHappened(
  context: CommandContext,
  request: TrainingRequest,
  note: string,
  isConfirmed = false,
): void {
  // Training is historical if the DM says so now or if it was logged that way. Either way it needs
  // both the confirmation and a note: a request with `historicalContext` and a note but no
  // confirmation is refused, and a note of mere spaces counts as none.
  const isHistorical = isConfirmed || request.historicalContext !== undefined
  const hasNote = note.trim() !== ''
  must(
    !isHistorical || (isConfirmed && hasNote),
    'Confirm historical location, equal-or-lower levels and completed time in the DM review note.',
  )
  const { verify } = checkTrainingPair(context.before, { ...request, isHistorical, isLesson: false })
  // Recent training can need a note as well, namely when the check of the pair leaves something
  // for the DM to vouch for.
  must(
    !verify || hasNote,
    'Record DM confirmation of the equal-or-lower level requirement when a sheet or class level is unavailable.',
  )
  assertHoursLeft(context, request)
}

function assertHoursLeft({ before }: CommandContext, { windowId, trainerId, npcId, minutes }: TrainingRequest): void {
  const activities = parseDowntimeActivities(before.journal.downtimeActivities)
  // Both need the time, and exactly enough will do: for a session of 120 minutes, 120 and 300 left
  // pass, while 120 and 90 don't.
  must(
    [trainerId, npcId].every((purseId) => remainingTrainingMinutes(activities, windowId, purseId) >= minutes),
    'The trainer or NPC no longer has enough hours in this downtime period.',
  )
}
