/*
 * Folds away the ledger records it is given for a property. The closed fold tells their number and
 * the newest one's amount and time; opened, it shows a long list, or an explanation where there
 * are none.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import type { PropertyRecord } from '#model/rules/estates/property-records.ts'
import { toldSummary } from '#model/rules/ledger/told-summary.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { LongList } from '#ui/lists/long-list.tsx'

/** The ledger's own lines about a property: what was paid for it, and what it brought since. */
export function LinkedPropertyRecords({ records }: { records: readonly PropertyRecord[] }) {
  // Takes the first record as the newest without sorting, so the caller has to pass them newest
  // first. An empty list gives undefined, and the hint then says that nothing is recorded.
  const [newest] = records
  // An amount below zero is marked as a loss, so a purchase at -500 is one, while 0 counts as a
  // gain.
  return (
    <FoldSection
      title={`Linked original property records · ${records.length}`}
      hint={newest ? `Last: ${formatCopper(newest.copper)} · ${formatMoment(newest.at)}` : 'Nothing recorded'}
    >
      {records.length === 0 ? (
        <p className="small hint">
          No original transaction link is stored for this property. The full history is in financial reports; names are
          not used to invent a link.
        </p>
      ) : (
        <LongList items={records} keyOf={({ id }) => id} rowHeight={56} label="Original property records">
          {({ at, summary, copper }) => (
            <p className="property-record">
              <span>
                {formatMoment(at)} · {toldSummary(summary)}
                <span className="read-aloud"> · </span>
              </span>
              <strong className={copper < 0 ? 'loss' : 'gain'}>{formatCopper(copper)}</strong>
            </p>
          )}
        </LongList>
      )}
    </FoldSection>
  )
}
