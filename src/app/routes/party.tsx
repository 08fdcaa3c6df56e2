import { createFileRoute } from '@tanstack/react-router'
import { lazy } from 'react'
import { PartyScreen, type PartySections } from '#party/party-screen.tsx'
import { partySearch } from '../route-search.ts'

const sections: PartySections = {
  pool: lazy(async () => ({ default: (await import('#treasure/pool/pool-section.tsx')).PoolSection })),
  fairness: lazy(async () => ({
    default: (await import('#treasure/fairness/fairness-section.tsx')).FairnessSection,
  })),
}

export const Route = createFileRoute('/party')({
  validateSearch: partySearch,
  component: () => <PartyScreen sections={sections} />,
})
