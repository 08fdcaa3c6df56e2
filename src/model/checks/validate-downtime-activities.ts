/*
 * Refuses downtime records that contradict themselves, and changes that take something away from
 * training. Ids, budgets and minutes are judged within the downtime record alone, even when the
 * check is relaxed. Only then is the training that lacks an allocation or a participant worked
 * out, for the campaign now and before, and whatever is newly missing is refused.
 */
import { must } from '../base/refusal.ts'
import { remembered } from '../base/remembered.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { allDistinct } from '../records/fields.ts'
import {
  type DowntimeActivities,
  parseDowntimeActivities,
  type TrainingRequest,
} from '../records/finance/downtime-activities.ts'
import { minutesLeft } from '../rules/training/training-hours.ts'
import type { CampaignCheck } from './assert-campaign.ts'
import { indexCampaign } from './world/campaign-index.ts'

/** Nobody spends an hour twice, and whoever takes part in training that waits for the DM is there. */
export const validateDowntimeActivities: CampaignCheck = (table, { relaxed, before }) => {
  const { journal } = table
  if (!journal.downtimeActivities) return
  const activities = parseDowntimeActivities(journal.downtimeActivities)
  assertSoundHours(activities)
  if (relaxed || !before) return
  // What was missing already is no reason to refuse what has nothing to do with it.
  const lost = missingForTraining(table)
  // The earlier campaign is searched only when something is missing now.
  const earlier = lost.size > 0 ? missingForTraining(before) : lost
  // A request that lacked the same thing before passes. One that was fine, or lacked something
  // else, is refused with its present sentence.
  for (const [requestId, sentence] of lost) must(earlier.get(requestId) === sentence, sentence)
}

/** The training that lacks its hours or somebody who takes part, with the sentence for whoever takes them away. */
function missingForTraining(table: CampaignTable): ReadonlyMap<string, string> {
  const activities = parseDowntimeActivities(table.journal.downtimeActivities)
  // Requests of any status are looked at here, but only pending ones below. A pending request that
  // fails both keeps the sentence about its participant, because the later set replaces this one.
  const missing = new Map(unallocated(activities).map(({ id }) => [id, noAllocation]))
  const { purses } = indexCampaign(table)
  for (const { id, trainerId, npcId } of pendingRequests(activities.requests))
    if (!purses.has(trainerId) || !purses.has(npcId))
      missing.set(id, 'Resolve pending training before removing a participant. It is in Review Inbox.')
  return missing
}

const pendingRequests = remembered((requests: readonly TrainingRequest[]) =>
  requests.filter(({ status }) => status === 'pending'),
)

const assertSoundHours = remembered((activities: DowntimeActivities) => {
  const { windows, requests, resets } = activities
  for (const records of [windows, requests, resets])
    must(allDistinct(records.map(({ id }) => id)), 'Downtime record IDs must be unique.')
  // Comes before the minutes, so that a purse listed twice in a window is refused for that and not
  // for its hours.
  windows.forEach(assertDistinctBudgets)
  // With 480 minutes in total, 480 committed can pass and 481 can't. Having exactly 0 minutes left
  // is still within the budget.
  const fits = windows.every(({ id, budgets }) =>
    budgets.every(
      (budget) => budget.committedMinutes <= budget.totalMinutes && minutesLeft(activities, id, budget) >= 0,
    ),
  )
  must(fits, 'Hourly downtime exceeds its approved resource budget.')
})

const assertDistinctBudgets = remembered(({ budgets }: DowntimeActivities['windows'][number]) => {
  must(allDistinct(budgets.map(({ purseId }) => purseId)), 'Downtime budgets must be unique per character.')
})

const budgetOwners = remembered(
  ({ budgets }: DowntimeActivities['windows'][number]) => new Set(budgets.map(({ purseId }) => purseId)),
)

const noAllocation = 'Training must use an existing downtime allocation.'

/**
 * Trainer and trainee must both have a budget in the very window that the request names. A budget
 * in another window doesn't help, and a window that doesn't exist leaves the request unallocated.
 */
const unallocated = remembered(({ windows, requests }: DowntimeActivities) => {
  const owners = new Map(windows.map((window) => [window.id, budgetOwners(window)]))
  return requests.filter(({ windowId, trainerId, npcId }) => {
    const inWindow = owners.get(windowId)
    return !inWindow?.has(trainerId) || !inWindow.has(npcId)
  })
})
