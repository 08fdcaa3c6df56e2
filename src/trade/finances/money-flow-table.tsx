/*
 * Lays out money flow as a table with a row per session or in-game week. One list of column
 * descriptions drives both the head and the cells, so the two stay aligned when a column is added,
 * moved or left out. MoneyFlowTable picks the rows and columns to show, FlowRow turns a summary
 * into cells or into one notice when its records are unavailable, and RowName splits a session's
 * label. The only state is whether the earlier rows have been asked for.
 */
import { clsx } from 'clsx'
import { Fragment, type ReactNode, useState } from 'react'
import { signedMoney } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { FlowSummary } from '#model/rules/finance/health/flow-summary.ts'
import { TextButton } from '#ui/controls/text-button.tsx'
import { Figure, FigureHead, FigureTable } from '#ui/lists/figure-table.tsx'

/**
 * The rows must come oldest first, since the table takes the latest from the end and does not
 * sort. The weekly flag changes headings and columns; it does not regroup the rows.
 */
interface MoneyFlowTableProps {
  rows: readonly FlowSummary[]
  weekly: boolean
}

/** A screen of them: figures in columns take long to lay out, and there may be years of evenings. */
const latest = 16

interface FlowColumn {
  title: string
  /** On a phone, the head of what is `flow-further` is out of sight. */
  className?: string
  /** Its cells are no plain sums of money. */
  isText?: true
  /** Weeks have none of it. */
  ofSessions?: true
  /**
   * Must return a whole table cell, because FlowRow places the result directly inside the row. The
   * label it receives is the column's title, to be repeated within the cell.
   */
  cell: (row: FlowSummary, label: string) => ReactNode
}

/**
 * The order here is the order on screen. Titles serve as React keys in both head and rows, so no
 * two may be the same.
 */
const flowColumns: readonly FlowColumn[] = [
  { title: 'In', cell: ({ faucetTotal }, label) => <Figure label={label} copper={faucetTotal} /> },
  { title: 'Out', cell: ({ sinkTotal }, label) => <Figure label={label} copper={sinkTotal} /> },
  {
    title: 'Net',
    // Zero is not marked as a loss; the class needs a net below 0.
    cell: ({ net }, label) => <Figure label={label} copper={net} signed className={clsx(net < 0 && 'loss')} />,
  },
  {
    title: 'Moved in party',
    className: 'flow-further flow-moved',
    // The count of transfers, not the amount, decides whether the cell is dimmed and whether it
    // has a note.
    cell: ({ transfers: { moved, count } }, label) => (
      <Figure
        label={label}
        copper={moved}
        className={clsx('flow-moved', count === 0 && 'is-none')}
        note={count > 0 ? countOf(count, 'line') : undefined}
      />
    ),
  },
  {
    title: 'Unclassified',
    className: 'flow-further',
    isText: true,
    // Tests the count rather than the net, because unclassified lines can cancel out: +50 and −50
    // copper net to 0, yet the cell must still tell of 2 lines.
    cell: ({ unclassified: { count, net } }, label) => (
      <td className={clsx('flow-unclassified', count === 0 && 'is-none')}>
        <span className="figure-label">{label} </span>
        {count === 0 ? '0' : `${count} · ${signedMoney(net)}`}
      </td>
    ),
  },
  {
    title: 'Net worth at end',
    className: 'flow-further',
    ofSessions: true,
    // Tests for the record, not its total, so a net worth of 0 is still shown as a figure and the
    // dash is kept for rows that have none.
    cell: ({ worth }, label) =>
      worth ? (
        <Figure label={label} copper={worth.total} className="flow-worth" />
      ) : (
        <td className="flow-worth hint">—</td>
      ),
  },
]

/** What came in and went out, a line for each evening or week; the latest stand last, and at first alone. */
export function MoneyFlowTable({ rows, weekly }: MoneyFlowTableProps) {
  const [showsAll, showAll] = useState(false)
  // A negative slice takes from the end: of 40 rows it leaves the last 16, and of 10 it leaves all
  // 10. The button below appears only while something is cut off, and pressing it shows everything
  // at once.
  const shown = showsAll ? rows : rows.slice(-latest)
  // By session all six columns stay; by week the net worth column drops out and five remain.
  // FlowRow gets this same list, so its cells and its colSpan follow.
  const columns = flowColumns.filter(({ ofSessions }) => !weekly || !ofSessions)
  if (rows.length === 0)
    return (
      <p className="hint py-3">No money has moved yet. Faucets and sinks appear here as the party earns and spends.</p>
    )
  return (
    <>
      {shown.length < rows.length && (
        <TextButton onClick={() => showAll(true)}>Show earlier {weekly ? 'weeks' : 'sessions'}</TextButton>
      )}
      <FigureTable label={`Money in and out by ${weekly ? 'in-game week' : 'session'}`} className="flow-table">
        <thead>
          <tr>
            <th scope="col">{weekly ? 'In-game week' : 'Session'}</th>
            {columns.map(({ title, className, isText }) =>
              isText ? (
                <th key={title} scope="col" className={className}>
                  {title}
                </th>
              ) : (
                <FigureHead key={title} className={className}>
                  {title}
                </FigureHead>
              ),
            )}
          </tr>
        </thead>
        <tbody>
          {shown.map((row) => (
            <FlowRow key={row.key} row={row} columns={columns} />
          ))}
        </tbody>
      </FigureTable>
    </>
  )
}

/**
 * An unavailable row keeps its name but gets one cell across all the value columns. Showing
 * figures there would pass off missing records as sums. The span leaves out the name's own head
 * cell, so it is exactly the number of columns given.
 */
function FlowRow({ row, columns }: { row: FlowSummary; columns: readonly FlowColumn[] }) {
  const { kind, inProgress, unavailable } = row
  return (
    <tr className={clsx(`flow-${kind}`, inProgress && 'is-current')}>
      <th scope="row">
        <RowName row={row} />
        {inProgress && <span className="hint"> · in progress</span>}
      </th>
      {unavailable ? (
        <td colSpan={columns.length} className="flow-lost">
          {unavailable === 'unreadable' ? 'This archive cannot be read' : 'Not loaded on this device'}
        </td>
      ) : (
        columns.map(({ title, cell }) => <Fragment key={title}>{cell(row, title)}</Fragment>)
      )}
    </tr>
  )
}

/** An evening's number stands in a column of its own. */
function RowName({ row: { kind, number, label } }: { row: FlowSummary }) {
  // From "Session 12 · The Mill" this takes "The Mill"; the s flag lets a name run over a line
  // break. A label of another shape gives no match, the empty array stands in, and name is
  // undefined.
  const [, name] = /^Session \d+ · (.*)$/s.exec(label) ?? []
  // Compared with undefined, so an empty name after the dot still takes the split form. The number
  // shown then comes from the row and not from the label, while the hidden words keep the full
  // phrase for screen readers.
  if (kind !== 'session' || name === undefined) return <span className="name">{label}</span>
  return (
    <>
      <span className="flow-number">
        <span className="read-aloud">Session </span>
        {number}
        <span className="read-aloud"> · </span>
      </span>
      <span className="name">{name}</span>
    </>
  )
}
