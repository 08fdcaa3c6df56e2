import type { Shop } from '../../records/shops/shop.ts'

/** The shops that trade now; for a player, those of the seat. */
export function openShops(shops: readonly Shop[], shopIds?: readonly string[]): Shop[] {
  return shops.filter(({ id, closed }) => !closed && (!shopIds || shopIds.includes(id)))
}
