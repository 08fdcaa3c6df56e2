import { formatCopper } from '../../../base/money/money-text.ts'
import { roundFigures } from '../../../base/text.ts'
import type { PropertyOperationsQuote } from '../../../records/estates/property-operations-quote.ts'

/**
 * What a ship's days say when nothing came of them but their price, which stands among the payments. Days that an earlier
 * version prepared say it in copper.
 */
const onlyPaid = /: (?:\d+ cp paid, 0 cp arrears|[\d,]+ [pgesc]p(?:, \d+ [pgesc]p)* paid)\.$/

/** What there is to read of properties, beside the payments. Some records count in copper, readers in all coins. */
export function toldNotices(notices: PropertyOperationsQuote['notices']): PropertyOperationsQuote['notices'] {
  return notices
    .filter(({ summary }) => !onlyPaid.test(summary))
    .map((notice) => ({
      ...notice,
      summary: roundFigures(notice.summary).replaceAll(/(?<![\d,.])(\d+) cp\b/g, (_, copper) =>
        formatCopper(Number(copper)),
      ),
    }))
}
