import { createFileRoute } from '@tanstack/react-router'
import { HomePage } from '#desk/home-page.tsx'
import { homeSearch } from '../route-search.ts'

export const Route = createFileRoute('/')({ validateSearch: homeSearch, component: HomePage })
