/*
 * Sets two judgements of one question against each other: whether a purse can reach something, as
 * the reach rules read it from the player's view, and whether the engine lets a matching command
 * through on the full table. For each kind of thing on offer it builds a command, applies it for
 * the player's seat and keeps only the text of a refusal. What is offered must not be refused with
 * words about place or absence, and what is tried without being offered must be refused somehow.
 * The outcome of a trial is dropped, so each one starts from the same enriched table.
 */
import { expect } from 'vitest'
import { findById } from '../../base/index-of-id.ts'
import { copperToCoins } from '../../base/money/coins.ts'
import { attempt } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isAtProperty } from '../../rules/estates/property-storage.ts'
import { npcPresentForGroups } from '../../rules/npcs/npc-presence.ts'
import { purseStandpoints } from '../../rules/party/group-members.ts'
import { reachObstacle } from '../../rules/party/reach.ts'
import { exchangeReachable } from '../../rules/trade/exchange-reach.ts'
import { tradeQuoteFingerprint } from '../../rules/trade/trade-fingerprints.ts'
import { playerView } from '../../view/player-view.ts'
import { seatOf } from '../../view/seat-of.ts'
import { unchecked } from '../unchecked.ts'

/** Refusals that tell somebody to be elsewhere, or that there is no such thing or person. */
const elsewhere =
  /aboard a ship|isn't where|not available at|no longer exists|Visit (a city|the exchange)|That commodity exchange|must be at this property|different recipient|isn't here|unavailable/

/** Whether anybody moved: all else leaves everything within the reach that it was in. */
export function hasMoved({ journal: before }: CampaignTable, { journal: after }: CampaignTable): boolean {
  // The parts are compared by identity, not by content, so an object that was rebuilt with equal
  // contents counts as a move too.
  const [was, is] = [readWorld(before.world), readWorld(after.world)]
  return (
    before.market !== after.market ||
    before.fleet !== after.fleet ||
    was.characterPositions !== is.characterPositions ||
    was.groups !== is.groups ||
    was.partyPosition !== is.partyPosition
  )
}

/** What a player's screens offer one of their characters, from wherever it is, the commands allow, and nothing beyond. */
export function expectOffersKept(table: CampaignTable, player: Actor, purseId: string): void {
  const actor = seatOf(table, player)
  // A purse that this seat doesn't hold ends the check here, with nothing asserted.
  if (!actor.purseIds.includes(purseId)) return
  const copy = playerView(table, actor, { directory: true })
  const coins = copperToCoins(1_000_000)
  // Only the tried purse becomes rich, so that an empty purse isn't what stops a purchase. The
  // spreads build a new table and leave the caller's as it was.
  const rich = { ...table, purses: table.purses.map((purse) => (purse.id === purseId ? { ...purse, coins } : purse)) }
  // The command's own fields come last and override the defaults, as the storage trial does by
  // sending no quantity but its own holding. An empty text means that the command went through.
  const refusalOf = (command: object) => {
    const answer = attempt(() => applyCommand(rich, actor, unchecked({ id: 'try', purseId, quantity: 1, ...command })))
    return typeof answer === 'string' ? answer : ''
  }
  const expectKept = (isOffered: boolean, command: object) => {
    const refusal = refusalOf(command)
    const what = `${purseId}, ${JSON.stringify(command)}: ${refusal}`
    // An offered command may still fail for other reasons, as long as the words don't match the
    // pattern. For one that isn't offered, any refusal will do.
    if (isOffered) expect(refusal, what).not.toMatch(elsewhere)
    else expect(refusal, what).not.toBe('')
  }

  // The ids come from the full table, not from the view, so a shop that the player can't see is
  // tried as well and has to be refused. The listings below work the same way.
  for (const { id } of table.shops) {
    const shop = findById(copy.shops, id)
    // The first stock line speaks for the whole shop, and a shop without stock isn't tried.
    const line = table.stock.find(({ shopId }) => shopId === id)
    const isOffered = shop !== undefined && !reachObstacle(copy, actor, purseId, shop)
    if (line) expectKept(isOffered, { kind: 'buy', stockId: line.id })
  }
  for (const { id } of table.listings) {
    const listing = findById(copy.listings, id)
    const isOffered = listing !== undefined && !reachObstacle(copy, actor, purseId, listing)
    expectKept(isOffered, { kind: 'listing', listingId: id })
  }
  const economy = readTradeEconomy(table.journal.tradeEconomy)
  // Exchanges are walked as the view shows them, but their state is read from the full table,
  // where the command will be applied.
  for (const exchange of readTradeEconomy(copy.journal.tradeEconomy).exchanges) {
    const commodity = findById(economy.commodities, exchange.offers[0]?.commodityId ?? '')
    const known = findById(economy.exchanges, exchange.id)
    // A closed exchange or an inactive commodity is passed over, since a refusal there would say
    // nothing about reach.
    if (!commodity?.active || !known?.open) continue
    const before = tradeQuoteFingerprint(economy, known, commodity)
    const isOffered = exchangeReachable(copy, exchange, purseStandpoints(copy, purseId, actor.purseIds))
    expectKept(isOffered, { kind: 'trade-buy', exchangeId: exchange.id, commodityId: commodity.id, before })
  }
  for (const { id } of readWorld(copy.journal.world).partyCharacters ?? [])
    if (id !== purseId) expectKept(true, { kind: 'give', fromId: purseId, toId: id, copper: 1, holdingId: null })
  for (const npc of readWorld(copy.journal.world).npcs) {
    // Only present NPCs are tried; for the others nothing is asserted.
    const isOffered = npcPresentForGroups(npc, copy, purseStandpoints(copy, purseId))
    if (isOffered) expectKept(true, { kind: 'npc-message', npcId: npc.id, text: 'Hello', asNpc: false })
  }
  // One item out of custody serves for all properties. Without one, no storage is tried.
  const lot = table.holdings.find(
    (holding) => holding.purseId === purseId && holding.kind === 'item' && !holding.custody,
  )
  for (const { propertyId } of readPropertyOperations(copy.journal.propertyOperations).sites) {
    // A property that the view lacks counts as not offered, so a deposit there must be refused.
    const property = findById(copy.holdings, propertyId)
    const isOffered = property !== undefined && isAtProperty(copy, property, purseId, actor)
    const command = { kind: 'estate-storage', propertyId, holdingId: lot?.id, direction: 'deposit' }
    if (lot) expectKept(isOffered, command)
  }
}
