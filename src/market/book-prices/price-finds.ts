import { formatCopper } from '#model/base/money/money-text.ts'
import { extractBookItems, type ItemCandidate } from '#storage/rules/book-reading/extract-book-items.ts'
import type { PrintedPrice } from '#storage/rules/printed-price.ts'
import { typedPrice } from '../editor/typed-stock.ts'
import type { Find } from './use-finds.ts'

/** A price that a book seems to name. */
export interface PriceFind extends Find, ItemCandidate {
  priceText: string
}

export function findPrices(...book: Parameters<typeof extractBookItems>): PriceFind[] {
  return extractBookItems(...book).map((item) => ({
    ...item,
    id: `${item.name.toLowerCase()}|${item.copper}`,
    on: !item.conflict,
    priceText: formatCopper(item.copper),
  }))
}

/** Leads to the first chosen row that lacks its name or its price: it may be far above the button. */
export function showFaultyFind(): void {
  document.querySelector<HTMLElement>('.price-find [aria-invalid=true]')?.focus()
}

/** What was chosen, as it was corrected, and where it stood; undefined while something lacks its name or its price. */
export function chosenPrices(
  finds: readonly PriceFind[],
  bookTitle = 'a PDF',
): { find: PriceFind; price: PrintedPrice }[] | undefined {
  const chosen = []
  for (const find of finds.filter(({ on }) => on)) {
    const name = find.name.trim()
    const copper = typedPrice(find.priceText)
    if (!name || typeof copper === 'string') return undefined
    chosen.push({ find, price: { name, copper, notes: `Read from ${bookTitle}. ${find.source}\n${find.quote}` } })
  }
  return chosen
}
