/*
 * Tells how players will read the typed premium, as a percentage or a description depending on the
 * journal, and draws nothing while the text can't be read under `premiumRange`.
 */
import { readNumber } from '#model/base/money/read-number.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { blackMarketMarkupMode, markupPercentText, markupText } from '#model/rules/prices/black-market.ts'

export const premiumRange = { min: 1.01, max: 100, step: 0.01 }

/** How players will read a vendor's markup. */
export function MarkupPreview({ premium }: { premium: string }) {
  // Descriptions are assumed until the ledger gives a mode.
  const mode = useLedgerValue(({ journal }) => blackMarketMarkupMode(journal)) ?? 'descriptions'
  const { number: factor } = readNumber(premium, premiumRange)
  if (factor === undefined) return null
  const percent = markupPercentText(factor)
  return (
    <p className="small">
      Markup {percent}. Players see <strong>{markupText(factor, mode)}</strong>
      {mode === 'percentages' ? ' (percentages are on)' : ` (the description for ${percent})`}.
    </p>
  )
}
