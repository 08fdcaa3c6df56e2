import { createFileRoute } from '@tanstack/react-router'
import { ShopPage } from '#market/shop/shop-page.tsx'
import { shopSearch } from '../route-search.ts'
import { shopSlots } from '../shop-slots.ts'

export const Route = createFileRoute('/shop/$shopId')({
  validateSearch: shopSearch,
  component: () => <ShopPage slots={shopSlots} />,
})
