import { ShopContent } from '#market/shop/shop-content.tsx'
import { shopSlots } from './shop-slots.ts'

/** A shop as it stands on a map. */
export function MapShop(props: { shopId: string; onRemoved: () => void }) {
  return <ShopContent {...props} mapStrip={false} slots={shopSlots} />
}
