/*
 * Wraps the screens and mounts background parts beside them, judged by the seat, the room link and
 * what the campaign's world holds. Each part is loaded lazily, so a device that doesn't need one
 * doesn't fetch it from here.
 */
import type { ReactNode } from 'react'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'

const MapVisibilityPublisher = lazyPart(
  async () => (await import('#maps/sight/map-visibility-publisher.tsx')).MapVisibilityPublisher,
  Nothing,
)

const PlayerDisplayController = lazyPart(
  async () => (await import('#tabletop/display/player-display-controller.tsx')).PlayerDisplayController,
  Nothing,
)

const LeftTokensOffer = lazyPart(
  async () => (await import('#tabletop/groups/left-tokens-offer.tsx')).LeftTokensOffer,
  Nothing,
)

/** What players get to see of the DM's maps is made on the DM's device, whatever screen is open there. */
export function PlayerDisplayHost({ children }: { children: ReactNode }) {
  const { role, openedAt } = useSeat()
  const isDm = role === 'dm'
  // Without a code the empty text keeps the controller's key steady. Another campaign, `openedAt`
  // or code changes that key, and React then mounts a fresh controller instead of carrying over
  // the old state.
  const { code = '', joined } = useRoomLink()
  // Without a room, players take turns at the device that has the maps.
  const hasOriginals = isDm || (!joined && !isGuestSession() && !isPreviewing())
  const hasDisplay = useLedgerValue(({ journal }) => journal.world?.tabletop?.tvEnabled === true)
  const hasScenes = useLedgerValue(({ journal }) => journal.world?.maps.some(({ tabletop }) => tabletop))
  // A campaign without a world gives undefined, and a map with an empty token list doesn't count;
  // either way no offer is shown.
  const hasTokens = useLedgerValue(({ journal }) => journal.world?.maps.some(({ tokens }) => tokens?.length))
  return (
    <>
      {children}
      {isDm && hasTokens && <LeftTokensOffer key={getActiveCampaignId()} />}
      {hasOriginals && hasScenes && <MapVisibilityPublisher />}
      {isDm && hasDisplay && <PlayerDisplayController key={[getActiveCampaignId(), openedAt, code].join(':')} />}
    </>
  )
}
