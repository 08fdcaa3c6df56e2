import { canonicalJson } from '../../base/canonical-json.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import {
  type DowntimeActivities,
  parseDowntimeActivities,
  type TrainingRequest,
} from '../../records/finance/downtime-activities.ts'

type Topic = Pick<TrainingRequest, 'trainerId' | 'npcId' | 'category' | 'topic'>

/** Sessions of the same training have the same key, however their topic was typed. */
export function trainingTopicKey({ trainerId, npcId, category, topic }: Topic): string {
  const plain = topic.normalize('NFKC').trim().replaceAll(/\s+/g, ' ').toLowerCase()
  return canonicalJson([trainerId, npcId, category, plain])
}

/** In days of training, with fractions. */
export function trainingDays({
  minutes,
  trainingHoursPerDay,
}: Pick<TrainingRequest, 'minutes' | 'trainingHoursPerDay'>) {
  return minutes / (trainingHoursPerDay * 60)
}

interface LessonProgress {
  /** Days of training, with fractions. */
  approved: number
  pending: number
  paidCopper: number
}

/** How far somebody's paid lessons have come. */
export function lessonProgress({ journal }: CampaignTable, order: { readonly id: string }): LessonProgress {
  const progress: LessonProgress = { approved: 0, pending: 0, paidCopper: 0 }
  for (const request of parseDowntimeActivities(journal.downtimeActivities).requests) {
    const { lessonOrderId, status, feeCopper = 0 } = request
    if (lessonOrderId !== order.id || (status !== 'approved' && status !== 'pending')) continue
    progress[status] += trainingDays(request)
    if (status === 'approved') progress.paidCopper += feeCopper
  }
  return progress
}

/** What somebody has trained with an NPC: ever, and since the DM last began to count anew. */
export interface TrainingCounter {
  /** The first session of it. */
  record: TrainingRequest
  lifetimeMinutes: number
  currentMinutes: number
  lifetimeDays: number
  currentDays: number
  /** The sessions that count now. */
  requestIds: string[]
}

/** The approved training by topic, in the order in which it began. */
export const trainingCounters = remembered(({ requests, resets }: DowntimeActivities): readonly TrainingCounter[] => {
  const spent = new Map<string, Set<string>>()
  for (const reset of resets) {
    const key = trainingTopicKey(reset)
    spent.set(key, new Set([...(spent.get(key) ?? []), ...reset.requestIds]))
  }
  const counters = new Map<string, TrainingCounter>()
  for (const request of requests) {
    if (request.status !== 'approved') continue
    const key = trainingTopicKey(request)
    const isCurrent = !spent.get(key)?.has(request.id)
    const [minutes, days] = [request.minutes, trainingDays(request)]
    addUp(counters, key, {
      record: request,
      lifetimeMinutes: minutes,
      currentMinutes: isCurrent ? minutes : 0,
      lifetimeDays: days,
      currentDays: isCurrent ? days : 0,
      requestIds: isCurrent ? [request.id] : [],
    })
  }
  return [...counters.values()]
})

/** The same by NPC and category, whoever was trained in whatever of it. */
export function trainingCountersByCategory(activities: DowntimeActivities): TrainingCounter[] {
  const counters = new Map<string, TrainingCounter>()
  for (const counter of trainingCounters(activities)) {
    const { npcId, category } = counter.record
    addUp(counters, canonicalJson([npcId, category]), counter)
  }
  return [...counters.values()]
}

function addUp(counters: Map<string, TrainingCounter>, key: string, more: TrainingCounter): void {
  const sum = counters.get(key)
  counters.set(
    key,
    sum
      ? {
          record: sum.record,
          lifetimeMinutes: sum.lifetimeMinutes + more.lifetimeMinutes,
          currentMinutes: sum.currentMinutes + more.currentMinutes,
          lifetimeDays: sum.lifetimeDays + more.lifetimeDays,
          currentDays: sum.currentDays + more.currentDays,
          requestIds: [...sum.requestIds, ...more.requestIds],
        }
      : more,
  )
}
