/*
 * Shows how each character's approved minutes in one window divide into allocated, awaiting review
 * and available, as text and as a bar. Budgets are found by purse id, and minutesLeft is asked
 * twice for each, with and without its last argument; the gap between the answers is what awaits
 * review. The same budgets decide the order of the list.
 */
import type { CSSProperties } from 'react'
import { clsx } from 'clsx'
import { countOf } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { DowntimeActivities, DowntimeWindow } from '#model/records/finance/downtime-activities.ts'
import { minutesLeft } from '#model/rules/training/training-hours.ts'
import { Person } from '#ui/icons/person.tsx'
import { PagedList } from '#ui/lists/paged-list.tsx'
import { formatHours } from './words.ts'

interface FreeHoursProps {
  activities: DowntimeActivities
  window: DowntimeWindow
  characters: readonly Purse[]
}

/** What each of the seat's characters has left of a period. */
export function FreeHours({ activities, window, characters }: FreeHoursProps) {
  // Keyed by purse id for the sort and for each row; a character without a budget yields
  // undefined.
  const budgets = new Map(window.budgets.map((budget) => [budget.purseId, budget]))
  // Lower ranks come first. An NPC whose whole budget is still available gets 1, a character
  // without a budget 2, and everybody else 0. Hours awaiting review count as use: an NPC with 420
  // of 480 minutes available ranks 0.
  const placeOf = ({ id, control }: Purse) => {
    const budget = budgets.get(id)
    if (!budget) return 2
    return control === 'npc' && minutesLeft(activities, window.id, budget, true) === budget.totalMinutes ? 1 : 0
  }
  // A village has many people, and hours are for the few who do something with them.
  const ordered = characters.toSorted((one, other) => placeOf(one) - placeOf(other))
  return (
    <section>
      <h3 className="caps">Unallocated hours</h3>
      <PagedList label="Unallocated hours" className="training-hours" items={ordered}>
        {({ id, name, portrait }) => {
          const budget = budgets.get(id)
          const total = budget?.totalMinutes ?? 0
          const free = budget ? minutesLeft(activities, window.id, budget) : 0
          // With a total of 480, free at 300 and available at 240, the row shows 180 minutes
          // allocated and 60 awaiting, and the bar gets 37.5% and 12.5%.
          const available = budget ? minutesLeft(activities, window.id, budget, true) : 0
          // A missing budget makes the total 0, and dividing by it would put NaN into the style.
          const share = (minutes: number) => (total > 0 ? `${(100 * minutes) / total}%` : '0%')
          // The cast is needed because CSSProperties does not list custom properties.
          const bar = { '--allocated': share(total - free), '--awaiting': share(free - available) } as CSSProperties
          // The names must keep the order of the array below. The defaults satisfy the type
          // checker, which can treat elements of a mapped array as possibly undefined.
          const [allocated = '', awaiting = '', left = '', all = ''] = [
            total - free,
            free - available,
            available,
            total,
          ].map(formatHours)
          return (
            <>
              <Person name={name} portrait={portrait} small />
              <p>
                <strong>{name}</strong>
                <span className="read-aloud">: </span>
                <span className={clsx(!budget && 'read-aloud')}>
                  <b className="figure">{left}</b> {Number(left) === 1 ? 'hour' : 'hours'} available · {awaiting}{' '}
                  awaiting review
                </span>
              </p>
              <div
                role="img"
                className={clsx(budget ? 'training-bar' : 'read-aloud')}
                style={bar}
                aria-label={`${name}: ${countOf(allocated, 'hour')} allocated, ${awaiting} awaiting review, ${left} available of ${countOf(all, 'approved hour')}`}
              />
              <p className="small hint">
                {budget
                  ? `${allocated} allocated · ${countOf(all, 'approved hour')}`
                  : 'No approved budget for this character in this period.'}
              </p>
            </>
          )
        }}
      </PagedList>
      <p className="small hint">
        Approved property labor and away activities share this budget. Unused hours remain attached to this period and
        cannot be added to another period.
      </p>
    </section>
  )
}
