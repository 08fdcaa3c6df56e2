import { createFileRoute } from '@tanstack/react-router'
import { NewShopScreen } from '#market/composer/new-shop-screen.tsx'
import { MarketScreen } from '#market/market-screen.tsx'
import { marketSlots } from '../market-slots.ts'
import { marketSearch } from '../route-search.ts'

export const Route = createFileRoute('/market')({
  validateSearch: marketSearch,
  component: function Market() {
    const { book, create } = Route.useSearch()
    return create ? <NewShopScreen /> : <MarketScreen slots={marketSlots} bookId={book} />
  },
})
