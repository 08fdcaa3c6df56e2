import type { ComponentType } from 'react'
import type { Shop } from '#model/records/shops/shop.ts'

export interface ShopEditorProps {
  shop: Shop
  /** Whether what was typed would be lost. */
  onDirty: (dirty: boolean) => void
  /** Where the shop is on the maps can be seen and changed here. */
  showsMaps: boolean
  onRemoved: () => void
}

export interface ShareProps {
  shop: Shop
  /** Something typed about the shop or its goods isn't saved yet. */
  isDirty: boolean
}

/** What other parts of the application put on a shop's page; without its part, a place stays empty. */
export interface ShopSlots {
  /** Shares the prices: an action in the head. */
  Share?: ComponentType<ShareProps>
  /** What the shop does for whoever pays, besides selling goods. */
  services?: readonly ComponentType<{ shop: Shop; payerId: string }>[]
  /** The DM's other view of the shop. */
  Editor?: ComponentType<ShopEditorProps>
}
