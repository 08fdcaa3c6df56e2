/*
 * Draws one row of the sale: a checkbox with the item's value and the shop's offer, and a number
 * field once a stack of several is ticked. It keeps no state: `count` comes from the parent and
 * changes go back through `onCount`, where ticking means the whole stack and unticking means 0.
 */
import { useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { shopKeeperName } from '#model/rules/market/merchant-purse.ts'
import { quoteSaleToShop } from '#model/rules/market/quote-sale.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'

interface SaleItemProps {
  table: CampaignTable
  holding: Holding
  /** What it is called among the others. */
  name: string
  shop: Shop | undefined
  /** How many are chosen. */
  count: number
  onCount: (count: number) => void
}

/**
 * Five arrows read "Arrow ×5"; a single one has no count.
 */
export function lotText({ quantity, pool }: Holding, name: string): string {
  return `${name}${quantity > 1 ? ` ×${quantity}` : ''}${pool ? ' · in the pool' : ''}`
}

/** One item of a sale, and what the shop pays for it. */
export function SaleItem({ table, holding, name, shop, count, onCount }: SaleItemProps) {
  const { role } = useSeat()
  const { unitCopper } = toldHolding(holding)
  const { id, quantity } = holding
  // An unticked row still shows an offer, for the whole stack: with 5 arrows that is 5, and once 2
  // are chosen it is 2.
  const sold = count || quantity || 1
  const quote = shop && attempt(() => quoteSaleToShop(table, { holding, shop, role, quantity: sold }))
  // A refusal comes back from `attempt` as text. The row then leaves out the offer and its
  // warning, and shows the value alone.
  const priced = quote && typeof quote !== 'string' ? quote : undefined
  const isChosen = count > 0
  // Parts that don't apply are falsy here and are filtered out before the hint is joined.
  const price = [
    `${quantity > 1 ? `${quantity} × ` : ''}${formatCopper(unitCopper ?? 0)} value`,
    priced && `${shop?.name} pays ${formatCopper(priced.unit * sold)}`,
    shop?.merchantAffords?.[id] === 'none' && `${shopKeeperName(shop)} can't afford this`,
  ]
  return (
    <div className="flex flex-wrap items-center gap-x-4">
      <CheckboxRow
        className="min-w-0 flex-1"
        aria-label={`Sell ${name}`}
        label={lotText(holding, name)}
        hint={[price.filter(Boolean).join(' · '), priced?.warning].filter(Boolean).join('. ')}
        checked={isChosen}
        onChange={(isTicked) => onCount(isTicked ? quantity : 0)}
      />
      {isChosen && quantity > 1 && (
        <NumberInput
          className="input--count"
          aria-label={`How many ${name} to sell`}
          min={1}
          max={quantity}
          value={count}
          onChange={onCount}
        />
      )}
    </div>
  )
}
