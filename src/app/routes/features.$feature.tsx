import { createFileRoute } from '@tanstack/react-router'
import { featureSearch } from '../route-search.ts'
import { UnbuiltScreen } from '../unbuilt-screen.tsx'

export const Route = createFileRoute('/features/$feature')({ validateSearch: featureSearch, component: UnbuiltScreen })
