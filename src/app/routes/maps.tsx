import { createFileRoute } from '@tanstack/react-router'
import { mapsSearch } from '../route-search.ts'
import { UnbuiltScreen } from '../unbuilt-screen.tsx'

export const Route = createFileRoute('/maps')({ validateSearch: mapsSearch, component: UnbuiltScreen })
