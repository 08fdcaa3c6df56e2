/*
 * Filters a shop's stock and gives its caller the lines to show, the controls and the totals. The
 * controls follow the filter at once, while the list follows a deferred copy of it. Lines that
 * were taken in hand stay listed even when they no longer fit, until the filter changes or the
 * caller lets go.
 */
import { useCallback, useDeferredValue, useMemo, useState } from 'react'
import { formatCount } from '#model/base/money/money-text.ts'
import { matcher } from '#model/base/search.ts'
import { capitalized, countOf } from '#model/base/text.ts'
import { rarities, type Rarity, type StockLine } from '#model/records/shops/stock-line.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { Select } from '#ui/controls/select.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import './shelves.css'

interface StockFilter {
  query: string
  stock: keyof typeof stockLabels
  rarity: Rarity | 'all'
}

const stockLabels = { all: 'All stock', available: 'In stock', 'sold-out': 'Sold out', unlimited: 'Unlimited' }
/**
 * A quantity of null means unlimited, so such a line also counts as in stock: null !== 0.
 */
const stockFits: Record<keyof typeof stockLabels, (line: StockLine) => boolean> = {
  all: () => true,
  available: ({ quantity }) => quantity !== 0,
  'sold-out': ({ quantity }) => quantity === 0,
  unlimited: ({ quantity }) => quantity === null,
}

const everything: StockFilter = { query: '', stock: 'all', rarity: 'all' }
const none: readonly string[] = []

/** A shop's stock as somebody looks through it, on either side of the counter: with `tools` above it, and `totals` below. */
export function useShelves(lines: readonly StockLine[]) {
  const [filter, setFilter] = useState(everything)
  // Typing stays quick, however long the list is.
  const applied = useDeferredValue(filter)
  /** The lines that were in hand since, the present one last. */
  const [handled, setHandled] = useState(none)
  // Moves a line to the end without repeating it: taking a from [a, b] gives [b, a]. Taking the
  // last one again returns the same array, so nothing is drawn anew.
  const take = useCallback(
    (lineId: string) =>
      setHandled((last) => (last.at(-1) === lineId ? last : [...last.filter((id) => id !== lineId), lineId])),
    [],
  )
  const letGo = () => setHandled(none)
  const shown = useMemo(() => matching(lines, applied, handled), [lines, applied, handled])
  // A new filter starts without held lines; otherwise those handled under the old one would turn
  // up among results that they don't fit.
  const change = (part: Partial<StockFilter>) => {
    setFilter({ ...filter, ...part })
    letGo()
  }
  const { field } = inputsFor(filter, change)
  const tools = (
    <div className="stock-filter">
      <FilterLine
        search={
          <SearchField
            label="Search shop inventory"
            placeholder="Search items, categories or notes"
            {...field('query')}
          />
        }
      >
        <Select aria-label="Inventory stock filter" options={stockLabels} {...field('stock')} />
        <Select
          aria-label="Inventory rarity filter"
          options={[
            { value: 'all', label: 'All rarities' },
            ...rarities.map((rarity) => ({ value: rarity, label: capitalized(rarity) })),
          ]}
          {...field('rarity')}
        />
      </FilterLine>
      <FoundCount className="read-aloud">
        {formatCount(shown.length)} of {countOf(formatCount(lines.length), 'item type matches', 'item types match')}.
      </FoundCount>
    </div>
  )
  const totals = lines.length > 0 && <StockTotals lines={lines} />
  // isFiltered goes by the filter as typed, so it can change a moment before the shown lines do.
  return { shown, tools, totals, isFiltered: isNarrow(filter), handled, take, letGo }
}

/**
 * A query of nothing but spaces doesn't narrow the list.
 */
const isNarrow = ({ query, stock, rarity }: StockFilter) => query.trim() !== '' || stock !== 'all' || rarity !== 'all'

/** Whoever refills what is sold out, or buys the last one, keeps the line in sight, and with it the focus. */
function matching(lines: readonly StockLine[], filter: StockFilter, handled: readonly string[]): readonly StockLine[] {
  // Without a filter the same array goes back, uncopied. With one, a handled line passes before
  // any test, and the others have to pass all three: stock, rarity and text.
  if (!isNarrow(filter)) return lines
  const { query, stock, rarity } = filter
  const match = matcher(query)
  return lines.filter(
    (line) =>
      handled.includes(line.id) ||
      (stockFits[stock](line) &&
        (rarity === 'all' || line.rarity === rarity) &&
        match(line.name, line.notes, line.category)),
  )
}

/**
 * Quantities of null, 0, 3 and 2 give 4 item types, 5 units, 1 unlimited and 1 sold out. Unlimited
 * lines add nothing to the units.
 */
function totalsOf(lines: readonly StockLine[]) {
  let [units, unlimited, soldOut] = [0, 0, 0]
  for (const { quantity } of lines) {
    if (quantity === null) unlimited += 1
    else if (quantity === 0) soldOut += 1
    else units += quantity
  }
  // The keys are the labels that StockTotals prints, in this order.
  return { 'Item types': lines.length, 'Units on hand': units, 'Unlimited lines': unlimited, 'Sold out': soldOut }
}

/** All that the shop has, whatever is filtered: like the last line of a page in a cash book. */
function StockTotals({ lines }: { lines: readonly StockLine[] }) {
  const totals = useMemo(() => totalsOf(lines), [lines])
  return (
    <dl className="tally" aria-label="Shop inventory totals">
      {Object.entries(totals).map(([label, count]) => (
        <FactRow key={label} label={label}>
          {formatCount(count)}
        </FactRow>
      ))}
    </dl>
  )
}
