/*
 * Finds the next single step that brings the party, a shop and an NPC together in one place.
 * openForBusiness checks the obstacles in a fixed order and returns a command for the first one it
 * meets. It only reads the table, so the caller has to apply the command and ask again to get
 * further.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { serviceProviderKinds } from '../../records/places/service-kinds.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { pendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { journeyUnderWay } from '../../rules/travel/journeys.ts'
import { groupPlace } from '../../rules/party/party-groups.ts'
import type { CommandMaker } from './command-maker.ts'
import { ownPlaces } from './place-commands.ts'

/** Where random services are given, and by whom: always the same, or the party would hardly ever meet anybody there. */
export function someBusiness(table: CampaignTable): { shopId: string; npcId: string } {
  // The first NPC with the prefix that the npc-create maker gives; 'nobody' until there is one.
  const npc = readWorld(table.journal.world).npcs.find(({ id }) => id.startsWith('npc-'))
  return { shopId: 'shop', npcId: npc?.id ?? 'nobody' }
}

/**
 * The kinds of command that openForBusiness can return.
 */
export type OpeningKind =
  | 'downtime-cancel'
  | 'downtime-apply'
  | 'party-journey'
  | 'party-location'
  | 'shop-schedule'
  | 'shop-location'
  | 'npc-save'

/** What the DM does next so that the party finds somebody at work there; nothing in particular once it is so. */
export const openForBusiness: CommandMaker<OpeningKind> = (table, chance) => {
  const { shopId, npcId } = someBusiness(table)
  const pending = pendingDowntime(table)
  // Downtime comes first, and is cancelled or applied with equal chance.
  if (pending)
    return chance.below(2)
      ? { kind: 'downtime-cancel', downtimeId: pending.id }
      : { kind: 'downtime-apply', downtimeId: pending.id, endSession: false }
  const journey = journeyUnderWay(table, mainGroupId)
  if (journey)
    return { kind: 'party-journey', journeyId: journey.id, before: journey, journey: { ...journey, status: 'stopped' } }
  const { locationId, position } = groupPlace(table, mainGroupId)
  // A party without a place, or standing at a point on a map, is sent to the first place made
  // here. Past this check locationId is not null, and the shop and the NPC are both moved to it.
  if (locationId === null || position) {
    const seen = { before: locationId, beforePosition: position && canonicalJson(position) }
    return { kind: 'party-location', ...seen, locationId: ownPlaces(table)[0]?.id ?? 'nowhere' }
  }
  const shop = table.shops.find(({ id }) => id === shopId)
  if (shop?.closed) {
    // A cycle of one day whose single day is open, so the shop has no closing day.
    const always = { cycleDays: 1, openDays: [0], restockEveryDays: 0, restockQuantity: 1, lastRestockDay: 0 }
    return { kind: 'shop-schedule', shopId, schedule: always }
  }
  if (shop?.locationId !== locationId) {
    const before = { locationId: shop?.locationId ?? null, image: shop?.image ?? null }
    return { kind: 'shop-location', shopId, before, locationId, image: null }
  }
  // Reached once the other checks pass, and then sent each time, even if the NPC is already there.
  // The spread keeps the rest of the record while place, visibility and services are overridden.
  const npc = readWorld(table.journal.world).npcs.find(({ id }) => id === npcId)
  const trades = { barterAllowed: true, controllerPurseId: null }
  const works = { ...trades, blacksmithServices: true, services: [...serviceProviderKinds] }
  return { kind: 'npc-save', before: npc, npc: { ...npc, locationId, visible: true, ...works } }
}
