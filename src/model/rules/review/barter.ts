import type { TradeSide } from '../../records/npcs/barter-trade.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { asksDmInBarter } from '../npcs/barter/barter-table.ts'
import { movement, npcOf, purseName, recordRule } from './review-rule.ts'

/** The coins that one side is to pay or to get, if there are any. */
function coinsFor(table: CampaignTable, own: TradeSide, other: TradeSide) {
  const copper = other.copper - own.copper
  return copper !== 0 && movement(table, own.purseId, Math.abs(copper), copper > 0 ? 'in' : 'out')
}

/** An offer made in conversation with somebody of the world, or what the dice made of it. */
export const barterReview = recordRule({
  kind: 'barter',
  type: 'barter',
  records: ({ journal }) => journal.world?.npcBarter?.attempts,
  waits: ['queued', 'confirm'],
  asksDm: ({ npcId }, table) => npcOf(table, npcId) !== undefined,
  ended: { countered: 'resolved' },
  words: ({ purseId, npcId, give, ask, at }, table) => ({
    who: purseName(table, purseId, 'Former character'),
    what: `Offer to ${npcOf(table, npcId)?.name}`,
    ...coinsFor(table, give, ask),
    at,
  }),
  link: () => '/features/trading',
})

/** An offer on the trading table that only the DM answers. */
export const tradeReview = recordRule({
  kind: 'trade',
  type: 'barter',
  records: ({ journal }) => journal.world?.trades,
  waits: ['pending'],
  asksDm: (trade, table) => asksDmInBarter(table, trade),
  // Still pending: it was answered with another offer.
  ended: { pending: 'resolved' },
  words: ({ left, right, awaitingId, at }, table) => {
    const [own, other] = awaitingId === left.purseId ? [right, left] : [left, right]
    return {
      who: purseName(table, own.purseId, 'Former character'),
      what: `Offer to ${purseName(table, awaitingId, 'Former character')}`,
      ...coinsFor(table, own, other),
      at,
    }
  },
  link: () => '/features/trading',
})
