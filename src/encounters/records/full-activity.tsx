/*
 * Lists the recorded activity with a search, a filter by kind and a CSV download. The rows come
 * ready-made; they pass through the search, then the kind, and only then is it decided which of
 * them are the second side of the row above. Each row is drawn as a treasure pool, a split or a
 * plain line. A link can name a pool or a split: the filters are then cleared, and the row is
 * revealed and opened.
 */
import { removedPurse } from '#model/records/characters/purse.ts'
import { useLocation } from '@tanstack/react-router'
import { useMemo, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { ViewerIdentity } from '#ledger/use-viewer-identity.ts'
import { findById } from '#model/base/index-of-id.ts'
import { capitalized, countOf } from '#model/base/text.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { mayReverse } from '#model/rules/ledger/reversal-fault.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'
import { activityKey, type ActivityRow, isOtherSide } from '#model/view/recap/activity-rows.ts'
import { ActivityAmount, ActivityBook, ActivityLine } from '#shell/history/activity-line.tsx'
import { EarlierEntriesLoader, HistorySearchNote } from '#shell/history/earlier-entries.tsx'
import { UndoAward, UndoLine } from '#shell/history/undo-line.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { AccountPicture } from '#ui/icons/account-picture.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { LedgerCsvButton } from './ledger-csv-button.tsx'
import { RecordedChanges } from './recorded-changes.tsx'
import { SplitRow } from './split-row.tsx'
import { TreasurePoolRow } from './treasure-pool-row.tsx'
import { useFoundRows } from './use-found-rows.ts'

/** Links to the list end in it. */
const anchor = 'full-activity'

interface FullActivityProps {
  rows: readonly ActivityRow[]
  /** What they were made of. */
  ledger: readonly LedgerLine[]
  /**
   * Decides whether single lines can be undone; the rows themselves arrive already cut to what the
   * seat may see.
   */
  seat: ViewerIdentity
  /** Nothing was played before. */
  isFirst: boolean
}

/** All that was recorded since the last session ended: money, goods and what the DM changed. */
export function FullActivity({ rows, ledger, seat, isFirst }: FullActivityProps) {
  const [query, setQuery] = useState('')
  const [kind, setKind] = useState('all')
  const hash = useLocation({ select: (location) => location.hash })
  // With the hash 'split-rats' this finds the split whose id is 'rats'. Plain rows have no anchor,
  // and an empty hash isn't looked for.
  const addressed = hash === '' ? undefined : rows.find((row) => anchorOf(row) === hash)
  // The link the filters were last cleared for. Without it they would be cleared on every render,
  // and nobody could search while the link stands in the address. It is set only once the row is
  // found, so a link also works when its row arrives later.
  const [shownHash, setShownHash] = useState('')
  if (addressed && shownHash !== hash) {
    // What a link leads to must not be hidden by a filter.
    setShownHash(hash)
    // Setting state while rendering makes React start over before the children are drawn, so the
    // filtered list doesn't flash up first.
    setQuery('')
    setKind('all')
  }
  useAddressed(anchor)
  // Taken from all rows, not from those found, so the choices don't vanish while somebody types. A
  // set keeps them in the order they first occur.
  const kinds = useMemo(() => [...new Set(rows.map((row) => row.kind))], [rows])
  const found = useFoundRows(rows, query)
  const shown = useMemo(() => (kind === 'all' ? found : found.filter((row) => row.kind === kind)), [found, kind])
  // Judged by what is shown, not by all rows: when a filter hides the first side of a trade, the
  // second is no longer below it and is drawn as a full line with its own words. The first row has
  // nothing above it and is compared with undefined.
  const others = useMemo(() => new Set(shown.filter((row, place) => isOtherSide(row, shown[place - 1]))), [shown])
  // The largest amount whatever its sign: of 300 and -70 it is 300. It covers all rows, so
  // filtering doesn't change it. A reduce is used because tens of thousands of rows could be too
  // many arguments for one Math.max call.
  const greatest = useMemo(() => rows.reduce((most, row) => Math.max(most, amountOf(row)), 0), [rows])
  // Stands below all hooks. When sessions were played before, an empty list keeps its search and
  // points to the archived reports instead.
  if (rows.length === 0 && isFirst)
    return (
      <section id={anchor} aria-label="Full activity" className="scroll-mt-24">
        <EmptyState
          icon={<NavigationEmblem icon="coins" size={56} />}
          title="No activity recorded."
          body="Whatever is bought, sold, given or changed is listed here, with whoever it belongs to."
        />
      </section>
    )
  // Spaces alone don't count as a search.
  const isFiltered = query.trim() !== '' || kind !== 'all'
  return (
    <section id={anchor} aria-label="Full activity" className="records-activity scroll-mt-24">
      <FilterLine
        search={
          <SearchField
            label="Search full activity"
            placeholder="Search recorded activity"
            value={query}
            onChange={setQuery}
          />
        }
      >
        <Select
          aria-label="Activity kind"
          options={[
            { value: 'all', label: 'All activity' },
            ...kinds.map((name) => ({ value: name, label: capitalized(name) })),
          ]}
          value={kind}
          onChange={setKind}
        />
        <LedgerCsvButton seat={seat} />
      </FilterLine>
      <HistorySearchNote list="ledger" active={isFiltered} />
      {/^(?:loot|split)-/.test(hash) && !addressed && (
        <p className="banner my-3">
          What the link leads to isn’t in this list. Look into the archived report of its session.
        </p>
      )}
      <ActivityBook
        greatest={greatest}
        heading={
          <p className="small hint">
            <FoundCount>
              {shown.length} of {countOf(rows.length, 'record')}
            </FoundCount>
          </p>
        }
      >
        {rows.length === 0 && (
          <p className="hint py-3">
            No activity since the last session ended. What came before is in the archived session reports.
          </p>
        )}
        {rows.length > 0 && shown.length === 0 && (
          <p className="hint py-3">No activity matches. Clear the search or choose All activity.</p>
        )}
        {shown.length > 0 && (
          <LongList
            items={shown}
            keyOf={activityKey}
            rowHeight={57}
            label="Activity"
            reveal={addressed && activityKey(addressed)}
          >
            {(row) => (
              <Row
                row={row}
                anchor={anchorOf(row)}
                isAddressed={row === addressed}
                isOther={others.has(row)}
                ledger={ledger}
                seat={seat}
              />
            )}
          </LongList>
        )}
      </ActivityBook>
      <EarlierEntriesLoader list="ledger" />
    </section>
  )
}

/** What links to a row end in. */
function anchorOf({ kind, id }: ActivityRow): string | undefined {
  // The beginnings 'loot-' and 'split-' are also tested for in the banner above and in the
  // campaign's records, so they have to change together.
  if (kind === 'treasure pool') return `loot-${id}`
  return kind === 'split' ? `split-${id}` : undefined
}

/**
 * A row without an amount, or with null for it, counts as zero.
 */
const amountOf = (row: ActivityRow) => ('copper' in row ? Math.abs(row.copper ?? 0) : 0)

interface RowProps {
  row: ActivityRow
  /**
   * Undefined for plain rows, which links don't lead to.
   */
  anchor: string | undefined
  isAddressed: boolean
  /** The row above it has the words. */
  isOther: boolean
  ledger: readonly LedgerLine[]
  seat: ViewerIdentity
}

function Row({ row, anchor: id, isAddressed, isOther, ledger, seat }: RowProps) {
  if (row.kind === 'treasure pool') return <TreasurePoolRow row={row} id={id} defaultOpen={isAddressed} />
  if (row.kind === 'split')
    return <SplitRow split={row} id={id} defaultOpen={isAddressed} ledger={ledger} seat={seat} />
  // Three things are needed: the DM's seat, a ledger line behind the row, and a ledger that still
  // allows the reversal. The last is why the whole ledger is handed down to each row.
  const canUndo = seat.role === 'dm' && row.line !== undefined && mayReverse(ledger, row.line)
  return <PlainRow row={row} isOther={isOther} canUndo={canUndo} />
}

/** What stands for changes that are about no account. */
const emblems = {
  transaction: 'coins',
  management: 'Turn',
  prices: 'store',
  request: 'Payment',
  session: 'Desk',
} as const

interface PlainRowProps {
  row: Extract<ActivityRow, { change?: unknown }>
  isOther: boolean
  /** The DM can take it back. */
  canUndo: boolean
}

function PlainRow({ row, isOther, canUndo }: PlainRowProps) {
  // Undefined copper becomes null, so below there is only one way of having no amount.
  const { id, line, summary, at, copper = null, kind, purseId, propertyId, change, isAward } = row
  // Undefined both when the row names no purse and when its purse is gone; purseId tells the two
  // apart further down.
  const account = useLedgerValue((table) => {
    const purse = purseId === undefined ? undefined : findById(table.purses, purseId)
    return purse && { ...purse, isExchange: isExchangeTreasury(table, purse.id) }
  })
  const property = useLedgerValue((table) => findById(table.holdings, propertyId ?? '')?.name)
  // The account's name goes first. A row that names no purse takes its property's name, if there
  // is one, and a purse that is no longer there gets the words for a removed one.
  const name = account?.name ?? (purseId === undefined ? property : removedPurse)
  const size = isOther ? 28 : 40
  // The exchange is asked first because it has a purse too and would otherwise get an ordinary
  // account picture. A removed purse ends in the last case, with no account to draw.
  const picture = account?.isExchange ? (
    <FantasyIcon ui="Exchange" size={size} />
  ) : purseId === undefined ? (
    <FantasyIcon ui={emblems[kind]} size={size} />
  ) : (
    <AccountPicture account={account} small={isOther} />
  )
  // The second side leaves out time, kind and undo, since the row above has them. Its summary is
  // kept for screen readers, which would otherwise hear only a name and an amount.
  if (isOther)
    return (
      <div className="activity-line is-pictured is-other">
        {picture}
        <p className="activity-when">
          <span className="read-aloud">{summary} · </span>
          <strong>{name}</strong>
        </p>
        <ActivityAmount copper={copper} />
      </div>
    )
  // To whoever was removed, nothing comes back.
  const undo =
    (canUndo && line && account && <UndoLine line={line} account={account.name} />) ||
    (isAward && <UndoAward id={id} summary={summary} />)
  // Undo stands behind the kind, as in 'transaction · Undo'. The changed fields follow only where
  // the event recorded some.
  return (
    <ActivityLine
      summary={summary}
      at={at}
      copper={copper}
      picture={picture}
      account={name}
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
