import { expect } from 'vitest'
import { attempt } from '../../base/refusal.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { TradeSide } from '../../records/npcs/barter-trade.ts'
import { dm } from '../campaign.ts'

/** What takes some of what somebody offers, and leaves the rest to others. A new kind of deal joins here. */
export const sharedDeals = [
  'buy',
  'listing',
  'trade-buy',
  'smith-order',
  'service-order',
  'service-rumour',
  'trade-offer',
]

interface Deal {
  id: string
  kind: string
  purseId?: string
  left?: TradeSide
  right?: TradeSide
}

type Apply = (table: CampaignTable, actor: Actor, command: { id: string; kind: string }) => CampaignTable

/** Only one at a time can take lessons from somebody, or leave with a coach. */
const takenUp = /already ha(s|ve) (lessons|a journey)/

/**
 * Lets somebody else do first what somebody just did, with the same third one: where enough is there for both, and the
 * terms stand, nobody is refused. Tells whether both were served.
 */
export function expectBothServed(table: CampaignTable, actor: Actor, deal: Deal, apply: Apply): boolean {
  const ownId = deal.purseId ?? deal.left?.purseId
  const otherId = ownId === 'ana' ? 'ben' : 'ana'
  const plenty = withPlenty(table, [ownId, otherId])
  // There is only one of each property.
  const isThereOnce = ({ id, kind }: Holding) =>
    kind === 'property' && deal.right?.items.some(({ holdingId }) => holdingId === id)
  if (table.holdings.some(isThereOnce)) return false
  const others: Deal = {
    ...deal,
    id: `${deal.id}-other`,
    ...(deal.purseId && { purseId: otherId }),
    // They offer coins for it.
    ...(deal.left && { left: { purseId: otherId, copper: 5, items: [] } }),
    ...(deal.left && { tradeId: 'other-trade', actorId: otherId }),
  }
  const alone = attempt(() => settled(plenty, actor, deal, apply))
  expect(typeof alone, `With more left than was seen: ${JSON.stringify([alone, deal])}`.slice(0, 2000)).not.toBe(
    'string',
  )
  const first = attempt(() => settled(plenty, dm, others, apply))
  if (typeof first === 'string') return false
  const second = attempt(() => settled(first, actor, deal, apply))
  if (typeof second !== 'string') return true
  expect(second, `After the same of ${otherId}: ${JSON.stringify(deal)}`).toMatch(takenUp)
  return false
}

/** An offer is a deal once the other side takes it. */
function settled(table: CampaignTable, actor: Actor, deal: Deal, apply: Apply): CampaignTable {
  const after = apply(table, actor, deal)
  const trade = after.journal.world?.trades.at(-1)
  if (deal.kind !== 'trade-offer' || !trade) return after
  const { id: tradeId, revision, awaitingId: actorId } = trade
  const answer = { kind: 'trade-decision', id: `${deal.id}-yes`, tradeId, revision, actorId, decision: 'accepted' }
  return apply(after, dm, answer)
}

/** The same campaign in which those who sell have enough for everybody, and everybody can pay. */
function withPlenty(table: CampaignTable, customers: readonly (string | undefined)[]): CampaignTable {
  const more = <T extends { quantity: number | null }>(lot: T): T => ({
    ...lot,
    quantity: lot.quantity === null ? null : lot.quantity + 1000,
  })
  const { blacksmith, tradeEconomy } = table.journal
  return {
    ...table,
    stock: table.stock.map(more),
    listings: table.listings.map(more),
    holdings: table.holdings.map((lot) =>
      lot.kind === 'property' || customers.includes(lot.purseId) ? lot : more(lot),
    ),
    purses: table.purses.map((purse) => ({ ...purse, coins: { ...purse.coins, pp: purse.coins.pp + 100_000 } })),
    journal: {
      ...table.journal,
      ...(blacksmith && {
        blacksmith: {
          ...blacksmith,
          profiles: blacksmith.profiles.map((forge) => ({ ...forge, materials: forge.materials.map(more) })),
        },
      }),
      ...(tradeEconomy && {
        tradeEconomy: {
          ...tradeEconomy,
          exchanges: tradeEconomy.exchanges.map((exchange) => ({
            ...exchange,
            offers: exchange.offers.map((offer) => ({ ...offer, stock: offer.capacity })),
          })),
        },
      }),
    },
  }
}
