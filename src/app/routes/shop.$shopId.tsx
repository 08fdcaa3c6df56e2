import { createFileRoute } from '@tanstack/react-router'
import { shopSearch } from '../route-search.ts'
import { UnbuiltScreen } from '../unbuilt-screen.tsx'

export const Route = createFileRoute('/shop/$shopId')({ validateSearch: shopSearch, component: UnbuiltScreen })
