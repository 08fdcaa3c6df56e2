/*
 * Lists the planned lines with the price a customer would pay, under the shop's name, keeper and
 * place as they stand in the form. Prices are worked out row by row while drawing, so moving the
 * selling rate changes the figures without planning the stock again. The list scrolls in a box of
 * its own, which is handed down through a context.
 */
import { type Ref, useMemo, useState } from 'react'
import { Exact } from '#model/base/money/exact.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { PlannedLine } from '#storage/rules/stock-generator.ts'
import { itemCategory } from '#storage/rules/book-reading/item-category.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { LongList } from '#ui/lists/long-list.tsx'
import { ScrollBoxContext } from '#ui/lists/scroll-box.ts'
import { useDollarEstimate } from '#ui/money/use-dollar-estimate.ts'
import { Worth } from '#ui/money/worth.tsx'

interface StockPreviewProps {
  lines: readonly PlannedLine[]
  shop: Pick<Shop, 'name' | 'keeper' | 'place' | 'sellRate'>
  ref: Ref<HTMLElement>
  /** What stands in place of an empty list. */
  empty: string
}

/** What the shop will have on its shelves, at what customers will pay. */
export function StockPreview({ lines, shop, ref, empty }: StockPreviewProps) {
  // State and not a ref: setting it when the box mounts causes another render, which hands the
  // element to the context. A plain ref would leave the context at null until something else
  // rendered.
  const [box, setBox] = useState<HTMLDivElement | null>(null)
  const estimate = useDollarEstimate()
  // The position goes into the key, so two lines called Rope stay apart as "0 Rope" and "4 Rope".
  const rows = useMemo(() => lines.map((line, place) => ({ ...line, key: `${place} ${line.name}` })), [lines])
  return (
    <section ref={ref} aria-labelledby="composer-stock" className="sheet composer-stock" data-tone="paper">
      <h2 id="composer-stock" className="caps hint">
        Stock · {lines.length}
      </h2>
      <p className="heading">{shop.name}</p>
      <p className="small hint">{[shop.keeper, shop.place].filter(Boolean).join(' · ')}</p>
      {lines.length === 0 ? (
        <p className="hint py-4">{empty}</p>
      ) : (
        <ScrollBoxContext value={box}>
          {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- without a pointer, only arrow keys slide it */}
          <div ref={setBox} className="composer-shelf" role="group" tabIndex={0} aria-labelledby="composer-stock">
            <LongList items={rows} keyOf={({ key }) => key} rowHeight={51} label="Planned stock">
              {({ name, category, notes, rarity, quantity, copper }) => {
                // A line of 250 copper at a rate of 1.1 costs 275. The rounded price goes to both
                // the estimate and the coin display, so they rest on one figure; the line's own
                // copper stays as it was.
                const price = Exact.of(copper).times(shop.sellRate).round()
                const modern = estimate(price)
                return (
                  <div className="composer-line">
                    <FantasyIcon entry={{ name, category: category ?? itemCategory(name), notes }} size={28} />
                    <span>
                      {name}
                      <span className="small hint block">
                        {rarity} · {quantity === null ? 'always' : `${quantity} on hand`}
                      </span>
                      {modern && <span className="small hint block">{modern}</span>}
                    </span>
                    <Worth copper={price} ruled className="cash--folds" />
                  </div>
                )
              }}
            </LongList>
          </div>
        </ScrollBoxContext>
      )}
    </section>
  )
}
