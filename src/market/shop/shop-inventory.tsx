/*
 * Lists one shop's stock for the counter. The lines come from the ledger, useShelves narrows them
 * and remembers which were in hand, and LongList draws a BuyRow for each that is shown, with the
 * line taken last as the active one.
 */
import type { ReactNode } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { useChanged } from '#platform/use-changed.ts'
import { LongList } from '#ui/lists/long-list.tsx'
import { useShelves } from './use-shelves.tsx'
import { BuyRow, type Counter } from './buy-row.tsx'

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
  // The shared empty array stands in while the ledger gives no value.
  const lines = byName(useLedgerValue(({ stock }) => stockOfShop(stock, shopId)) ?? none)
  const { shown, tools, totals, handled, take, letGo } = useShelves(lines)
  // Compared with undefined because an empty name still means a sale to a character. Switching
  // between the two ways of trading lets go of the handled lines, so no row stays active from the
  // other one.
  const isSale = counter.sellTo !== undefined
  if (useChanged(isSale)) letGo()

  return (
    <section className="shop-stock" aria-labelledby="shop-inventory">
      <div className="section-head">
        <h2 className="heading" id="shop-inventory">
          Shop inventory
        </h2>
        {ways}
      </div>
      {tools}
      {shown.length === 0 ? (
        <p className="hint py-4">{lines.length > 0 ? 'No items match these filters.' : 'This shop has no items.'}</p>
      ) : (
        <LongList items={shown} keyOf={idOf} rowHeight={57} label="Shop items" keep={handled}>
          {(line) => <BuyRow line={line} counter={counter} isActive={line.id === handled.at(-1)} onActivate={take} />}
        </LongList>
      )}
      {totals}
    </section>
  )
}
