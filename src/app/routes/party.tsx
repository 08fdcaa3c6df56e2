import { createFileRoute } from '@tanstack/react-router'
import { PartyScreen } from '../../party/party-screen.tsx'
import { partySearch } from '../route-search.ts'

export const Route = createFileRoute('/party')({ validateSearch: partySearch, component: PartyScreen })
