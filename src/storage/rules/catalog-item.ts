import type { ShopCategory } from '#model/records/shops/shop.ts'
import type { Rarity } from '#model/records/shops/stock-line.ts'

/** A good that the DM can put into shops. */
export interface CatalogItem {
  id: string
  name: string
  category: ShopCategory
  rarity: Rarity
  baseCopper: number
  notes: string
  /** Where it came from: `stock` is what every campaign begins with. */
  origin: 'hand' | 'pdf' | 'open5e' | 'stock'
  service: boolean
}
