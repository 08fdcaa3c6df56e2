import { findById } from '../../../base/index-of-id.ts'
import { emptyCoins } from '../../../base/money/coins.ts'
import { ownsPurse, type Rights } from '../../../records/actor.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { Purse } from '../../../records/characters/purse.ts'
import type { Holding } from '../../../records/items/holding.ts'
import type { BarterTrade, TradeSide } from '../../../records/npcs/barter-trade.ts'
import type { Npc } from '../../../records/npcs/npc.ts'
import { readWorld } from '../../../records/world/world-state.ts'
import { playerAnswersFor } from '../../party/character-placement.ts'
import { seatStandpoints } from '../../party/group-members.ts'
import { isExchangeTreasury } from '../../party/party-funds.ts'
import { controlsNpc, isSpeakerThere, npcPresentForGroups } from '../npc-presence.ts'
import { readLot } from './trade-side.ts'

/** The person of the world to whom a purse belongs. */
export function npcOf(table: CampaignTable, purseId: string): Npc | undefined {
  return findById(table.journal.world?.npcs ?? [], purseId)
}

/** Whether somebody answers for a purse at the barter table. */
export function actsInBarter(table: CampaignTable, seat: Rights, purseId: string): boolean {
  const npc = npcOf(table, purseId)
  return ownsPurse(seat, purseId) || (npc !== undefined && controlsNpc(npc, seat))
}

/** No player has to answer for the party's fund, for a character that the DM runs or hides by now, nor for most of the world. */
export function dmAnswersFor(table: CampaignTable, purseId: string): boolean {
  const npc = npcOf(table, purseId)
  if (npc) return !isSpeakerThere(npc, table)
  const purse = findById(table.purses, purseId)
  return purse !== undefined && !playerAnswersFor(table, purse)
}

/** Whether an offer waits for the DM. */
export const asksDmInBarter = (table: CampaignTable, { awaitingId, asksDm }: BarterTrade): boolean =>
  asksDm ?? dmAnswersFor(table, awaitingId)

/** Who can trade with each other here. Other players' characters may be known by name only. */
export function barterParticipants(table: CampaignTable, seat: Rights): Purse[] {
  const { partyCharacters = [] } = readWorld(table.journal.world)
  const groupIds = seatStandpoints(table, seat)
  const named = partyCharacters
    .filter(({ id }) => !findById(table.purses, id))
    .map(({ id, name }): Purse => ({ id, name, kind: 'character', coins: emptyCoins() }))
  return [...table.purses, ...named].filter((purse) => {
    if (isExchangeTreasury(table, purse.id)) return false
    if (!purse.nonParty) return purse.kind === 'party' || purse.control !== 'npc'
    const npc = npcOf(table, purse.id)
    return npc?.barterAllowed === true && npcPresentForGroups(npc, table, groupIds)
  })
}

/** Whether a lot can be laid on the table at all. */
export function isBarterableLot({ quantity, custody, reservedFor, pool, service }: Holding): boolean {
  return quantity > 0 && !custody && !reservedFor && !pool && !service
}

/** What a side shows: another player's goods only as far as they were offered. */
export function barterLots(table: CampaignTable, seat: Rights, purseId: string, offered?: TradeSide): Holding[] {
  if (actsInBarter(table, seat, purseId) || npcOf(table, purseId))
    return table.holdings.filter((holding) => holding.purseId === purseId && isBarterableLot(holding))
  return (offered?.items ?? []).flatMap(({ before }) => readLot(before) ?? [])
}

/** The offers that somebody has a part in; the latest come last. */
export function shownTrades(table: CampaignTable, seat: Rights): BarterTrade[] {
  return readWorld(table.journal.world).trades.filter(({ left, right }) =>
    [left, right].some(({ purseId }) => actsInBarter(table, seat, purseId)),
  )
}
