/*
 * Offers a chip for each category that occurs in the given quotes, and one for all goods, and
 * reports the choice to its parent, which keeps it.
 */
import { useMemo } from 'react'
import { shopCategoryOptions } from '#model/records/option-lists.ts'
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import type { CommodityQuoteRow } from '#model/rules/trade/commodity-quote-rows.ts'
import { TradeGoodIcon } from '#ui/icons/trade-good-icon.tsx'

interface CategoryChipsProps {
  rows: readonly CommodityQuoteRow[]
  category: MarketCategory | undefined
  onChange: (category: MarketCategory | undefined) => void
}

/** Keeps to one category of those that are traded. */
export function CategoryChips({ rows, category: chosen, onChange }: CategoryChipsProps) {
  // A set, as many quotes share a category.
  const present = useMemo(() => new Set(rows.map(({ commodity }) => commodity.category)), [rows])
  if (present.size === 0) return null
  // The order is that of the option list, not of the quotes. All goods has no value, which stands
  // for no filter.
  const chips = [
    { value: undefined, label: 'All goods' },
    ...shopCategoryOptions.filter(({ value }) => present.has(value)),
  ]
  // Pressing the chosen category again lifts the filter, just as All goods does.
  return (
    <div role="group" aria-label="Commodity categories" className="quote-kinds">
      {chips.map(({ value, label }) => (
        <button
          key={label}
          type="button"
          aria-pressed={value === chosen}
          onClick={() => onChange(value === chosen ? undefined : value)}
        >
          <TradeGoodIcon plain size={22} {...(value && { category: value })} />
          {label}
        </button>
      ))}
    </div>
  )
}
