import { copperToDollars, formatCopper } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { marketCategoryOptions, optionLabel, rarityOptions, wealthOptions } from '#model/records/option-lists.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { quotePurchase } from '#model/rules/market/quote-purchase.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { sampleShopNotes } from '#storage/rules/sample-campaign.ts'

export interface PriceListOptions {
  /** The campaign as whoever gets the list may see it. */
  table: CampaignTable
  shop: Shop
  /** Whether prices tell what they would be today. */
  showDollars: boolean
}

const between = '  ·  '

/** Whose shop it is, how it trades, and what there is to know about it. */
export function shopTerms({ keeper, place, category, wealth, buyRate, notes }: Shop) {
  return {
    owner: [keeper, place].filter(Boolean).join(between),
    kind: `${optionLabel(marketCategoryOptions, category)}${between}${optionLabel(wealthOptions, wealth)} shop`,
    terms: `Asking prices. 10 cp = 1 sp, 10 sp = 1 gp, and 10 gp = 1 pp. The shop pays ${Math.round(buyRate * 100)}% when buying from you. Charisma takes 1% off what you pay for each point above 10, up to 20%.`,
    notes: notes === sampleShopNotes ? '' : notes.trim(),
  }
}

export interface GoodForSale {
  id: string
  name: string
  price: string
  details: string
}

/** What a shop's price list has, by name. */
export function goodsForSale(options: PriceListOptions): GoodForSale[] {
  return stockOfShop(options.table.stock, options.shop.id)
    .toSorted((a, b) => compareNames(a.name, b.name))
    .map((line) => ({
      id: line.id,
      name: line.name || 'Good',
      price: priceText(line, options),
      details: detailsText(line),
    }))
}

/** What anybody is asked at the counter today, before they negotiate; empty where no purse could hold it. */
function priceText(line: StockLine, { table, shop, showDollars }: PriceListOptions): string {
  const quote = attempt(() => quotePurchase(table, { shop, line }))
  if (typeof quote === 'string') return ''
  const price = formatCopper(quote.unit)
  return showDollars ? `${price}  (about ${copperToDollars(quote.unit, table.realm.gpDollars)} modern)` : price
}

/** What is known of a line of stock besides its price; of the commonest kind there is nothing to say. */
function detailsText({ rarity, quantity, notes }: StockLine): string {
  const note = notes.trim()
  if (rarity === 'common' && quantity === null && !note) return ''
  const supply = quantity === null ? 'Always' : quantity <= 0 ? 'Sold out' : `${quantity} on hand`
  return [rarity === 'common' ? '' : optionLabel(rarityOptions, rarity), supply, note].filter(Boolean).join(between)
}
