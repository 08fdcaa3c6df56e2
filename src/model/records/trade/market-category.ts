/** What prices know goods by. A shop may also be `mixed`, which is no category of goods. */
export const marketCategories = [
  'provisions',
  'smith',
  'cloth',
  'apothecary',
  'inn',
  'general',
  'curios',
  'stable',
  'scribe',
  'jewels',
] as const

export type MarketCategory = (typeof marketCategories)[number]

export function isMarketCategory(category: string): category is MarketCategory {
  return (marketCategories as readonly string[]).includes(category)
}

/** The category that somebody wrote: "Jewels", as the screens call it, is the same. */
export function marketCategoryOf(written = ''): MarketCategory | undefined {
  const category = written.trim().toLowerCase()
  return isMarketCategory(category) ? category : undefined
}
