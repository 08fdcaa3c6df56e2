import type { ShopSlots } from '#market/shop/shop-slots.ts'
import { ButtonPlace, lazyPart } from '#ui/lazy-part.tsx'
import { ServiceProvidersSection } from '#world/services/services-section.tsx'

/** What the application puts on the page of a shop. */
export const shopSlots: ShopSlots = {
  Share: lazyPart(async () => (await import('#market/shop-sheet/share-shop-sheet.tsx')).ShareShopSheet, ButtonPlace),
  Editor: lazyPart(async () => (await import('#market/editor/shop-editor.tsx')).ShopEditor),
  services: [
    ServiceProvidersSection,
    lazyPart(async () => (await import('#world/forge/smith-services.tsx')).SmithServices),
  ],
}
