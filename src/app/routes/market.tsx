import { createFileRoute } from '@tanstack/react-router'
import { marketSearch } from '../route-search.ts'
import { UnbuiltScreen } from '../unbuilt-screen.tsx'

export const Route = createFileRoute('/market')({ validateSearch: marketSearch, component: UnbuiltScreen })
