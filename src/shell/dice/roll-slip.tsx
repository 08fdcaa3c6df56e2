import type { ReactNode } from 'react'
import './rolls.css'

interface RollSlipProps {
  total: number
  /** Only the last roll lies on paper; those before it are plain text. */
  isLast: boolean
  /** What was rolled, read aloud where the page shows it already. */
  label?: string
  /** What made the total: dice and modifier. */
  children: ReactNode
}

/** What came of a roll. */
export function RollSlip({ total, isLast, label, children }: RollSlipProps) {
  return (
    <span className="roll-slip" data-tone={isLast ? 'paper' : undefined}>
      {label && <span className="read-aloud">{label}: </span>}
      <strong>{total}</strong>
      <span className="read-aloud"> · </span>
      <span>{children}</span>
    </span>
  )
}
