import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { DowntimeActivities } from '../../records/finance/downtime-activities.ts'

interface SpentMinutes {
  approved: number
  pending: number
}

/** By downtime and character. Summed once: a campaign has thousands of requests, and a screen asks for everybody. */
const spentMinutes = remembered((requests: DowntimeActivities['requests']) => {
  const spent = new Map<string, Map<string, SpentMinutes>>()
  for (const { windowId, trainerId, npcId, status, minutes } of requests) {
    if (status !== 'approved' && status !== 'pending') continue
    const inWindow = spent.get(windowId) ?? new Map<string, SpentMinutes>()
    spent.set(windowId, inWindow)
    for (const purseId of [trainerId, npcId]) {
      const sum = inWindow.get(purseId) ?? { approved: 0, pending: 0 }
      inWindow.set(purseId, { ...sum, [status]: sum[status] + minutes })
    }
  }
  return spent
})

type Budget = DowntimeActivities['windows'][number]['budgets'][number]

/** What is left of one budget: what is approved counts, and what waits for the DM when asked for. */
export function minutesLeft(
  { requests }: Pick<DowntimeActivities, 'requests'>,
  windowId: string,
  { purseId, totalMinutes, committedMinutes }: Budget,
  countPending = false,
): number {
  const { approved, pending } = spentMinutes(requests).get(windowId)?.get(purseId) ?? { approved: 0, pending: 0 }
  return totalMinutes - committedMinutes - approved - (countPending ? pending : 0)
}

/** The minutes that somebody has left of an approved downtime; none without a budget in it. */
export function remainingTrainingMinutes(
  activities: DowntimeActivities,
  windowId: string,
  purseId: string,
  countPending = false,
): number {
  const budget = findById(activities.windows, windowId)?.budgets.find((each) => each.purseId === purseId)
  return budget ? minutesLeft(activities, windowId, budget, countPending) : 0
}
