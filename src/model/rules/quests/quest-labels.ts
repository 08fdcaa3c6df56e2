import { findById } from '../../base/index-of-id.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Quest } from '../../records/quests/quest.ts'
import { readWorld } from '../../records/world/world-state.ts'

/** Who knows of a quest, as the DM or one of them reads it. */
export function questAudienceLabel(
  { purses }: Pick<CampaignTable, 'purses'>,
  { audience }: Pick<Quest, 'audience'>,
  seat: Rights,
): string {
  if (audience.kind === 'none') return 'Draft · only you'
  if (audience.kind === 'party') return 'Party'
  const names = (ids: readonly string[]) => ids.map((id) => findById(purses, id)?.name ?? 'A character').join(', ')
  if (seat.role === 'dm') return names(audience.purseIds)
  // A seat can hold several purses, and its own are folded into the one "You". The seat is taken
  // to belong to the audience; that isn't checked here.
  const others = audience.purseIds.filter((id) => !seat.purseIds.includes(id))
  return others.length > 0 ? `You, ${names(others)}` : 'Only you know this'
}

/** "Docks, Waterdeep". */
export function placeLabel({ journal }: Pick<CampaignTable, 'journal'>, locationId: string | undefined): string {
  // The last two of the chain, turned round: A, B, C becomes "C, B". An empty chain gives an empty
  // text.
  const nearest = locationChain(readMarket(journal.market), locationId).slice(-2).toReversed()
  return nearest.map(({ name }) => name).join(', ')
}

/**
 * Undefined both when no giver is named and when the NPC is gone; the map link relies on this to
 * avoid pointing at a missing NPC.
 */
export function questGiverName(
  { journal }: Pick<CampaignTable, 'journal'>,
  { giverNpcId }: Pick<Quest, 'giverNpcId'>,
): string | undefined {
  return giverNpcId === undefined ? undefined : findById(readWorld(journal.world).npcs, giverNpcId)?.name
}
