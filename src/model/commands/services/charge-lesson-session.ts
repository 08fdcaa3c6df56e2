/*
 * Charges one approved lesson session, adds it to the order's sessions and completes the order
 * once the booked days are used up. The training request supplies the fee and the hours, the order
 * the terms and the earlier sessions. The check for an earlier charge has to come before both the
 * payment and the new entry.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { countOf } from '../../base/text.ts'
import type { TrainingRequest } from '../../records/finance/downtime-activities.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { setOrderStatus } from '../../rules/places/order-status.ts'
import type { CommandContext } from '../command-context.ts'
import { tellOwners } from '../write-news.ts'
import { chargeService, clockOf, draftServices } from './services.ts'

/** Charges a lesson that the DM approved, once, and ends the lessons with the last day that was booked. */
export function chargeLessonSession(context: CommandContext, orderId: string, request: TrainingRequest): void {
  const { before, now, run } = context
  // Taken from the draft, because the order itself is changed below.
  const order = draftServices(context).orders.find(({ id }) => id === orderId)
  const lessons = order?.terms.lessons
  if (!order || !lessons) return refuse('These lessons no longer exist.')
  const { purseId, terms, sessions = [] } = order
  const { id: requestId, minutes, trainingHoursPerDay, feeCopper = 0 } = request
  // One fixed id for each request's fee, by which a second charge is recognised.
  const id = derivedId(requestId, '-fee')
  // Either trace is enough: the fee's line in the ledger or a session kept on the order.
  const isCharged = findById(before.ledger, id) || sessions.some((session) => session.requestId === requestId)
  must(!isCharged, 'This session has already been charged.')
  const text = `Lesson · ${lessons.topic} · ${terms.npcName}`
  chargeService(context, { id, purseId, copper: feeCopper, text, shopId: terms.shopId }, 'session')
  // Whoever takes the lesson hears that it was approved.
  if (purseId !== lessons.pupilId && feeCopper > 0)
    tellOwners(context, purseId, `${formatCopper(feeCopper)} paid for ${lessons.pupilName}’s lesson: ${lessons.topic}`)

  const { day, minute } = clockOf(context)
  // Added before the days are counted, so this session can be the one that completes the lessons.
  order.sessions = [...sessions, { requestId, minutes, trainingHoursPerDay, feeCopper, approvedAt: now, day }]
  const taken = daysTaken(order.sessions)
  // Rounded to two decimals for the text only, so two thirds read as 0.67; the comparison below
  // uses the exact sum.
  const days = String(Math.round(taken * 100) / 100)
  // Thirds of a day never add up to whole ones exactly.
  if (taken >= lessons.maxDays - 1e-9) {
    // Records the campaign's clock, not the real time, as the moment of completion.
    Object.assign(order, { completedDay: day, completedMinute: minute } satisfies Partial<ServiceOrder>)
    const learned = 'Recorded only; the DM decides what was learned.'
    setOrderStatus(order, 'completed', `Lessons completed: ${countOf(days, 'training day')}. ${learned}`, now)
  } else if (order.status === 'active') {
    // An order that isn't active keeps its message; the session is recorded on it all the same.
    const charged = 'Each session is charged once, when the DM approves it.'
    order.message = `${days}/${countOf(lessons.maxDays, 'training day')} taken. ${charged}`
  }
  context.writeEvent({
    id: derivedId(run.command.id, '-lesson-fee'),
    purseId,
    summary: `Lesson approved: ${lessons.topic} with ${terms.npcName} · ${formatCopper(feeCopper)}.`,
  })
}

function daysTaken(sessions: NonNullable<ServiceOrder['sessions']>): number {
  // Measures each session against its own hours per day: 240 minutes at 8 hours are 240 / 480,
  // half a day.
  return sessions.reduce((sum, { minutes, trainingHoursPerDay }) => sum + minutes / (trainingHoursPerDay * 60), 0)
}
