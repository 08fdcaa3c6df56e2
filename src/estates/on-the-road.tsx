import type { CSSProperties } from 'react'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import './on-the-road.css'

interface Journey {
  status: string
  sentDay: number
  dueDay: number
}

/** How far a letter or a delivery has come, and when it arrives. */
export function OnTheRoad({ icon, of, day }: { icon: NavigationIcon; of: Journey; day: number }) {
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
  return days > 1 ? `in ${days} days` : 'tomorrow'
}

/** What is on its way comes first, the soonest on top; then what came of the rest, the latest on top. */
export function byArrival<T extends Journey>(records: readonly T[]): T[] {
  const isUnderWay = ({ status }: T) => status === 'in-transit'
  const over = records.filter((record) => !isUnderWay(record)).toReversed()
  return [
    ...records.filter(isUnderWay).toSorted((a, b) => a.dueDay - b.dueDay),
    ...over.toSorted((a, b) => b.dueDay - a.dueDay),
  ]
}

/** For a closed fold: how much is on its way, and when the first of it arrives. */
export function roadHint(records: readonly Journey[], day: number): string {
  const [next] = byArrival(records)
  if (next?.status !== 'in-transit') return ''
  const count = records.filter(({ status }) => status === 'in-transit').length
  return `${count} on the way · ${count > 1 ? 'the first arrives' : 'arrives'} ${inDays(next.dueDay - day)}`
}
