import { createFileRoute } from '@tanstack/react-router'
import { StartPage } from '../../desk/start-page.tsx'
import { homeSearch } from '../route-search.ts'

export const Route = createFileRoute('/')({ validateSearch: homeSearch, component: StartPage })
