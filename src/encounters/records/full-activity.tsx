import { useLocation } from '@tanstack/react-router'
import { startTransition, useEffect, useMemo, useState } from 'react'
import { useLedgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import type { ViewerIdentity } from '#ledger/use-viewer-identity.ts'
import { countOf } from '#model/base/text.ts'
import { activityKey, type ActivityRow, activityRows } from '#model/view/recap/activity-rows.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { ActivityBook, ActivityLine } from '#shell/history/activity-line.tsx'
import { EarlierEntriesLoader, HistorySearchNote } from '#shell/history/earlier-entries.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { LedgerCsvButton } from './ledger-csv-button.tsx'
import { RecordedChanges } from './recorded-changes.tsx'
import { SplitRow } from './split-row.tsx'
import { TreasurePoolRow } from './treasure-pool-row.tsx'
import { useFoundRows } from './use-found-rows.ts'

/** All that was recorded since the last session ended: money, goods and what the DM changed. */
export function FullActivity({ seat }: { seat: ViewerIdentity }) {
  const rows = useActivityRows(seat)
  const [query, setQuery] = useState('')
  const [kind, setKind] = useState('all')
  const hash = useLocation({ select: (location) => location.hash })
  const addressed = rows.find((row) => anchorOf(row) === hash)
  const [shownHash, setShownHash] = useState('')
  if (addressed && shownHash !== hash) {
    // What a link leads to must not be hidden by a filter.
    setShownHash(hash)
    setQuery('')
    setKind('all')
  }
  const kinds = useMemo(() => [...new Set(rows.map((row) => row.kind))], [rows])
  const found = useFoundRows(rows, query)
  const shown = useMemo(() => (kind === 'all' ? found : found.filter((row) => row.kind === kind)), [found, kind])
  const greatest = useMemo(() => rows.reduce((most, row) => Math.max(most, amountOf(row)), 0), [rows])
  const isFiltered = query.trim() !== '' || kind !== 'all'
  return (
    <>
      <FilterLine
        search={
          <SearchField
            label="Search full activity"
            placeholder="Search recorded activity"
            value={query}
            onChange={({ currentTarget }) => setQuery(currentTarget.value)}
          />
        }
      >
        <Select aria-label="Activity kind" value={kind} onChange={({ currentTarget }) => setKind(currentTarget.value)}>
          <option value="all">All activity</option>
          {kinds.map((name) => (
            <option key={name} value={name}>
              {name.charAt(0).toUpperCase() + name.slice(1)}
            </option>
          ))}
        </Select>
        <LedgerCsvButton seat={seat} />
      </FilterLine>
      <p role="status" className="small hint">
        {shown.length} of {countOf(rows.length, 'record')}
      </p>
      <HistorySearchNote list="ledger" active={isFiltered} />
      {/^(?:loot|split)-/.test(hash) && !addressed && (
        <p className="banner my-3">
          What the link leads to isn’t in this list. Look into the archived report of its session.
        </p>
      )}
      {rows.length === 0 && <p className="hint py-3">No activity recorded.</p>}
      {rows.length > 0 && shown.length === 0 && (
        <p className="hint py-3">No activity matches. Clear the search or choose All activity.</p>
      )}
      {shown.length > 0 && (
        <ActivityBook greatest={greatest}>
          <LongList
            items={shown}
            keyOf={activityKey}
            rowHeight={58}
            label="Activity"
            reveal={addressed && activityKey(addressed)}
          >
            {(row) => <Row row={row} anchor={anchorOf(row)} isAddressed={row === addressed} seat={seat} />}
          </LongList>
        </ActivityBook>
      )}
      <EarlierEntriesLoader list="ledger" />
    </>
  )
}

/** They are made once everything else has shown: after years of play there are tens of thousands. */
function useActivityRows({ role, purseIds }: ViewerIdentity): readonly ActivityRow[] {
  const activity = useLedgerValue(({ ledger, purses, journal }) => ({ ledger, purses, events: journal.events }))
  const [settled, setSettled] = useState(activity)
  useEffect(() => {
    let wait: ReturnType<typeof setTimeout> | undefined
    const frame = requestAnimationFrame(() => {
      wait = setTimeout(() => startTransition(() => setSettled(activity)))
    })
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(wait)
    }
  }, [activity])
  return useMemo(
    () => (settled ? activityRows(settled, { dm: role === 'dm', ownPurseIds: purseIds }) : []),
    [settled, role, purseIds],
  )
}

/** What links to a row end in. */
function anchorOf({ kind, id }: ActivityRow): string | undefined {
  if (kind === 'treasure pool') return `loot-${id}`
  return kind === 'split' ? `split-${id}` : undefined
}

const amountOf = (row: ActivityRow) => ('copper' in row ? Math.abs(row.copper ?? 0) : 0)

interface RowProps {
  row: ActivityRow
  anchor: string | undefined
  isAddressed: boolean
  seat: ViewerIdentity
}

function Row({ row, anchor, isAddressed, seat }: RowProps) {
  if (row.kind === 'treasure pool') return <TreasurePoolRow row={row} id={anchor} defaultOpen={isAddressed} />
  if (row.kind === 'split') return <SplitRow split={row} id={anchor} defaultOpen={isAddressed} seat={seat} />
  const { id, summary, at, copper = null, kind, change, canUndo } = row
  const undo = canUndo && <UndoButton lineId={id} summary={summary} />
  return (
    <ActivityLine
      summary={summary}
      at={at}
      copper={copper}
      kind={
        undo ? (
          <>
            {kind} · {undo}
          </>
        ) : (
          kind
        )
      }
    >
      {change && <RecordedChanges change={change} />}
    </ActivityLine>
  )
}

function UndoButton({ lineId, summary }: { lineId: string; summary: string }) {
  const { undoLine } = useLedgerActions()
  const ask = async () => {
    const isSure = await askConfirm({
      title: 'Undo this transaction?',
      body: `${summary}\n\nThe money goes back, and what was bought returns to where it came from. Both lines stay in the ledger.`,
      confirmLabel: 'Undo',
    })
    if (isSure) await undoLine(lineId)
  }
  return (
    <button type="button" className="link" aria-label={`Undo: ${summary}`} onClick={() => void ask()}>
      Undo
    </button>
  )
}
