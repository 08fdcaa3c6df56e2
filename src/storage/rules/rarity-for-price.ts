import type { Rarity } from '#model/records/shops/stock-line.ts'

/** How rare a good of unknown rarity is taken to be. */
export function rarityForPrice(copper: number): Rarity {
  if (copper >= 50_000) return 'magic'
  if (copper >= 5000) return 'rare'
  return copper >= 400 ? 'uncommon' : 'common'
}
