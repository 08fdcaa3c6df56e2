import { copperToDollars, formatCopper } from '#model/base/money/money-text.ts'
import { marketCategoryOptions, optionLabel, rarityOptions, wealthOptions } from '#model/records/option-lists.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { paperRoom, SheetPages, sheetLeft, sheetRight, sheetWidth } from './sheet-pages.ts'
import { estimatedWidth, printedWidth, wrapSheetText } from './sheet-text.ts'

export interface ShopSheetOptions {
  shop: Shop
  /** All that the shop has, sold out or not. */
  lines: readonly StockLine[]
  /** The day that is printed on it: today, unless it says otherwise. */
  issued?: Date
  /** Whether prices tell what they would be today. */
  showDollars: boolean
  gpDollars: number
}

const names = new Intl.Collator()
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
  const stock = options.lines.toSorted((a, b) => names.compare(a.name, b.name))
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
  if (shop.notes.trim()) {
    pages.skip(6)
    pages.write(wrapSheetText(shop.notes, sheetWidth, 11, paperRoom), { size: 11 })
  }
}

function drawStockLine(pages: SheetPages, line: StockLine, options: ShopSheetOptions): void {
  const price = sheetPriceText(Math.max(0, Math.round(line.copper * options.shop.sellRate)), options)
  const priceWidth = estimatedWidth(price, 11)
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
  const line = text.replace(/[\t\n\v\f\r]+/g, ' ')
  return printedWidth(line, size, isBold) <= paperRoom
    ? [line]
    : wrapSheetText(line, sheetWidth, size, paperRoom, isBold)
}

export function sheetPriceText(
  copper: number,
  { showDollars, gpDollars }: Pick<ShopSheetOptions, 'showDollars' | 'gpDollars'>,
): string {
  const price = formatCopper(copper)
  const text = showDollars ? `${price}  (about ${copperToDollars(copper, gpDollars)} modern)` : price
  // The fonts have no minus sign.
  return text.replaceAll('\u2212', '-')
}

/** What is known of a line of stock besides its price; of the commonest kind there is nothing to say. */
export function sheetLineDetails({ rarity, quantity, notes }: StockLine): string {
  const note = notes.trim()
  if (rarity === 'common' && quantity === null && !note) return ''
  const supply = quantity === null ? 'Always' : quantity <= 0 ? 'Sold out' : `${quantity} on hand`
  return [rarity === 'common' ? '' : optionLabel(rarityOptions, rarity), supply, note].filter(Boolean).join(between)
}
