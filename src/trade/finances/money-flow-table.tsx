import { clsx } from 'clsx'
import { useState } from 'react'
import { signedMoney } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { FlowSummary } from '#model/rules/finance/health/flow-summary.ts'
import { Figure, FigureHead, FigureTable } from '#ui/lists/figure-table.tsx'

interface MoneyFlowTableProps {
  rows: readonly FlowSummary[]
  weekly: boolean
}

/** A screen of them: figures in columns take long to lay out, and there may be years of evenings. */
const latest = 16

/** What came in and went out, a line for each evening or week; the latest stand last, and at first alone. */
export function MoneyFlowTable({ rows, weekly }: MoneyFlowTableProps) {
  const [showsAll, showAll] = useState(false)
  const shown = showsAll ? rows : rows.slice(-latest)
  if (rows.length === 0)
    return (
      <p className="hint py-3">No money has moved yet. Faucets and sinks appear here as the party earns and spends.</p>
    )
  return (
    <>
      {shown.length < rows.length && (
        <button type="button" className="text-button" onClick={() => showAll(true)}>
          Show earlier {weekly ? 'weeks' : 'sessions'}
        </button>
      )}
      <FigureTable label={`Money in and out by ${weekly ? 'in-game week' : 'session'}`} className="flow-table">
        <thead>
          <tr>
            <th scope="col">{weekly ? 'In-game week' : 'Session'}</th>
            <FigureHead>In</FigureHead>
            <FigureHead>Out</FigureHead>
            <FigureHead>Net</FigureHead>
            <FigureHead className="flow-further flow-moved">Moved in party</FigureHead>
            <th scope="col" className="flow-further">
              Unclassified
            </th>
            {!weekly && <FigureHead className="flow-further">Net worth at end</FigureHead>}
          </tr>
        </thead>
        <tbody>
          {shown.map((row) => (
            <FlowRow key={row.key} row={row} weekly={weekly} />
          ))}
        </tbody>
      </FigureTable>
    </>
  )
}

function FlowRow({ row, weekly }: { row: FlowSummary; weekly: boolean }) {
  const { kind, inProgress, unavailable, faucetTotal, sinkTotal, net, transfers, unclassified, worth } = row
  return (
    <tr className={clsx(`flow-${kind}`, inProgress && 'is-current')}>
      <th scope="row">
        <RowName row={row} />
        {inProgress && <span className="hint"> · in progress</span>}
      </th>
      {unavailable ? (
        <td colSpan={weekly ? 5 : 6} className="flow-lost">
          {unavailable === 'unreadable' ? 'This archive cannot be read' : 'Not loaded on this device'}
        </td>
      ) : (
        <>
          <Figure label="In" copper={faucetTotal} />
          <Figure label="Out" copper={sinkTotal} />
          <Figure label="Net" copper={net} signed className={clsx(net < 0 && 'loss')} />
          <Figure
            label="Moved in party"
            copper={transfers.moved}
            className={clsx('flow-moved', transfers.count === 0 && 'is-none')}
            note={transfers.count > 0 ? countOf(transfers.count, 'line') : undefined}
          />
          <td className={clsx('flow-unclassified', unclassified.count === 0 && 'is-none')}>
            <span className="figure-label">Unclassified </span>
            {unclassified.count === 0 ? '0' : `${unclassified.count} · ${signedMoney(unclassified.net)}`}
          </td>
          {!weekly && worth && <Figure label="Net worth at end" copper={worth.total} className="flow-worth" />}
          {!weekly && !worth && <td className="flow-worth hint">—</td>}
        </>
      )}
    </tr>
  )
}

/** An evening's number stands in a column of its own. */
function RowName({ row: { kind, number, label } }: { row: FlowSummary }) {
  const [, name] = /^Session \d+ · (.*)$/s.exec(label) ?? []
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
