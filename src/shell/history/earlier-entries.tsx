import { useEffect } from 'react'
import type { HistoryList } from '#contract/rooms/room-answers.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { loadEarlierHistory } from '#rooms/history/load-history.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { LoadButton } from './load-button.tsx'
import { useHistoryState } from './use-history.ts'

const words = {
  ledger: { group: 'Earlier ledger entries', label: 'Load earlier entries', loading: 'Loading earlier entries…' },
  notes: { group: 'Earlier messages', label: 'Load earlier messages', loading: 'Loading earlier messages…' },
} as const

interface ListProps {
  list: HistoryList
}

function LoadEarlier({ list }: ListProps) {
  const { loading: isLoading } = useHistoryState()[list]
  const { label, loading } = words[list]
  return <LoadButton isLoading={isLoading} label={label} loadingLabel={loading} load={() => loadEarlierHistory(list)} />
}

/** Stands under a list of a shared campaign that goes further back than this device. */
export function EarlierEntriesLoader({ list }: ListProps) {
  const { more, loading, error } = useHistoryState()[list]
  if (!more && !loading && !error) return null
  return (
    <div role="group" aria-label={words[list].group} className="grid justify-items-start gap-2 py-4">
      {(more || loading) && <LoadEarlier list={list} />}
      {error ? (
        <ErrorLine role="status">{error}</ErrorLine>
      ) : (
        <p role="status" className="small hint">
          {loading ? words[list].loading : 'Earlier entries are kept online and load when you ask for them.'}
        </p>
      )}
    </div>
  )
}

/** While somebody searches a list, everything that it could find loads. */
export function HistorySearchNote({ list, active }: ListProps & { active: boolean }) {
  const { more, loading, error } = useHistoryState()[list]
  const isSearching = active && more && !loading && !error
  useEffect(() => {
    if (isSearching) void loadEarlierHistory(list, { bulk: true }).catch(() => undefined)
  }, [isSearching, list])
  if (!active || !(more || loading || error)) return null
  if (error) return <ErrorLine role="status">{error}</ErrorLine>
  return (
    <p role="status" className="small hint">
      {loading ? 'Searching earlier entries…' : 'Search includes earlier entries.'}
    </p>
  )
}

interface LedgerCoverageNoteProps {
  /** The beginning of the session that a sum stands for, or else of all play. */
  since?: number | undefined
  /** The lines that were summed. */
  ledger: readonly Pick<LedgerLine, 'at'>[]
}

/** Says from when on a sum counts, where the lines before that aren't on this device. */
export function LedgerCoverageNote({ since = 0, ledger }: LedgerCoverageNoteProps) {
  const { more } = useHistoryState().ledger
  const earliest = ledger.reduce((first, { at }) => Math.min(first, at), Infinity)
  if (!more || earliest <= since) return null
  return (
    <div role="group" aria-label="Ledger coverage" className="grid justify-items-start gap-2 py-3">
      {ledger.length > 0 && (
        <p role="status" className="small hint">
          Totals cover entries since {formatMoment(earliest)}. Earlier entries {since > 0 && 'of this session '}are kept
          online.
        </p>
      )}
      <LoadEarlier list="ledger" />
    </div>
  )
}
