import { countOf } from '../../base/text.ts'
import type { QuotedDays } from '../finance/downtime/downtime-step.ts'
import { customerOf } from '../party/hidden-shop-mark.ts'

/** One order or commission that days of downtime moved on, as its customer reads it. */
interface DowntimeWorkNotice {
  orderId: string
  purseId: string
  summary: string
}

interface WorkItem {
  id: string
  purseId: string
  askedBy?: string | undefined
  status: string
  terms: { workDays: number }
  progressDays: number
  completedDay?: number | undefined
  completedMinute?: number | undefined
  message: string
}

/** Whether days that the DM approves move an order on. */
export function isWorkedOn({ status, terms }: Pick<WorkItem, 'status' | 'terms'>): boolean {
  return status === 'active' && terms.workDays > 0
}

/**
 * Orders after some days, from the campaign's clock before them on: what is done early is done on its own day. Only what was
 * worked on is another record than before; undefined where nothing was, as on an evening.
 */
export function advanceWork<Item extends WorkItem>(
  stored: readonly Item[],
  { days, evening, finance: { day, minuteOfDay = 0 } }: Pick<QuotedDays, 'days' | 'evening' | 'finance'>,
  nameOf: (item: Item) => string,
  readyMessage: string,
): { orders: Item[]; notices: DowntimeWorkNotice[] } | undefined {
  if (evening || !stored.some(isWorkedOn)) return undefined
  const orders = stored.map((item) => (isWorkedOn(item) ? { ...item } : item))
  const notices = orders.filter(isWorkedOn).map((item) => {
    const { workDays } = item.terms
    const step = Math.min(days, workDays - item.progressDays)
    item.progressDays += step
    if (item.progressDays >= workDays) {
      item.status = 'ready'
      item.completedDay = day + step
      item.completedMinute = minuteOfDay
      item.message = readyMessage
    }
    const { progressDays, status, completedDay } = item
    const completed = completedDay === undefined ? '' : `; completed campaign day ${completedDay}`
    const summary = `${nameOf(item)}: ${progressDays}/${countOf(workDays, 'day')}; ${status}${completed}.`
    return { orderId: item.id, purseId: customerOf(item), summary }
  })
  return { orders, notices }
}
