import type { CSSProperties } from 'react'
import { countOf } from '#model/base/text.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import './on-the-road.css'

interface Sent {
  status: string
  sentDay: number
  dueDay: number
}

/** How far a letter or a delivery has come, and when it arrives. */
export function OnTheRoad({ icon, of, day }: { icon: NavigationIcon; of: Sent; day: number }) {
  const { sentDay, dueDay } = of
  const share = dueDay > sentDay ? (day - sentDay) / (dueDay - sentDay) : 1
  return (
    <div className="road">
      <span className="road-way" aria-hidden style={{ '--at': Math.max(0, Math.min(1, share)) } as CSSProperties}>
        <FantasyIcon ui={icon} size={26} className="fantasy-icon--plain" />
      </span>
      <strong>Arrives {inDays(dueDay - day)}</strong>
    </div>
  )
}

/** Nothing happens at a property before the next day begins. */
export function inDays(days: number): string {
  return days > 1 ? `in ${countOf(days, 'day')}` : 'tomorrow'
}

const ranks: Partial<Record<string, number>> = { 'in-transit': 0, blocked: 1 }
const rankOf = ({ status }: Sent) => ranks[status] ?? 2

/** What is on its way comes first, the soonest on top; then what is stuck, and what came of the rest, the latest on top. */
export function byArrival<T extends Sent>(records: readonly T[]): T[] {
  return records
    .toReversed()
    .toSorted((a, b) => rankOf(a) - rankOf(b) || (rankOf(a) === 0 ? a.dueDay - b.dueDay : b.dueDay - a.dueDay))
}

/** For a closed fold: how much is on its way, when the first of it arrives, and whether something is stuck. */
export function roadHint(records: readonly Sent[], day: number): string {
  const dueDays = records.filter(({ status }) => status === 'in-transit').map(({ dueDay }) => dueDay)
  const stuck = records.filter(({ status }) => status === 'blocked').length
  const hints = [
    dueDays.length > 0 && `${dueDays.length} on the way`,
    dueDays.length > 0 && `${dueDays.length > 1 ? 'the first ' : ''}arrives ${inDays(Math.min(...dueDays) - day)}`,
    stuck > 0 && `${stuck} blocked`,
  ]
  return hints.filter(Boolean).join(' · ')
}
