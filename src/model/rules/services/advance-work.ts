import { countOf } from '../../base/text.ts'

/** One order or commission that days of downtime moved on, as its payer reads it. */
interface DowntimeWorkNotice {
  orderId: string
  purseId: string
  summary: string
}

interface WorkItem {
  id: string
  purseId: string
  status: string
  progressDays: number
  completedDay?: number | undefined
  completedMinute?: number | undefined
  message: string
}

interface Work<Item> {
  /** How long it takes. */
  workDays: (item: Item) => number
  name: (item: Item) => string
  /** What the payer reads once it is done. */
  readyMessage: string
}

/** Lets work go on for some days, from the campaign's clock before them on: what is done early is done on its own day. */
export function advanceWork<Item extends WorkItem>(
  items: readonly Item[],
  days: number,
  { day, minuteOfDay = 0 }: { day: number; minuteOfDay?: number | undefined },
  { workDays, name, readyMessage }: Work<Item>,
): DowntimeWorkNotice[] {
  return items
    .filter((item) => item.status === 'active')
    .map((item) => {
      const needed = workDays(item)
      const step = Math.min(days, needed - item.progressDays)
      item.progressDays += step
      if (item.progressDays >= needed) {
        item.status = 'ready'
        item.completedDay = day + step
        item.completedMinute = minuteOfDay
        item.message = readyMessage
      }
      const { progressDays, status, completedDay } = item
      const completed = completedDay === undefined ? '' : `; completed campaign day ${completedDay}`
      const summary = `${name(item)}: ${progressDays}/${countOf(needed, 'day')}; ${status}${completed}.`
      return { orderId: item.id, purseId: item.purseId, summary }
    })
}
