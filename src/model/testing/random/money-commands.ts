/*
 * Draws random money commands: buying, selling, giving, posting, changing coins, splitting, loans
 * and payment requests. Each maker picks purses, holdings or shops from the table and adds an
 * amount from a range that can pass what is really there. The two splitting commands first run the
 * planner of the rules on the same table and send its figures as what they expect. A pick that
 * finds nothing leaves ids undefined or falls back to a default, so a command comes out even on a
 * bare table.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { coinsToCopper, copperToCoins } from '../../base/money/coins.ts'
import { consolidateCoins } from '../../base/money/exchange-coins.ts'
import { remainderRules } from '../../records/journal/coin-split.ts'
import { planSellAndSplit } from '../../rules/market/plan-sell-and-split.ts'
import { planCoinSplit } from '../../rules/splits/plan-coin-split.ts'
import type { CommandMaker } from './command-maker.ts'
import { someCharacters } from './some-characters.ts'

/** Money commands as people press them: mostly sound, now and then out of reach. */
export const randomMoneyCommands = [
  ({ ledger }, chance) => {
    // The first summary is the very text the 'post' maker below writes, so its lines can be found
    // again here.
    const slips = ledger.filter(({ summary }) => summary === 'Somebody paid' || summary.startsWith('Bought'))
    // Half the draws look only at those slips, the others at the whole ledger, and both only at
    // the last eight lines.
    const line = chance.pick((chance.below(2) ? slips : ledger).slice(-8))
    const target = { kind: 'ledger' as const, id: line?.id ?? '' }
    return { kind: 'ledger-void', target, before: canonicalJson(line), reason: 'A slip' }
  },
  ({ stock, purses }, chance) => ({
    kind: 'buy',
    stockId: chance.pick(stock)?.id,
    purseId: chance.pick(purses)?.id,
    quantity: 1 + chance.below(4),
  }),
  ({ holdings, shops }, chance) => ({
    kind: 'sell',
    holdingId: chance.pick(holdings)?.id,
    shopId: chance.pick(shops)?.id,
    quantity: 1 + chance.below(3),
  }),
  ({ purses, holdings }, chance) => {
    const from = chance.pick(purses)
    // Goods come from the giver's own holdings. The receiver is drawn from the same purses, so
    // giver and receiver can be the same.
    const own = holdings.filter((holding) => holding.purseId === from?.id)
    return {
      kind: 'give',
      fromId: from?.id,
      toId: chance.pick(purses)?.id,
      copper: chance.below(400),
      holdingId: chance.below(2) ? (chance.pick(own)?.id ?? null) : null,
      quantity: 1 + chance.below(2),
    }
  },
  ({ purses }, chance) => ({
    kind: 'post',
    purseId: chance.pick(purses)?.id,
    copper: chance.below(9000) - 3000,
    summary: 'Somebody paid',
  }),
  ({ purses }, chance) => {
    const purse = chance.pick(purses)
    return {
      kind: 'set-coins',
      purseId: purse?.id,
      before: purse?.coins,
      coins: copperToCoins(chance.below(20_000)),
    }
  },
  ({ purses }, chance) => {
    const purse = chance.pick(purses)
    // The expected coins are worked out here from the purse as it stands, so `before` and `after`
    // belong together.
    const after = purse && consolidateCoins(purse.coins, chance.pick(['sp', 'gp', 'pp'] as const) ?? 'gp')
    return { kind: 'coin-exchange', purseId: purse?.id, before: purse?.coins, after }
  },
  (table, chance) => {
    const source = chance.pick(table.purses)
    const recipientIds = someCharacters(table.purses, 5, chance)
    // The first recipient is named for the remainder whichever rule is drawn.
    const remainder = { rule: chance.pick(remainderRules) ?? 'source', purseId: recipientIds[0] }
    // Reaches from 1 to 50 copper above what the source has. A purse worth 200 copper gives 1 to
    // 250, so sums from 201 on are out of reach; without a source the range is 1 to 50.
    const copper = 1 + chance.below(coinsToCopper(source?.coins ?? copperToCoins(0)) + 50)
    // The planner takes the rule and its purse at the top level, while the command carries them
    // nested as `remainder`.
    const input = { sourceId: source?.id ?? '', copper, recipientIds, ...remainder }
    const { share, remainderTo } = planCoinSplit(table, input, { actor: 'dm' })
    return { kind: 'coin-split', sourceId: source?.id, copper, recipientIds, remainder, expect: { share, remainderTo } }
  },
  (table, chance) => {
    const fund = table.purses.find((purse) => purse.kind === 'party')
    const shop = chance.pick(table.shops)
    // Up to three lots of one piece each, taken only from items in the party fund; other kinds of
    // holding are left out.
    const lots = chance
      .some(
        table.holdings.filter(({ purseId, kind }) => purseId === fund?.id && kind === 'item'),
        3,
      )
      .map(({ id }) => ({
        holdingId: id,
        quantity: 1,
      }))
    const recipientIds = someCharacters(table.purses, 3, chance)
    const remainder = { rule: 'rotate' } as const
    const request = { fundId: fund?.id ?? '', shopId: shop?.id ?? '', lots, recipientIds, ...remainder }
    const { proceeds, split } = planSellAndSplit(table, request, { actor: 'dm' })
    const { share, remainderTo } = split
    // Taken from the request, so the command names exactly the ids that were planned with,
    // fallbacks included.
    const { fundId, shopId } = request
    return {
      kind: 'sale-split',
      fundId,
      shopId,
      lots,
      recipientIds,
      remainder,
      expect: { proceeds, share, remainderTo },
    }
  },
  ({ shops }, chance) => ({ kind: 'restock', shopId: chance.pick(shops)?.id, quantity: 1 + chance.below(9) }),
  ({ purses }, chance) => ({
    kind: 'loan',
    purseId: chance.pick(purses)?.id,
    copper: 1 + chance.below(500),
    note: 'Rent',
  }),
  ({ loans }, chance) => ({
    kind: 'decision',
    loanId: chance.pick(loans)?.id,
    status: chance.below(3) ? 'approved' : 'denied',
  }),
  ({ purses }, chance) => ({
    kind: 'payment-request',
    purseId: chance.pick(purses)?.id,
    copper: 1 + chance.below(500),
    note: 'Toll',
  }),
  ({ journal }, chance) => ({
    kind: 'payment-decision',
    requestId: chance.pick(journal.requests)?.id,
    status: chance.below(3) ? 'approved' : 'denied',
  }),
  ({ listings, purses }, chance) => {
    // The listing is sent whole as `before`, and its id is undefined when there are no listings.
    const before = chance.pick(listings)
    return { kind: 'listing', listingId: before?.id, purseId: chance.pick(purses)?.id, quantity: 1, before }
  },
] as const satisfies readonly CommandMaker[]
