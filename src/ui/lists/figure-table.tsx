import { clsx } from 'clsx'
import type { ReactNode } from 'react'
import { Worth } from '../money/worth.tsx'
import './figure-table.css'

interface FigureTableProps {
  label: string
  className?: string
  /** A `thead` and a `tbody`. */
  children: ReactNode
}

/** A table of money: units stand once, over each column. What a screen has no width for slides. */
export function FigureTable({ label, className, children }: FigureTableProps) {
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- without a pointer, only arrow keys slide it
    <div className="figure-slide" role="group" tabIndex={0} aria-label={label}>
      <table className={clsx('figure-table', className)} aria-label={label}>
        {children}
      </table>
    </div>
  )
}

/** Stands over a column of money. */
export function FigureHead({ children, className }: { children: ReactNode; className?: string }) {
  return (
    <th scope="col" className={clsx('figure-head', className)}>
      {children}
      <FigureUnits />
    </th>
  )
}

/** The units of the figures below. */
export function FigureUnits() {
  return (
    <span className="figure-units" aria-hidden>
      <span>gp</span>
      <span>sp</span>
      <span>cp</span>
    </span>
  )
}

interface FigureProps {
  /** None where the column has nothing to say of a row. */
  copper: number | undefined
  /** A plus before what came in. */
  signed?: boolean
  /** Says what it is where the column's head is out of sight. */
  label?: string
  /** Stands beside the figures, where the column's class leaves `--note` for it. */
  note?: string | undefined
  className?: string
}

/** Money in its column. */
export function Figure({ copper, signed = false, label, note, className }: FigureProps) {
  return (
    <td className={clsx('figure-cell', copper === 0 && 'is-nought', className)}>
      {copper !== undefined && (
        <>
          {label && <span className="figure-label">{label} </span>}
          <Worth copper={copper} ruled {...(signed && copper > 0 && { sign: '+' })} />
        </>
      )}
      {note && <span className="figure-note">{note}</span>}
    </td>
  )
}
