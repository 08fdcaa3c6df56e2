import type { ReactNode } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { formatMoment } from './format-moment.ts'
import './activity-line.css'

interface ActivityLineProps {
  summary: ReactNode
  at: number
  /** Coins that came or went. */
  copper?: number | undefined
  /** Follows the time. */
  kind?: ReactNode
  children?: ReactNode
}

/** Something that happened, with what it brought or cost. */
export function ActivityLine({ summary, at, copper, kind, children }: ActivityLineProps) {
  return (
    <div className="activity-line">
      <p className="activity-what">{summary}</p>
      {copper !== undefined && <SignedAmount copper={copper} label={formatCopper(Math.abs(copper))} />}
      <p className="activity-when">
        {formatMoment(at)}
        {kind && <> · {kind}</>}
      </p>
      {children}
    </div>
  )
}
