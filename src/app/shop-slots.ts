import type { ShopSlots } from '../market/shop/shop-slots.ts'

/** What the application puts on the page of a shop. */
export const shopSlots: ShopSlots = {}
