import { copperToDollars, formatCopper } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { marketCategoryOptions, optionLabel, rarityOptions, wealthOptions } from '#model/records/option-lists.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { quotePurchase } from '#model/rules/market/quote-purchase.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { compareNames } from '#platform/compare-names.ts'
import { sampleShopNotes } from '#storage/rules/sample-campaign.ts'
import { paperRoom, SheetPages, sheetLeft, sheetRight, sheetWidth } from './sheet-pages.ts'
import { printableText, printedWidth, wrapSheetText } from './sheet-text.ts'

export interface ShopSheetOptions {
  /** The campaign as whoever gets the list may see it. */
  table: CampaignTable
  shop: Shop
  /** The day that is printed on it: today, unless it says otherwise. */
  issued?: Date
  /** Whether prices tell what they would be today. */
  showDollars: boolean
}

const days = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short', year: 'numeric' })
const between = '  ·  '

/** Draws a shop's price list; gives the operators of each page. */
export function ShopSheetLayout(options: ShopSheetOptions): string[] {
  const title = options.shop.name || 'Shop'
  const pages = new SheetPages(title)
  pages.write(unlessTooWide(title, 22, true), { size: 22, isBold: true })
  pages.skip(6)
  pages.heavyRule()
  pages.skip(14)
  drawTerms(pages, options.shop)
  pages.skip(16)
  pages.write(['For sale'], { size: 12, isBold: true })
  pages.skip(8)
  const stock = stockOfShop(options.table.stock, options.shop.id).toSorted((a, b) => compareNames(a.name, b.name))
  if (stock.length === 0) pages.write(['No items.'], { size: 11, isMuted: true })
  for (const line of stock) drawStockLine(pages, line, options)
  return pages.finish(days.format(options.issued))
}

/** Whose shop it is, how it trades, and what there is to know about it. */
function drawTerms(pages: SheetPages, shop: Shop): void {
  const owner = [shop.keeper, shop.place].filter(Boolean).join(between)
  if (owner) {
    pages.write(unlessTooWide(owner, 11), { size: 11, isMuted: true })
    pages.skip(4)
  }
  const kind = optionLabel(marketCategoryOptions, shop.category)
  pages.write([`${kind}${between}${optionLabel(wealthOptions, shop.wealth)} shop`], { size: 11, isMuted: true })
  pages.skip(8)
  const terms = `Asking prices. 10 cp = 1 sp, 10 sp = 1 gp, and 10 gp = 1 pp. The shop pays ${Math.round(shop.buyRate * 100)}% when buying from you.`
  pages.write(wrapSheetText(terms, sheetWidth, 11), { size: 11, isMuted: true })
  if (shop.notes.trim() && shop.notes !== sampleShopNotes) {
    pages.skip(6)
    pages.write(wrapSheetText(shop.notes, sheetWidth, 11, paperRoom), { size: 11 })
  }
}

function drawStockLine(pages: SheetPages, line: StockLine, options: ShopSheetOptions): void {
  const price = sheetPriceText(line, options)
  const priceWidth = printedWidth(price, 11)
  const nameWidth = sheetWidth - priceWidth - 16
  const title = wrapSheetText(line.name || 'Good', nameWidth, 11, sheetWidth - priceWidth - 4)
  const details = sheetLineDetails(line)
  const detailLines = details ? unlessTooWide(details, 9) : []
  pages.keepTogether(15 * title.length + (details ? 1 + 13 * detailLines.length : 0) + 10)
  for (const [index, text] of title.entries()) {
    const name = { text, x: sheetLeft }
    pages.writeRow(index === 0 ? [name, { text: price, x: sheetRight - priceWidth }] : [name], 11)
  }
  pages.write(detailLines, { size: 9, isMuted: true })
  pages.skip(4)
  pages.lightRule()
  pages.skip(8)
}

/** A text that stands on one line, as long as the paper is wide enough for it. */
function unlessTooWide(text: string, size: number, isBold = false): string[] {
  const line = printableText(text)
  return printedWidth(line, size, isBold) <= paperRoom
    ? [line]
    : wrapSheetText(line, sheetWidth, size, paperRoom, isBold)
}

/** What anybody is asked at the counter today, before they negotiate; empty where no purse could hold it. */
function sheetPriceText(line: StockLine, { table, shop, showDollars }: ShopSheetOptions): string {
  const quote = attempt(() => quotePurchase(table, { shop, line }))
  if (typeof quote === 'string') return ''
  const price = formatCopper(quote.unit)
  return showDollars ? `${price}  (about ${copperToDollars(quote.unit, table.realm.gpDollars)} modern)` : price
}

/** What is known of a line of stock besides its price; of the commonest kind there is nothing to say. */
function sheetLineDetails({ rarity, quantity, notes }: StockLine): string {
  const note = notes.trim()
  if (rarity === 'common' && quantity === null && !note) return ''
  const supply = quantity === null ? 'Always' : quantity <= 0 ? 'Sold out' : `${quantity} on hand`
  return [rarity === 'common' ? '' : optionLabel(rarityOptions, rarity), supply, note].filter(Boolean).join(between)
}
