/*
 * Groups quotes under category headings, drawing only as many rows as useDrawnRows allows. The
 * order is sort, cut, group, and the rows get no onSelect handler here, unlike those in the quote
 * list.
 */
import { groupBy } from '#model/base/group-by.ts'
import { optionLabel, shopCategoryOptions } from '#model/records/option-lists.ts'
import { marketCategories } from '#model/records/trade/market-category.ts'
import type { CommodityQuoteRow } from '#model/rules/trade/commodity-quote-rows.ts'
import { TradeGoodIcon } from '#ui/icons/trade-good-icon.tsx'
import { CommodityBoardRow } from './commodity-board-row.tsx'
import { useDrawnRows } from './use-drawn-rows.tsx'

/**
 * The position in marketCategories is the sort key; a category that is not in that list gets -1
 * and comes first.
 */
const placeOf = ({ commodity }: CommodityQuoteRow) => marketCategories.indexOf(commodity.category)

interface QuotesByCategoryProps {
  rows: readonly CommodityQuoteRow[]
  isNamed: boolean
}

/** Rows that lead to the exchanges' own screen. */
export function QuotesByCategory({ rows, isNamed }: QuotesByCategoryProps) {
  const { drawn, room } = useDrawnRows(rows.length)
  // Sorting comes before the cut, so the drawn rows fill the categories from the top. With 5 rows
  // of the first category, 4 of the second and drawn at 6, the first is whole and the second shows
  // 1. The sort is stable, so rows of one category keep their given order, and toSorted leaves the
  // readonly input alone.
  const shown = rows.toSorted((a, b) => placeOf(a) - placeOf(b)).slice(0, drawn)
  const groups = groupBy(shown, ({ commodity }) => commodity.category)
  return (
    <div role="group" aria-label="Global commodity quotes">
      {Array.from(groups, ([category, group]) => {
        const label = optionLabel(shopCategoryOptions, category)
        return (
          <section key={category} aria-label={`${label} quotes`}>
            <h3 className="caps quote-group">
              <TradeGoodIcon plain size={20} category={category} />
              {label}
            </h3>
            <ul>
              {group.map((row) => (
                <li key={row.key}>
                  <CommodityBoardRow row={row} isNamed={isNamed} />
                </li>
              ))}
            </ul>
          </section>
        )
      })}
      {room}
    </div>
  )
}
