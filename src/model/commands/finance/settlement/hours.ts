import { findById } from '../../../base/index-of-id.ts'
import { must } from '../../../base/refusal.ts'
import { emptyDowntimeActivities, parseDowntimeActivities } from '../../../records/finance/downtime-activities.ts'
import type { SettlementStep } from './settlement-step.ts'

export const recordHours: SettlementStep = ({ before, draft }, { quote: { downtimeActivities }, receipt }) => {
  if (!downtimeActivities) return
  const { windows } = parseDowntimeActivities(before.journal.downtimeActivities)
  must(!findById(windows, receipt.id), 'This hourly downtime period is already recorded.')
  draft.journal.downtimeActivities ??= emptyDowntimeActivities()
  const { id, name } = receipt
  draft.journal.downtimeActivities.windows.push({ ...downtimeActivities.window, id, name })
}
