import { createFileRoute } from '@tanstack/react-router'
import { partySearch } from '../route-search.ts'
import { UnbuiltScreen } from '../unbuilt-screen.tsx'

export const Route = createFileRoute('/party')({ validateSearch: partySearch, component: UnbuiltScreen })
