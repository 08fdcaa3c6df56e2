import { createFileRoute, Navigate } from '@tanstack/react-router'
import { useSeat } from '#ledger/use-ledger.ts'
import { HomePage } from '../../desk/home-page.tsx'
import { homeSearch } from '../route-search.ts'

export const Route = createFileRoute('/')({ validateSearch: homeSearch, component: Home })

/** A player's own sheet has an address here as well. */
function Home() {
  const { view } = Route.useSearch()
  const { role } = useSeat()
  return view === 'sheet' && role === 'player' ? <Navigate to="/characters" replace /> : <HomePage />
}
