import { expect, test } from 'vitest'
import { deepFreeze } from '../base/frozen.ts'
import { Refusal } from '../base/refusal.ts'
import { applyCommand } from '../engine/apply-command.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { merchantBuysFault } from '../rules/market/merchant-buys.ts'
import { quotePurchase } from '../rules/market/quote-purchase.ts'
import { quoteSaleToShop } from '../rules/market/quote-sale.ts'
import { breakdownForViewer } from '../rules/prices/breakdown-for-viewer.ts'
import { negotiatorFor } from '../rules/prices/negotiator.ts'
import type { PriceBreakdown } from '../rules/prices/price-breakdown.ts'
import { player } from '../testing/campaign.ts'
import { Chance } from '../testing/random/chance.ts'
import { randomMarket } from '../testing/random/random-market.ts'
import { playerView } from './player-view.ts'

/** What is refused, in the words of the refusal. */
function attempt<T>(action: () => T): T | string {
  try {
    return action()
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return error.message
  }
}

function expectToAddUp(price: PriceBreakdown) {
  for (const isDm of [true, false]) {
    const { base, factors } = breakdownForViewer(price, isDm)
    expect(factors.reduce((total, line) => total + line.copper, base.copper)).toBe(price.unit)
  }
}

/** What a trade moved, or why it was refused. */
function traded(table: CampaignTable, actor: Actor, command: object, told: PriceBreakdown | string): number | string {
  const expected =
    typeof told === 'string' ? {} : { expect: { unit: told.unit, ...('stockId' in command && { name: 'Thing' }) } }
  return attempt(() => {
    const after = applyCommand(table, actor, { ...command, id: 'c', quantity: 1, ...expected })
    return Math.abs(after.ledger[0]?.copper ?? 0)
  })
}

test.each([1, 2, 3, 4])('a player’s copy tells the very price that is charged and paid (seed %i)', (seed) => {
  const chance = new Chance(seed * 15_485_863)
  let trades = 0
  const check = (told: PriceBreakdown | string, outcome: number | string, doing: unknown) => {
    if (typeof told !== 'string') expectToAddUp(told)
    if (typeof outcome === 'number') trades += 1
    expect(outcome, JSON.stringify([doing, told])).toBe(typeof told === 'string' ? told : told.unit)
  }
  for (let round = 0; round < 250; round += 1) {
    const table = randomMarket(chance)
    const actor = player(...chance.some(['ana', 'ben', 'fund', 'mira'], 3))
    const sent = deepFreeze(JSON.parse(JSON.stringify(playerView(table, actor))) as CampaignTable)
    // What is shown of a copy, such as an ended session's, tells nothing else.
    const copy = chance.below(4) ? sent : playerView(sent, actor)
    const purseId = chance.pick(actor.purseIds) ?? ''
    const negotiator = negotiatorFor(
      copy.purses.find(({ id }) => id === purseId),
      copy.sheets,
    )
    for (const shop of copy.shops) {
      for (const line of copy.stock.filter(({ shopId }) => shopId === shop.id)) {
        const told = attempt(() => quotePurchase(copy, { line, shop, negotiator }))
        const command = { kind: 'buy', stockId: line.id, purseId }
        check(told, traded(table, actor, command, told), command)
        const whole = attempt(() => quotePurchase(table, { line, shop, negotiator }))
        if (typeof whole !== 'string') expectToAddUp(whole)
      }
      for (const holding of copy.holdings.filter((lot) => actor.purseIds.some((id) => id === lot.purseId))) {
        const quote = merchantBuysFault(holding, shop) ?? attempt(() => quoteSaleToShop(copy, { holding, shop }))
        const told = typeof quote === 'string' ? quote : (quote.refused ?? quote)
        const isShort = shop.merchantAffords?.[holding.id] === 'none'
        const command = { kind: 'sell', holdingId: holding.id, shopId: shop.id }
        check(isShort ? "Mira can't afford that." : told, traded(table, actor, command, told), command)
      }
    }
  }
  expect(trades).toBeGreaterThan(1000)
})
