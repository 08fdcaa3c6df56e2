import { withEnglishCoins } from '#model/base/money/read-money.ts'
import type { Rarity } from '#model/records/shops/stock-line.ts'
import type { MarketCategory } from '#model/records/trade/market-category.ts'
import { rarityForPrice } from '../rarity-for-price.ts'
import type { ReadArticle } from './extract-book-names.ts'
import { findPriceMentions, joinPriceLines, type PriceMention } from './find-price-mentions.ts'
import { itemCategory } from './item-category.ts'
import { cleanItemName, isItemCandidate } from './item-names.ts'

/** Something that a book seems to sell, for the DM to look at. */
export interface ItemCandidate extends PriceMention {
  category: MarketCategory
  rarity: Rarity
  /** The article and its pages. */
  source: string
  /** The book has the same name at another price as well. */
  conflict: boolean
}

export const mostItems = 200

/** What isn't `there` yet comes first where a book has more than can be looked through: the next reading brings the rest. */
export function extractBookItems(
  articles: readonly ReadArticle[],
  there: readonly { name: string }[] = [],
): ItemCandidate[] {
  const found = articles.flatMap((article) =>
    findPriceMentions(joinPriceLines(withEnglishCoins(article.text))).map((mention) => ({
      ...mention,
      name: cleanItemName(mention.name),
      source: sourceOf(article),
    })),
  )
  const items = dedupeItems(found.filter(({ name, quote }) => isItemCandidate(name, quote)))
  if (items.length <= mostItems) return items
  const known = new Set(there.map(({ name }) => name.toLowerCase()))
  const isKnown = ({ name }: ItemCandidate) => Number(known.has(name.toLowerCase()))
  return items.toSorted((a, b) => isKnown(a) - isKnown(b)).slice(0, mostItems)
}

function sourceOf({ title, text, pageStart, pageEnd = pageStart }: ReadArticle): string {
  const pages = pageStart !== undefined && `p. ${pageStart}${pageEnd === pageStart ? '' : `–${pageEnd}`}`
  // Without a heading, an article is called after its first line, which says nothing of the others.
  const isNamed = !pages || !text.startsWith(title.replace(/…$/, ''))
  return [isNamed && title, pages].filter(Boolean).join(' · ')
}

/** Each name once at each price, with the shortest passage that tells it. */
function dedupeItems(found: readonly (PriceMention & { source: string })[]): ItemCandidate[] {
  const kept = new Map<string, (typeof found)[number]>()
  const prices = new Map<string, Set<number>>()
  for (const item of found) {
    const name = item.name.toLowerCase()
    const key = `${item.copper} ${name}`
    const known = kept.get(key)
    if (!known || item.quote.length < known.quote.length) kept.set(key, item)
    prices.set(name, (prices.get(name) ?? new Set()).add(item.copper))
  }
  return [...kept.values()].map((item) => ({
    ...item,
    category: itemCategory(item.name),
    rarity: rarityForPrice(item.copper),
    conflict: (prices.get(item.name.toLowerCase())?.size ?? 0) > 1,
  }))
}
