import { compareNames } from '../../base/compare-names.ts'
import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import { byId } from '../../base/text.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { readTradeEconomy, type TradeEconomy } from '../../records/trade/trade-economy.ts'
import { isInParty, playerAnswersFor } from './character-placement.ts'

const treasuries = remembered(
  (exchanges: TradeEconomy['exchanges']) => new Set(exchanges.map((exchange) => exchange.purseId)),
)

/** Whether a purse holds the money of a trade exchange. */
export function isExchangeTreasury(table: CampaignTable, purseId: string): boolean {
  return treasuries(readTradeEconomy(table.journal.tradeEconomy).exchanges).has(purseId)
}

/**
 * Among the hundreds of people whom a world gathers in years, and the characters who died or went their own way, those who
 * travel with the party would be hard to find.
 */
function accountOrder(table: CampaignTable): (a: Purse, b: Purse) => number {
  const place = (purse: Purse) =>
    purse.kind === 'party' ? 0 : isInParty(table, purse) ? 1 : purse.nonParty && purse.control === 'npc' ? 3 : 2
  return (a, b) => place(a) - place(b) || compareNames(a.name, b.name)
}

/**
 * The purses among which somebody chooses who pays, gives or gets something: a player's own, and for the DM everybody's.
 * An exchange's treasury belongs to nobody: it fills and empties by trade, and the exchange's own form sets it.
 */
export function pursesToChoose(
  table: CampaignTable,
  { role, purseIds }: Rights = { role: 'dm', purseIds: [] },
): Purse[] {
  return table.purses
    .filter(({ id }) => (role === 'dm' ? !isExchangeTreasury(table, id) : purseIds.includes(id)))
    .toSorted(accountOrder(table))
}

/**
 * The purses that the party owns together: first the one that it uses, then by id, so that the first one is the same in every
 * window and every preview.
 */
export function partyFunds(table: CampaignTable): Purse[] {
  const usualId = table.journal.coinSplit?.partyFundId
  const isFurther = ({ id }: Purse) => Number(id !== usualId)
  return table.purses
    .filter((purse) => purse.kind === 'party' && !purse.nonParty && !isExchangeTreasury(table, purse.id))
    .toSorted((a, b) => isFurther(a) - isFurther(b) || byId(a, b))
}

export const partyFundIds = (table: CampaignTable): ReadonlySet<string> =>
  new Set(partyFunds(table).map(({ id }) => id))

/**
 * The purses that a player acts for: the own character, and the party's funds where the DM allows it, for as long as there
 * is somebody to play.
 */
export function pursesOfPlayer(table: CampaignTable, purseId: string, spendsFunds: boolean): string[] {
  const character = spendsFunds ? findById(table.purses, purseId) : undefined
  const funds = character && playerAnswersFor(table, character) ? partyFunds(table) : []
  return [purseId, ...funds.map(({ id }) => id)]
}

/**
 * The fund that leftovers go to. A player's copy may lack the chosen fund altogether: `projected` trusts the choice then.
 */
export function defaultPartyFundId(table: CampaignTable, projected = false): string | undefined {
  const chosen = table.journal.coinSplit?.partyFundId
  if (chosen && projected && !table.purses.some((purse) => purse.id === chosen)) return chosen
  return partyFunds(table)[0]?.id
}
