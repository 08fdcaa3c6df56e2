/*
 * Lists pending training requests and paid lessons for review.
 */
import { recordRule } from './review-rule.ts'

export const trainingReview = recordRule({
  kind: 'training',
  type: 'training',
  records: ({ journal }) => journal.downtimeActivities?.requests,
  waits: ['pending'],
  // An amount needs both a lesson order and a fee; spreading a fee of 0 or undefined adds nothing.
  words: ({ trainerName, npcName, topic, lessonOrderId, feeCopper, at }) => ({
    who: trainerName,
    what: lessonOrderId ? `Paid lesson: ${topic} from ${npcName}` : `Training ${npcName}: ${topic}`,
    ...(lessonOrderId && feeCopper && ({ copper: feeCopper, direction: 'out' } as const)),
    at,
  }),
  link: () => '/features/downtime',
})
