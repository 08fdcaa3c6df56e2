import { createFileRoute } from '@tanstack/react-router'
import { PartyScreen, type PartySections } from '#party/party-screen.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { partySearch } from '../route-search.ts'

const sections: PartySections = {
  pool: lazyPart(async () => (await import('#treasure/pool/pool-section.tsx')).PoolSection),
  fairness: lazyPart(async () => (await import('#treasure/fairness/fairness-section.tsx')).FairnessSection),
}

export const Route = createFileRoute('/party')({
  validateSearch: partySearch,
  component: () => <PartyScreen sections={sections} />,
})
