import { createFileRoute } from '@tanstack/react-router'
import { charactersSearch } from '../route-search.ts'
import { UnbuiltScreen } from '../unbuilt-screen.tsx'

export const Route = createFileRoute('/characters')({ validateSearch: charactersSearch, component: UnbuiltScreen })
