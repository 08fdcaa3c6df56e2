import { lazy } from 'react'
import type { ShopSlots } from '#market/shop/shop-slots.ts'
import { ServiceProvidersSection } from '#world/services/services-section.tsx'

/** What the application puts on the page of a shop. */
export const shopSlots: ShopSlots = {
  Share: lazy(async () => ({ default: (await import('#market/shop-sheet/share-shop-sheet.tsx')).ShareShopSheet })),
  Editor: lazy(async () => ({ default: (await import('#market/editor/shop-editor.tsx')).ShopEditor })),
  services: [
    ServiceProvidersSection,
    lazy(async () => ({ default: (await import('#world/forge/smith-services.tsx')).SmithServices })),
  ],
}
