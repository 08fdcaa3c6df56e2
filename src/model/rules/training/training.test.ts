/*
 * Checks the training counters, the progress of paid lessons and the minutes left in a downtime
 * against one shared set of four sessions. The expected numbers depend on all of them, so a
 * changed session shifts several results.
 */
import { expect, test } from 'vitest'
import { parseDowntimeActivities, type TrainingRequest } from '../../records/finance/downtime-activities.ts'
import { campaign } from '../../testing/campaign.ts'
import { lessonProgress, trainingCounters, trainingCountersByCategory } from './training-counters.ts'
import { remainingTrainingMinutes } from './training-hours.ts'

/**
 * By default a session is half a training day: 240 minutes at 8 hours a day. The doubled space in
 * the topic is there to be evened out by the topic key.
 */
const request = (id: string, fields: Partial<TrainingRequest> = {}): TrainingRequest => ({
  id,
  windowId: 'w',
  trainerId: 'ana',
  npcId: 'mira',
  trainerName: 'Ana',
  npcName: 'Mira',
  category: 'martial',
  topic: 'Long  swords',
  description: '',
  className: '',
  minutes: 240,
  trainingHoursPerDay: 8,
  status: 'approved',
  at: 1,
  reviewNote: '',
  ...fields,
})
const topic = { trainerId: 'ana', npcId: 'mira', category: 'martial', topic: 'long swords' } as const
const activities = parseDowntimeActivities({
  windows: [
    {
      id: 'w',
      name: 'Winter',
      fromDay: 0,
      days: 9,
      settings: {},
      budgets: [{ purseId: 'ana', totalMinutes: 2000, committedMinutes: 100 }],
    },
  ],
  requests: [
    request('a'),
    request('b', { topic: ' long swords', trainingHoursPerDay: 4, lessonOrderId: 'o', feeCopper: 70 }),
    request('c', { topic: 'Bows', lessonOrderId: 'o', status: 'pending' }),
    request('d', { topic: 'Bows', trainerId: 'ben' }),
  ],
  resets: [{ ...topic, id: 'r', requestIds: ['a'], at: 2, note: 'A feat' }],
})

test('training is counted by topic, and anew since the last reset', () => {
  const counted = trainingCounters(activities).map(({ record, lifetimeMinutes, currentDays, requestIds }) => {
    return [record.id, lifetimeMinutes, currentDays, requestIds]
  })
  // Sessions a and b share a topic despite their spelling. The reset has spent a, so only b counts
  // now, and its 4-hour days make 240 minutes a whole day. Session c is pending and doesn't
  // appear.
  expect(counted).toEqual([
    ['a', 480, 1, ['b']],
    ['d', 240, 0.5, ['d']],
  ])
  // Both trainers are summed here: 480 + 240 minutes, and 0.5 + 1 + 0.5 days.
  expect(trainingCountersByCategory(activities)).toMatchObject([
    { lifetimeMinutes: 720, lifetimeDays: 2, currentMinutes: 480, requestIds: ['b', 'd'] },
  ])
})

test('paid lessons and hours that are left are told by the same sessions', () => {
  const table = campaign({ journal: { downtimeActivities: activities } })
  expect(lessonProgress(table, { id: 'o' })).toEqual({ approved: 1, pending: 0.5, paidCopper: 70 })
  const left = (purseId: string, countPending: boolean) =>
    remainingTrainingMinutes(activities, 'w', purseId, countPending)
  // Ana has 2000 - 100 - 480 = 1420 minutes, and 240 fewer with the pending session. The reset
  // gives no minutes back. Ben has a session but no budget, hence 0.
  expect([left('ana', false), left('ana', true), left('ben', true)]).toEqual([1420, 1180, 0])
})
