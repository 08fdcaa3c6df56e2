/*
 * Lists the downtime receipts of a campaign as entries that unfold, in reverse of the order they
 * are stored in. The receipts are parsed from the journal's finance record, and each entry takes
 * its heading from the receipt and its amounts from the quote kept with it, so nothing is worked
 * out anew.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DowntimeReceipt } from '#model/records/finance/downtime-receipt.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { settledLines } from '#model/rules/finance/pending-downtime.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'

/** The days that were prepared so far, and what became of them. */
export function DowntimeHistory({ table }: { table: CampaignTable }) {
  const receipts = parseFinance(table.journal.finance).downtime
  return (
    <div className="py-2">
      {receipts.length === 0 && <p className="hint">No days were prepared yet.</p>}
      {receipts.toReversed().map((receipt) => (
        <PastDays key={receipt.id} receipt={receipt} />
      ))}
    </div>
  )
}

function PastDays({ receipt }: { receipt: DowntimeReceipt }) {
  const { name, days, fromDay, status, appliedAt, quote } = receipt
  // The amounts of a quote were only moved if the receipt was applied; with any other status they
  // are worded as a preview. The heading's end day is a sum: 5 days from day 12 read "from day 12
  // to 17".
  const verb = status === 'applied' ? 'Applied' : 'Preview'
  return (
    <Disclosure
      variant="inline"
      summary={`${name} · ${countOf(days, 'day')}, from day ${fromDay} to ${fromDay + days} · ${status}`}
    >
      <p className="small">{appliedAt === undefined ? 'No funds moved' : `Applied ${formatMoment(appliedAt)}`}</p>
      <ul className="small">
        {settledLines(quote).map(({ id, name: agreement, paid, interest, unpaid }) => (
          <li key={id}>
            {agreement}: {verb} {formatCopper(paid)} · Interest {formatCopper(interest)} · Unpaid {formatCopper(unpaid)}
          </li>
        ))}
      </ul>
    </Disclosure>
  )
}
