/*
 * Puts training between ben and mira into a journal's downtime activities: one window, a denied
 * request and a reset. It writes straight into the journal it is given, replacing what stood
 * there; `extra` adds a second request.
 */
import {
  type DowntimeActivities,
  emptyDowntimeActivities,
  type TrainingRequest,
} from '../../records/finance/downtime-activities.ts'
import type { Secret } from './secret.ts'

/** The hours of others, and what they do with them. */
export const trainingSecrets: Secret = ({ journal }, { text, copper, extra }) => {
  const hours = (purseId: string, totalMinutes: number) => ({ purseId, totalMinutes, committedMinutes: 0 })
  // Ana's budget fills the window exactly: 4 days of 16 hours are 3840 minutes. The other two move
  // with `copper`, so 7 gives 90,007.
  const window: DowntimeActivities['windows'][number] = {
    id: 'winter',
    name: 'Winter',
    fromDay: 0,
    days: 4,
    settings: { hoursPerDay: 16, trainingHoursPerDay: 8 },
    budgets: [hours('ana', 3840), hours('ben', 90_000 + copper), hours('mira', 90_000 + copper)],
  }
  const request: TrainingRequest = {
    id: 'bens',
    windowId: 'winter',
    trainerId: 'ben',
    npcId: 'mira',
    trainerName: 'Ben',
    npcName: 'Mira',
    category: 'academic',
    topic: text,
    description: text,
    className: '',
    minutes: copper,
    trainingHoursPerDay: 8,
    status: 'denied',
    at: 5,
    reviewNote: text,
  }
  const { id: _, at, minutes: _m, ...training } = request
  // Request and reset name the same training.
  const { trainerId, npcId, category, topic } = training
  journal.downtimeActivities = {
    ...emptyDowntimeActivities(),
    windows: [window],
    requests: extra ? [request, { ...request, id: 'more' }] : [request],
    resets: [{ id: 'reward', trainerId, npcId, category, topic, requestIds: [], at, note: text }],
  }
}
