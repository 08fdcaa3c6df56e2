/*
 * Finds the paid lessons that a training session belongs to, and tells whether they still take new
 * sessions. The two questions are separate: lessonSessionOrder ignores the order's status, and a
 * caller that adds a session has to ask assertLessonsGoOn as well.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { TrainingRequest } from '../../records/finance/downtime-activities.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { readServices } from '../../records/places/services-state.ts'

export interface LessonsOrder extends ServiceOrder {
  terms: ServiceOrder['terms'] & { lessons: NonNullable<ServiceOrder['terms']['lessons']> }
}

/** Whether an order is about paid lessons, which only its terms tell. */
export function isLessonsOrder(order: ServiceOrder): order is LessonsOrder {
  return order.terms.lessons !== undefined
}

type Session = Pick<TrainingRequest, 'trainerId' | 'npcId' | 'category' | 'topic' | 'lessonOrderId'>

/** The lessons that a session belongs to. */
export function lessonSessionOrder({ journal }: CampaignTable, session: Session): LessonsOrder {
  const { lessonOrderId = '', trainerId, npcId, category, topic } = session
  const order = findById(readServices(journal.services).orders, lessonOrderId)
  // An unknown order and an order for some other service get the same refusal.
  if (!order || !isLessonsOrder(order)) return refuse('Choose lessons you have agreed with a teacher.')
  const { terms } = order
  const { lessons } = terms
  // The roles are turned round in lessons: the session's trainerId holds the pupil, and its npcId
  // the teacher. The topic must be equal to the letter, so "long swords" doesn't match "Long
  // swords".
  must(
    trainerId === lessons.pupilId && npcId === terms.npcId && category === lessons.category && topic === lessons.topic,
    'A session must match its lessons: the pupil, the teacher and the subject.',
  )
  return order
}

/** What was taken before lessons ended or paused can still be approved. */
export function assertLessonsGoOn({ status }: LessonsOrder): void {
  // Any status other than active or paused is reported as closed.
  const state = status === 'paused' ? 'paused' : 'closed'
  must(status === 'active', `These lessons are ${state}. No new sessions.`)
}
