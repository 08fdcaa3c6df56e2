/*
 * Lays out a quote for the customer to read before paying, and brings itself into view whenever it
 * is given another one. It calculates nothing but the base price, which it gets by subtraction so
 * that the listed parts add up to the sum paid.
 */
import { useEffect, useRef } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { SmithQuote } from '#model/rules/smithing/quote-commission.ts'
import { GreatWorth } from '#ui/money/worth.tsx'

/** What a design costs and becomes, on paper: exactly this is paid. */
export function CommissionReview({ quote }: { quote: SmithQuote }) {
  const { terms, laborCopper, smithMaterialCopper, contributedMaterialValue } = quote
  const { design, costCopper, valueCopper, workDays, description, makerName, shopName } = terms
  // What remains of the cost after labor and the smith's materials: 1500 less 300 and 200 leaves
  // 1000. The customer's own material isn't part of this sum; its value is only shown. A remainder
  // of zero or less gets no line.
  const baseCopper = costCopper - laborCopper - smithMaterialCopper
  // Focus goes to the paper on the first showing and on each new quote object, so keyboard and
  // screen reader users land on it. Focusing mustn't scroll, because the next call scrolls only as
  // far as needed.
  const paper = useRef<HTMLElement>(null)
  useEffect(() => {
    paper.current?.focus({ preventScroll: true })
    paper.current?.scrollIntoView({ block: 'nearest' })
  }, [quote])
  // The tabIndex of −1 lets the effect focus the section without making it a stop for the Tab key.
  // The large sum is hidden from screen readers, as the next paragraph states it.
  return (
    <section ref={paper} tabIndex={-1} className="slip forge-review" data-tone="paper" aria-label="Commission review">
      <header>
        <h3 className="subheading">{design.name}</h3>
        <span aria-hidden>
          <GreatWorth copper={costCopper} className="great--mid" />
        </span>
      </header>
      <p className="font-semibold">
        Pay {formatCopper(costCopper)} now · {countOf(workDays, 'approved downtime day')} · item value{' '}
        {formatCopper(valueCopper)}.
      </p>
      <p className="small">
        {baseCopper > 0 &&
          `${design.enchantmentKey ? 'Base price & enchantment' : 'Base price'}: ${formatCopper(baseCopper)}. `}
        Labor, styles & engraving: {formatCopper(laborCopper)}. Smith materials: {formatCopper(smithMaterialCopper)}.
        Your offered material value: {formatCopper(contributedMaterialValue)}.
      </p>
      <p className="say whitespace-pre-line wrap-anywhere">{description}</p>
      <p className="small hint">
        Maker: {makerName}. Collection: {shopName}. Materials are handed over and consumed for this commission; they
        cannot be reused. Cancellation refunds or salvage require a recorded DM adjustment.
      </p>
    </section>
  )
}
