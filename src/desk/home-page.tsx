/*
 * Chooses the first screen by role: the DM gets the Desk, and a player gets the home, overview or
 * character view that the address asks for. The player's screens are loaded on demand, while the
 * Desk comes with this module. Old anchors are redirected for both roles.
 */
import { useLocation, useRouter } from '@tanstack/react-router'
import { Suspense, useEffect } from 'react'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import type { FeatureId } from '#shell/links/feature-registry.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { DmDesk } from './dm/dm-desk.tsx'

const PlayerHome = lazyPart(async () => (await import('./home/player-home.tsx')).PlayerHome)
const CampaignOverview = lazyPart(async () => (await import('./overview/campaign-overview.tsx')).CampaignOverview)

const CharacterView = lazyPart(async () => (await import('./home/character-view.tsx')).CharacterView)

/** The first screen of an open campaign. */
export function HomePage() {
  const { role } = useSeat()
  const { joined, code } = useRoomLink()
  // An unknown or missing view leads to PlayerHome. The value matters for players alone, since the
  // DM's branch doesn't use Page.
  const view = useLocation({ select: ({ search }) => (search as { view?: string }).view })
  const Page = view === 'overview' ? CampaignOverview : view === 'sheet' ? CharacterView : PlayerHome
  useMovedAnchors(role === 'dm')
  // As the key below, this remounts the Desk when the campaign or its room changes, so no
  // component state is carried from one to the other.
  const scope = `${getActiveCampaignId()}:${joined ? code : 'device'}`
  return (
    <AppShell>
      {role === 'dm' ? (
        <DmDesk key={scope} scope={scope} />
      ) : (
        <Suspense>
          <Page />
        </Suspense>
      )}
    </AppShell>
  )
}

/** Parts of this page that became screens of their own, by the anchors that old links still have. */
const movedAnchors: Partial<Record<string, FeatureId>> = {
  journal: 'journal',
  review: 'review',
  'review-inbox': 'review',
  'campaign-finance': 'downtime',
  'campaign-operations': 'properties',
}

function useMovedAnchors(isDm: boolean): void {
  const router = useRouter()
  const hash = useLocation({ select: (location) => location.hash })
  // The router gives the hash without its "#", as the keys above are written. An empty or unknown
  // one finds nothing, and the effect does nothing.
  const moved = movedAnchors[hash]
  // Players see what became of their requests where they made them.
  const feature = moved === 'review' && !isDm ? 'bank' : moved
  useEffect(() => {
    if (!feature) return
    // Encoded, so that the "?" and "=" of this inner address stay part of the from parameter.
    const from = encodeURIComponent('/?view=overview')
    // Replacing the entry keeps Back from landing on the old anchor, which would redirect again.
    navigateTo(router, `/features/${feature}?from=${from}`, { replace: true })
  }, [router, feature])
}
