/*
 * Lays out a shop's price list on `SheetPages` and returns one string of drawing operators for
 * each page. The calls must stay in the order of the paper, because each one moves the same
 * position further down. Text is broken into lines here, as `write` only starts new pages and
 * doesn't wrap. `finish` comes last, since the footers need the final number of pages.
 */
import type { Shop } from '#model/records/shops/shop.ts'
import { type GoodForSale, goodsForSale, type PriceListOptions, shopTerms } from './price-list.ts'
import { paperRoom, SheetPages, sheetLeft, sheetRight, sheetWidth } from './sheet-pages.ts'
import { printableText, printedWidth, wrapSheetText } from './sheet-text.ts'

export interface ShopSheetOptions extends PriceListOptions {
  /** The day that is printed on it: today, unless it says otherwise. */
  issued?: Date
}

const days = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short', year: 'numeric' })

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
  const goods = goodsForSale(options)
  if (goods.length === 0) pages.write(['No items.'], { size: 11, isMuted: true })
  for (const good of goods) drawGood(pages, good)
  // An undefined `issued` makes `format` use the present day.
  return pages.finish(days.format(options.issued))
}

function drawTerms(pages: SheetPages, shop: Shop): void {
  const { owner, kind, terms, notes } = shopTerms(shop)
  // With neither keeper nor place, the line and its gap are both left out.
  if (owner) {
    pages.write(unlessTooWide(owner, 11), { size: 11, isMuted: true })
    pages.skip(4)
  }
  pages.write([kind], { size: 11, isMuted: true })
  pages.skip(8)
  pages.write(wrapSheetText(terms, sheetWidth, 11), { size: 11, isMuted: true })
  if (notes) {
    pages.skip(6)
    pages.write(wrapSheetText(notes, sheetWidth, 11, paperRoom), { size: 11 })
  }
}

function drawGood(pages: SheetPages, { name, price, details }: GoodForSale): void {
  // Measured first, because the price is set flush right and the name gets what remains. "4 cp" is
  // about 20.8 points wide: it starts at 537.2, and the name is wrapped for about 467.2.
  const priceWidth = printedWidth(price, 11)
  const nameWidth = sheetWidth - priceWidth - 16
  const title = wrapSheetText(name, nameWidth, 11, sheetWidth - priceWidth - 4)
  const detailLines = details ? unlessTooWide(details, 9) : []
  pages.keepTogether(15 * title.length + (details ? 1 + 13 * detailLines.length : 0) + 10)
  for (const [index, text] of title.entries()) {
    const piece = { text, x: sheetLeft }
    // The price stands beside the first line of the name only.
    pages.writeRow(index === 0 ? [piece, { text: price, x: sheetRight - priceWidth }] : [piece], 11)
  }
  pages.write(detailLines, { size: 9, isMuted: true })
  pages.skip(4)
  pages.lightRule()
  pages.skip(8)
}

/** A text that stands on one line, as long as the paper is wide enough for it. */
function unlessTooWide(text: string, size: number, isBold = false): string[] {
  // Measured after letters are replaced, since that can change the length: "≠" becomes "!=".
  const line = printableText(text)
  return printedWidth(line, size, isBold) <= paperRoom
    ? [line]
    : wrapSheetText(line, sheetWidth, size, paperRoom, isBold)
}
