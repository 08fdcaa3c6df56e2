import { createFileRoute } from '@tanstack/react-router'
import { MarketScreen } from '../../market/market-screen.tsx'
import { marketSlots } from '../market-slots.ts'
import { marketSearch } from '../route-search.ts'

export const Route = createFileRoute('/market')({
  validateSearch: marketSearch,
  component: function Market() {
    return <MarketScreen slots={marketSlots} bookId={Route.useSearch().book} />
  },
})
