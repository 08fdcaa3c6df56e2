import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { quotePurchase } from '#model/rules/market/quote-purchase.ts'
import { negotiatorFor } from '#model/rules/prices/negotiator.ts'
import type { PriceBreakdown } from '#model/rules/prices/price-breakdown.ts'
import { rulesAtRates, shopRates, shopRules } from '#model/rules/prices/shop-rules.ts'

interface PurchaseOffer {
  price?: PriceBreakdown
  /** Why there is no price. */
  fault: string
  /** What the payer lacks, as a sentence. */
  lack: string
}

export const noOffer: PurchaseOffer = { fault: '', lack: '' }

/**
 * What some of a line cost a purse now: the very price that the purchase charges. What each market event does to it is
 * worked out only to be read: with hundreds of them, all rows in sight would do so after each purchase.
 */
export function offerOf(
  table: CampaignTable,
  line: StockLine,
  payerId: string,
  quantity = 1,
  isExplained = false,
): PurchaseOffer {
  const shop = findById(table.shops, line.shopId)
  const payer = findById(table.purses, payerId)
  if (!shop) return noOffer
  const negotiator = negotiatorFor(payer, table.sheets)
  const rules = shopRules(table, shop)
  const price = attempt(() =>
    quotePurchase(table, { shop, line, quantity, negotiator }, isExplained ? rules : rulesAtRates(shopRates(rules))),
  )
  if (typeof price === 'string') return { fault: price, lack: '' }
  const missing = payer ? price.total - coinsToCopper(payer.coins) : 0
  const lack = missing > 0 ? `${payer?.name} is ${formatCopper(missing)} short.` : ''
  return {
    price,
    fault: '',
    lack: payer ? lack : table.purses.length > 0 ? 'Choose who pays.' : 'Nobody is here to pay.',
  }
}

/** Why this many can't be bought, or sold, if so. */
export function quantityFault({ quantity: left }: Pick<StockLine, 'quantity'>, quantity: number | undefined): string {
  if (quantity === undefined) return 'Choose a whole quantity of at least one.'
  if (left === null || left >= quantity) return ''
  return left === 0 ? 'Sold out.' : `Only ${left} left.`
}

/** What stands under a line's name. */
export function factsOf({ quantity }: StockLine, price: PriceBreakdown | undefined): string[] {
  const { copper: discount, percent } = price?.factors.find(({ key }) => key === 'charisma') ?? {}
  return [
    discount && percent && `${-percent}% off`,
    price && discount && `was ${formatCopper(price.unit - discount)}`,
    quantity !== null && `${quantity} left`,
  ].filter((fact) => typeof fact === 'string')
}
