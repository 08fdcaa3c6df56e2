/*
 * Decides whether a forge can serve a payer now, and otherwise gives the first obstacle found as a
 * text for the customer.
 */
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { SmithProfile } from '../../records/smithing/smith-profile.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { fromAnywhere } from '../party/group-members.ts'
import { shopVisitable } from '../party/reach.ts'
import { isPresentAt, npcPresentAt } from '../services/presence.ts'
import { restingReason } from '../services/unavailable.ts'

export const forgeClosed = "The smith's shop is closed or unavailable."

/** The shop of a forge, if somebody could be served there. */
export function openForgeShop(table: CampaignTable, shopId: string, payerId: string): Shop | undefined {
  const shop = findById(table.shops, shopId)
  return shop && !shop.closed && shopVisitable(shop, table, fromAnywhere(table, payerId)) ? shop : undefined
}

/** Why a forge takes no commission from somebody now; empty when it does. */
export function smithUnavailableReason(
  table: CampaignTable,
  { shopId, npcId }: Pick<SmithProfile, 'shopId' | 'npcId'>,
  payerId: string,
): string {
  // Rest comes before everything else, so its reason is given even where the shop is closed too.
  const resting = restingReason(table)
  if (resting) return resting
  const shop = openForgeShop(table, shopId, payerId)
  // A shop that doesn't exist, is closed or can't be visited gets one and the same answer, which
  // doesn't tell which it was.
  if (!shop) return forgeClosed
  // An NPC that isn't found is answered like one without these services.
  if (!findById(readWorld(table.journal.world).npcs, npcId)?.blacksmithServices)
    return "The DM has not enabled this NPC's blacksmith services."
  if (!npcPresentAt(table, npcId, shop.locationId)) return 'The smith is not available at this forge.'
  // Asked last, so a payer is sent to the forge only when it is open and the smith is there.
  if (!isPresentAt(table, shop.locationId, payerId))
    return 'Visit the forge with the paying character and materials first.'
  return ''
}
