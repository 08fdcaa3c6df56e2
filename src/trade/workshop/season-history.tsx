/*
 * Shows past seasons newest first, a page at a time, though they are stored the other way round.
 * The hash in the address picks the first page, so a link to one season lands where its entry is
 * drawn; once the pager is used, the reader's choice wins. An entry's record is read in a
 * component of its own, apart from its title.
 */
import { useLocation } from '@tanstack/react-router'
import { useState } from 'react'
import type { PastSeason } from '#model/records/trade/past-season.ts'
import { seasonName } from '#model/rules/prices/realm-conditions.ts'
import { readPastSeason } from '#model/rules/trade/season/read-past-season.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SeasonReview } from './season-review.tsx'
import { TradePager } from './trade-pager.tsx'

const pageSize = 20

/**
 * Serves both as the entry's anchor and for the comparison with the hash, so the two can't drift
 * apart.
 */
const anchorOf = (id: string) => `trade-season-${encodeURIComponent(id)}`

/** Every season that came, for the DM. They are kept oldest first. */
export function SeasonHistory({ history }: { history: readonly PastSeason[] }) {
  const addressed = useLocation({ select: ({ hash }) => history.findLastIndex(({ id }) => hash === anchorOf(id)) })
  // Undefined until somebody turns a page; until then the address decides.
  const [turned, setPage] = useState<number>()
  // Counts from the newest end. Of 45 seasons, index 3 gives (44 - 3) / 20, so page 2, which holds
  // indices 0 to 4.
  const wanted = turned ?? (addressed < 0 ? 0 : Math.floor((history.length - 1 - addressed) / pageSize))
  // Keeps the page in range if the history gets shorter. The inner Math.max is for an empty
  // history, where the last page would be -1.
  const page = Math.min(wanted, Math.max(0, Math.ceil(history.length / pageSize) - 1))
  // With 45 seasons, page 0 takes 25 to 44 and page 2 takes 0 to 4. There the start would be -15,
  // which slice counts from the end, so it is held at 0.
  const end = history.length - page * pageSize
  const shown = history.slice(Math.max(0, end - pageSize), end).toReversed()
  const pager = { page, pageSize, count: history.length, onChange: setPage }
  return (
    <FoldSection title={`Seasonal history · ${history.length}`} reveal={addressed >= 0}>
      <p className="small hint">
        Newest first. Open a record to compare its original baseline, proposal and applied result.
      </p>
      {shown.length === 0 && <p className="py-3">No seasonal settlements have been recorded.</p>}
      <TradePager {...pager} label="Seasonal history pages" />
      {shown.map((record) => (
        <SeasonHistoryEntry key={record.id} record={record} />
      ))}
      <TradePager {...pager} label="Seasonal history pages at end" />
    </FoldSection>
  )
}

function SeasonHistoryEntry({ record }: { record: PastSeason }) {
  const { id, season, epoch, day, source } = record
  return (
    <FoldSection
      look="plain"
      anchorId={anchorOf(id)}
      title={`${seasonName(season)} · season ${epoch + 1} · day ${day} · ${source}`}
    >
      <SeasonRecord record={record} />
    </FoldSection>
  )
}

/** Reading a season takes a while: only who opens it waits. */
function SeasonRecord({ record }: { record: PastSeason }) {
  // A record that gives no season still shows its moment and reason, with a line in place of the
  // review.
  const season = readPastSeason(record)
  return (
    <>
      <p className="small hint">
        {formatMoment(record.at)} · Approval reason: {record.reason}
      </p>
      {season ? (
        <SeasonReview
          quote={season.quote}
          baseline={season.baseline}
          applied={{ exchanges: season.appliedExchanges, realm: season.realm }}
        />
      ) : (
        <p>This season’s record can’t be read.</p>
      )}
    </>
  )
}
