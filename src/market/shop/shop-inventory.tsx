import { type ReactNode, useCallback, useDeferredValue, useMemo, useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { formatCount } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { rarities, type Rarity, type StockLine } from '#model/records/shops/stock-line.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FilterLine } from '#ui/lists/filter-line.tsx'
import { FoundCount } from '#ui/lists/found-count.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { matcher } from '#model/base/search.ts'
import { BuyRow, type Counter } from './buy-row.tsx'

interface StockFilter {
  query: string
  stock: keyof typeof stockLabels
  rarity: Rarity | 'all'
}

const stockLabels = { all: 'All stock', available: 'In stock', 'sold-out': 'Sold out', unlimited: 'Unlimited' }
const stockFits: Record<keyof typeof stockLabels, (line: StockLine) => boolean> = {
  all: () => true,
  available: ({ quantity }) => quantity !== 0,
  'sold-out': ({ quantity }) => quantity === 0,
  unlimited: ({ quantity }) => quantity === null,
}

const everything: StockFilter = { query: '', stock: 'all', rarity: 'all' }
const none: readonly never[] = []

const idOf = ({ id }: { id: string }) => id

interface ShopInventoryProps {
  shopId: string
  counter: Counter
  /** Lead past a long stock to what else can be done here. */
  ways: ReactNode
}

/** What is on a shop's shelves, each with its price and the button that buys it. */
export function ShopInventory({ shopId, counter, ways }: ShopInventoryProps) {
  const lines = byName(useLedgerValue(({ stock }) => stockOfShop(stock, shopId)) ?? none)
  const [filter, setFilter] = useState(everything)
  const change = (part: Partial<StockFilter>) => setFilter((last) => ({ ...last, ...part }))
  // Typing stays quick, however long the list is.
  const applied = useDeferredValue(filter)
  const shown = useMemo(() => matching(lines, applied), [lines, applied])
  /** The lines that were in hand, the present one last. */
  const [handled, setHandled] = useState<readonly string[]>(none)
  const take = useCallback(
    (lineId: string) =>
      setHandled((last) => (last.at(-1) === lineId ? last : [...last.filter((id) => id !== lineId), lineId])),
    [],
  )
  const isSale = counter.sellTo !== undefined
  const [wasSale, setWasSale] = useState(isSale)
  if (wasSale !== isSale) {
    setWasSale(isSale)
    setHandled(none)
  }

  return (
    <section className="shop-stock" aria-labelledby="shop-inventory">
      <div className="section-head">
        <h2 className="heading" id="shop-inventory">
          Shop inventory
        </h2>
        {ways}
      </div>
      <FilterLine
        search={
          <SearchField
            label="Search shop inventory"
            placeholder="Search items, categories or notes"
            value={filter.query}
            onChange={(query) => change({ query })}
          />
        }
      >
        <Select
          aria-label="Inventory stock filter"
          options={stockLabels}
          value={filter.stock}
          onChange={(stock) => change({ stock })}
        />
        <Select
          aria-label="Inventory rarity filter"
          options={[
            { value: 'all', label: 'All rarities' },
            ...rarities.map((rarity) => ({ value: rarity, label: rarity.charAt(0).toUpperCase() + rarity.slice(1) })),
          ]}
          value={filter.rarity}
          onChange={(rarity) => change({ rarity })}
        />
      </FilterLine>
      <FoundCount className="read-aloud">
        {formatCount(shown.length)} of {countOf(formatCount(lines.length), 'item type matches', 'item types match')}.
      </FoundCount>
      {shown.length === 0 ? (
        <p className="hint py-4">{lines.length > 0 ? 'No items match these filters.' : 'This shop has no items.'}</p>
      ) : (
        <LongList items={shown} keyOf={idOf} rowHeight={57} label="Shop items" keep={handled}>
          {(line) => <BuyRow line={line} counter={counter} isActive={line.id === handled.at(-1)} onActivate={take} />}
        </LongList>
      )}
      {lines.length > 0 && <Totals lines={lines} />}
    </section>
  )
}

function matching(lines: readonly StockLine[], { query, stock, rarity }: StockFilter): readonly StockLine[] {
  if (query.trim() === '' && stock === 'all' && rarity === 'all') return lines
  const fits = stockFits[stock]
  const match = matcher(query)
  return lines.filter(
    (line) => fits(line) && (rarity === 'all' || line.rarity === rarity) && match(line.name, line.notes, line.category),
  )
}

function totalsOf(lines: readonly StockLine[]) {
  let [units, unlimited, soldOut] = [0, 0, 0]
  for (const { quantity } of lines) {
    if (quantity === null) unlimited += 1
    else if (quantity === 0) soldOut += 1
    else units += quantity
  }
  return { 'Item types': lines.length, 'Units on hand': units, 'Unlimited lines': unlimited, 'Sold out': soldOut }
}

/** All that the shop has, whatever is filtered: like the last line of a page in a cash book. */
function Totals({ lines }: { lines: readonly StockLine[] }) {
  const totals = useMemo(() => totalsOf(lines), [lines])
  return (
    <dl className="tally" aria-label="Shop inventory totals">
      {Object.entries(totals).map(([label, count]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{formatCount(count)}</dd>
        </div>
      ))}
    </dl>
  )
}
