/*
 * Moves active smithing orders on by the days that pass and returns the new state beside the old
 * one. Hours of an evening bring nothing here.
 */
import { canonicalJson } from '../../../base/canonical-json.ts'
import { readBlacksmith } from '../../../records/smithing/blacksmith-state.ts'
import { advanceWork } from '../../services/advance-work.ts'
import type { DowntimeStep } from './downtime-step.ts'

/** Smiths work on what was commissioned. */
export const workAtForges: DowntimeStep = ({ table, finance, days, evening }) => {
  const blacksmith = readBlacksmith(table.journal.blacksmith)
  if (evening || !blacksmith.orders.some(({ status }) => status === 'active')) return {}
  // Active orders are copied because advanceWork changes them in place, and `before` is only
  // written out afterwards from the stored ones.
  const orders = blacksmith.orders.map((order) => (order.status === 'active' ? { ...order } : order))
  const notices = advanceWork(orders, days, finance, {
    workDays: ({ terms }) => terms.workDays,
    name: ({ terms }) => terms.design.name,
    readyMessage: 'Completed; collect at the original forge.',
  })
  return { blacksmith: { before: canonicalJson(blacksmith), state: { ...blacksmith, orders }, notices } }
}
