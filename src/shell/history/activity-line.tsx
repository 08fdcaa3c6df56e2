import { clsx } from 'clsx'
import type { ReactNode } from 'react'
import { toldSummary } from '#model/rules/ledger/told-summary.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { columnsFor, Worth } from '#ui/money/worth.tsx'
import './activity-line.css'

interface ActivityBookProps {
  /** The greatest amount of money in it: all columns get room for that. */
  greatest?: number
  /** Stands before the units, above the list. */
  heading?: ReactNode
  children: ReactNode
}

/** Around a list of activity lines: a page of the cash book. */
export function ActivityBook({ greatest = 0, heading, children }: ActivityBookProps) {
  return (
    <div className="activity" style={columnsFor(greatest)}>
      <div className="flex items-end justify-between">
        {heading}
        {greatest > 0 && (
          <p className="activity-units" aria-hidden>
            <span>gp</span>
            <span>sp</span>
            <span>cp</span>
          </p>
        )}
      </div>
      {children}
    </div>
  )
}

/** Money that came or went, in the columns of the book; none leaves them empty. */
export function ActivityAmount({ copper }: { copper: number | null }) {
  if (!copper) return <span className="cash cash--ruled is-empty" aria-hidden />
  return <Worth copper={copper} ruled className={clsx(copper > 0 && 'gain')} {...(copper > 0 && { sign: '+' })} />
}

interface ActivityLineProps {
  summary: ReactNode
  at: number
  /** Money that came or went; absent in books without money. */
  copper?: number | null
  /** Follows the time. */
  kind?: ReactNode
  /** Whose account it is about, or what stands for nobody's. */
  picture?: ReactNode
  account?: string | undefined
  children?: ReactNode
}

/** Something that happened, with what it brought or cost. */
export function ActivityLine({ summary, at, copper, kind, picture, account, children }: ActivityLineProps) {
  return (
    <div className={clsx('activity-line', picture && 'is-pictured')}>
      {picture}
      <p className="activity-what">{typeof summary === 'string' ? toldSummary(summary) : summary}</p>
      {copper !== undefined && <ActivityAmount copper={copper} />}
      <p className="activity-when">
        {account && (
          <>
            <strong>{account}</strong>
            <span className="sep"> · </span>
          </>
        )}
        {formatMoment(at)}
        {kind && <> · {kind}</>}
      </p>
      {children && <div className="activity-more">{children}</div>}
    </div>
  )
}
