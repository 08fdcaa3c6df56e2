import { useLedgerValue } from '#ledger/use-ledger.ts'
import { blackMarketMarkupMode, markupPercentText, markupText } from '#model/rules/prices/black-market.ts'

/** How players will read a vendor's markup. */
export function MarkupPreview({ premium }: { premium: string }) {
  const mode = useLedgerValue(({ journal }) => blackMarketMarkupMode(journal)) ?? 'descriptions'
  const factor = premium.trim() === '' ? Number.NaN : Number(premium)
  if (!(factor >= 1.01 && factor <= 100)) return null
  const percent = markupPercentText(factor)
  return (
    <p className="small">
      Markup {percent}. Players see <strong>{markupText(factor, mode)}</strong>
      {mode === 'percentages' ? ' (percentages are on)' : ` (the description for ${percent})`}.
    </p>
  )
}
