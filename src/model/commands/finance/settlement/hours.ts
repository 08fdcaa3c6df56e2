import { findById } from '../../../base/index-of-id.ts'
import { must } from '../../../base/refusal.ts'
import { emptyDowntimeActivities, parseDowntimeActivities } from '../../../records/finance/downtime-activities.ts'
import type { SettlementStep } from './settlement-step.ts'

/**
 * Everybody has hours in each period, the world's people too: with sixty of them, a year of single days would fill a shared
 * campaign. Of the oldest periods, only those stay in which somebody trained.
 */
const mostBudgets = 5000

export const recordHours: SettlementStep = ({ before, draft }, { quote: { downtimeActivities }, receipt }) => {
  if (!downtimeActivities) return
  const { windows, requests } = parseDowntimeActivities(before.journal.downtimeActivities)
  must(!findById(windows, receipt.id), 'This hourly downtime period is already recorded.')
  draft.journal.downtimeActivities ??= emptyDowntimeActivities()
  const activities = draft.journal.downtimeActivities
  const { id, name } = receipt
  const { window } = downtimeActivities
  activities.windows.push({ ...window, id, name })

  const used = new Set(requests.map(({ windowId }) => windowId))
  let count = window.budgets.length
  const gone = new Set(
    windows.toReversed().flatMap((earlier) => {
      count += earlier.budgets.length
      return count > mostBudgets && !used.has(earlier.id) ? earlier.id : []
    }),
  )
  if (gone.size > 0) activities.windows = activities.windows.filter((earlier) => !gone.has(earlier.id))
}
