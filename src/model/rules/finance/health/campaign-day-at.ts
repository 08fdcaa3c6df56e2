import type { Journal } from '../../../records/journal/journal.ts'
import { parseFinance } from '../../../records/finance/finance-state.ts'
import { readWorld } from '../../../records/world/world-state.ts'
import { minutesOfDay } from '../campaign-minute.ts'

/** Tells on which day of the campaign something happened that was written down at a real time. */
export function campaignDayAt({ finance, world }: Pick<Journal, 'finance' | 'world'>): (at: number) => number {
  const { day, downtime } = parseFinance(finance)
  const advances = [
    ...downtime.flatMap(({ status, appliedAt: at, fromDay: from, days }) =>
      status === 'applied' && at !== undefined ? [{ at, from, to: from + days }] : [],
    ),
    ...readWorld(world).timeHistory.map(({ at, fromDay: from, fromMinute, hours }) => {
      return { at, from, to: from + Math.floor((fromMinute + hours * 60) / minutesOfDay) }
    }),
  ].toSorted((a, b) => a.at - b.at)
  return (at) => {
    // The last advance before it, found by halves: there may be thousands of both.
    let [start, end] = [0, advances.length]
    while (start < end) {
      const middle = (start + end) >> 1
      if ((advances[middle]?.at ?? 0) < at) start = middle + 1
      else end = middle
    }
    const next = advances[start]
    // What the days themselves brought happened before they had passed.
    if (next && (next.at === at || start === 0)) return next.from
    return advances[start - 1]?.to ?? day
  }
}
