/*
 * Checks that a price worked out from a player's copy is the one that the engine charges or pays
 * on the full table, and that hidden causes reach the copy only as rates. The random test quotes
 * from the copy, applies the same trade to the table, and compares the ledger's amount or the
 * words of the refusal. The tests after it use small fixed campaigns and look at the journal
 * sections that playerView returns.
 */
import { describe, expect, test } from 'vitest'
import { deepFreeze } from '../base/frozen.ts'
import { attempt } from '../base/refusal.ts'
import { applyCommand } from '../engine/apply-command.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { Faction } from '../records/factions/faction.ts'
import type { Journal } from '../records/journal/journal.ts'
import type { Settlements } from '../records/places/settlements.ts'
import { merchantBuysFault } from '../rules/market/merchant-buys.ts'
import { quotePurchase } from '../rules/market/quote-purchase.ts'
import { quoteSaleToShop } from '../rules/market/quote-sale.ts'
import { breakdownForViewer } from '../rules/prices/breakdown-for-viewer.ts'
import { negotiatorFor } from '../rules/prices/negotiator.ts'
import { rulesAtRates, shopRates, shopRules } from '../rules/prices/shop-rules.ts'
import type { PriceBreakdown } from '../rules/prices/price-breakdown.ts'
import { campaign, faction, marketEvent, player, purse, shop, stockLine } from '../testing/campaign.ts'
import { Chance } from '../testing/random/chance.ts'
import { randomMarket } from '../testing/random/random-market.ts'
import { playerView } from './player-view.ts'
import { previewProjection } from './preview-projection.ts'
import { unchecked } from '../testing/unchecked.ts'

/**
 * Whoever looks, the base and the factor lines have to sum to the unit price exactly. A breakdown
 * that merges or leaves out lines for players must therefore keep their copper somewhere.
 */
function expectToAddUp(price: PriceBreakdown) {
  for (const isDm of [true, false]) {
    const { base, factors } = breakdownForViewer(price, isDm)
    expect(factors.reduce((total, line) => total + line.copper, base.copper)).toBe(price.unit)
  }
}

/** What a trade moved, or why it was refused. */
function traded(table: CampaignTable, actor: Actor, command: object, told: PriceBreakdown | string): number | string {
  // A told refusal sends no expectation, so the engine has to refuse by its own rules. Otherwise
  // the told unit price goes along, and for a purchase, known by its stockId, the name of the
  // goods too.
  const expected =
    typeof told === 'string' ? {} : { expect: { unit: told.unit, ...('stockId' in command && { name: 'Thing' }) } }
  const after = attempt(() => applyCommand(table, actor, unchecked({ ...command, id: 'c', quantity: 1, ...expected })))
  // With a quantity of 1 the ledger's amount can be held against a unit price. Its sign is
  // dropped, because the same comparison serves buying and selling.
  return typeof after === 'string' ? after : Math.abs(after.ledger[0]?.copper ?? 0)
}

// Markets and picks are drawn from the seeded chance, so a failure can be run again by the seed in
// its title.
test.each([1, 2, 3, 4])('a player’s copy tells the very price that is charged and paid (seed %i)', (seed) => {
  const chance = new Chance(seed * 15_485_863)
  let trades = 0
  // A refusal has to match word for word, a price to the copper. Only an outcome with an amount
  // counts as a trade.
  const check = (told: PriceBreakdown | string, outcome: number | string, doing: unknown) => {
    if (typeof told !== 'string') expectToAddUp(told)
    if (typeof outcome === 'number') trades += 1
    expect(outcome, JSON.stringify([doing, told])).toBe(typeof told === 'string' ? told : told.unit)
  }
  for (let round = 0; round < 250; round += 1) {
    const table = randomMarket(chance)
    const actor = player(...chance.some(['ana', 'ben', 'fund', 'mira'], 3))
    // Going through JSON leaves what a device would receive: undefined fields are gone and nothing
    // is shared with the table. As the result is frozen, pricing code that tries to change it
    // throws.
    const sent = deepFreeze(JSON.parse(JSON.stringify(playerView(table, actor))) as CampaignTable)
    // What is shown of a copy, such as an ended session's, tells nothing else, nor what the DM sees who tries a seat.
    const copies = [() => sent, () => playerView(sent, actor), () => previewProjection(table, actor)]
    // The candidates are functions, so only the copy that is picked gets built.
    const copy = chance.pick(copies)?.() ?? sent
    const purseId = chance.pick(actor.purseIds) ?? ''
    // The negotiator comes from the copy alone, as it would on a player's device. The engine has
    // to reach the same price from the whole table.
    const negotiator = negotiatorFor(
      copy.purses.find(({ id }) => id === purseId),
      copy.sheets,
    )
    for (const shop of copy.shops) {
      // The shop's rates are worked out once for all its lines. The shelf quote below uses them
      // and must agree with the quote made without them.
      const rates = rulesAtRates(shopRates(shopRules(copy, shop)))
      for (const line of copy.stock.filter(({ shopId }) => shopId === shop.id)) {
        const told = attempt(() => quotePurchase(copy, { line, shop, negotiator }))
        const command = { kind: 'buy' as const, stockId: line.id, purseId }
        check(told, traded(table, actor, command, told), command)
        // The shelf shows what its explanation comes to.
        const onShelf = attempt(() => quotePurchase(copy, { line, shop, negotiator }, rates))
        // Any refusal becomes true on both sides, so this compares the prices and whether there is
        // a refusal, but not its wording.
        expect(typeof onShelf === 'string' || onShelf.unit).toBe(typeof told === 'string' || told.unit)
        const whole = attempt(() => quotePurchase(table, { line, shop, negotiator }))
        if (typeof whole !== 'string') expectToAddUp(whole)
      }
      for (const holding of copy.holdings.filter((lot) => actor.purseIds.some((id) => id === lot.purseId))) {
        // What the shop won't take is asked before the price. The order matters, because the first
        // fault found is the text that the engine's refusal is compared with.
        const quote = merchantBuysFault(holding, shop) ?? attempt(() => quoteSaleToShop(copy, { holding, shop }))
        // A quote may carry a refusal of its own, which then counts in place of its price.
        const told = typeof quote === 'string' ? quote : (quote.refused ?? quote)
        // For a lot that the copy marks 'none', the engine has to refuse with the sentence below,
        // though the price was told and is sent along as the expected one.
        const isShort = shop.merchantAffords?.[holding.id] === 'none'
        const command = { kind: 'sell' as const, holdingId: holding.id, shopId: shop.id }
        check(isShort ? "Mira can't afford that." : told, traded(table, actor, command, told), command)
      }
    }
  }
  // If nearly every trade were refused, the comparisons could all pass with hardly a price tested.
  // Purchases and sales of all 250 rounds count together, for each seed.
  expect(trades).toBeGreaterThan(1000)
})

/**
 * Factions are cut down to their ids here, so tests that use this learn whether one is shown, not
 * what is told of it.
 */
const sections = (journal: Partial<Journal>, stores: Partial<CampaignTable> = {}, actor = player('ana')) => {
  const { marketEvents, marketAdjustments, factions, factionAdjustments } = playerView(
    campaign({ ...stores, journal }),
    actor,
  ).journal
  return { marketEvents, marketAdjustments, factions: factions?.map(({ id }) => id), factionAdjustments }
}
/**
 * Tests spread this and override what they expect to be told. A field left undefined must not turn
 * up with a value.
 */
const none = {
  marketEvents: undefined,
  marketAdjustments: undefined,
  factions: undefined,
  factionAdjustments: undefined,
}

test('a secret event shows only as a rate, for the goods it is about', () => {
  const secret = marketEvent({ permille: 900, category: 'provisions', secret: true })
  const goods = { stock: [stockLine(), stockLine({ id: 'bread', category: 'provisions' })] }
  // The 900 permille become a rate of 0.9. The event itself, and that there is one, stay out of
  // the copy.
  const adjustment = { shopId: 'shop', category: 'provisions', rate: 0.9, day: 0 }
  expect(sections({ marketEvents: [secret] }, goods)).toEqual({ ...none, marketAdjustments: [adjustment] })
})

test('where a shop buys anything, one rate stands for public and secret events', () => {
  const fair = marketEvent({ permille: 1200, note: 'Ends early', endDay: 30 })
  const secret = marketEvent({ id: 'theft', scope: { kind: 'shop', shopId: 'shop' }, secret: true })
  const shops = [shop({ acceptAnyCategory: true })]
  // The fair's end on day 30 reads as day 1 and its note is gone, so the copy doesn't tell how
  // long it lasts. The rate of 1.8 has the fair's 1.2 in it already and must not be multiplied by
  // it again.
  expect(sections({ marketEvents: [fair, secret] }, { shops })).toEqual({
    ...none,
    marketEvents: [marketEvent({ permille: 1200, startDay: 0, endDay: 1 })],
    marketAdjustments: [{ shopId: 'shop', rate: 1.8, day: 0 }],
  })
})

describe('a faction', () => {
  // The note and Ben's standing are there to be lost on the way to Ana's copy.
  const admired = faction({ standing: { ana: [300, 0], ben: [300, 7] }, note: 'Secretly thieves' })
  const purses = [purse(), purse({ id: 'ben' })]
  const adjusted = { ...none, factionAdjustments: [{ shopId: 'shop', rate: 0.9 }] }

  test('that is hidden shows only as a rate, and so do all to somebody without a character', () => {
    expect(sections({ factions: [{ ...admired, hidden: true }] }, { purses })).toEqual(adjusted)
    expect(sections({ factions: [admired] }, { purses }, player())).toEqual(adjusted)
  })

  test('that players know shows what it thinks of them', () => {
    const [shown] =
      playerView(campaign({ purses, journal: { factions: [admired] } }), player('ana')).journal.factions ?? []
    const { note: _, ...told } = admired
    // Of the standings only Ana's is left, and of the prices only that of the tier reached. Its
    // -10 is the same discount as the rate of 0.9 that stands for the faction when it is hidden.
    expect(shown).toEqual({
      ...told,
      priceByTier: { admired: -10 },
      standing: { ana: [300, 0] },
      revision: 0,
      party: { tier: 'admired' },
    })
  })

  test('that is hidden by now isn’t told of in the history, nor in ended sessions', () => {
    const told = { id: 'e', at: 1, kind: 'management', summary: 'The Guild frowned', factionId: 'guild' } as const
    const snapshot = JSON.stringify(campaign({ purses, journal: { factions: [admired], events: [told] } }))
    const reports = [{ id: 'r', name: 'Evening', at: 1, snapshot }]
    const view = (factions: Faction[]) =>
      JSON.stringify(playerView(campaign({ purses, journal: { factions, events: [told], reports } }), player('ana')))
    // Once in the campaign's own history, and once in the snapshot of the ended session.
    expect(view([admired]).match(/The Guild frowned/g)).toHaveLength(2)
    // The snapshot was taken while the guild was still open, so hiding it has to reach back into
    // what was stored then. The whole copy is searched as text, which finds the name in any field.
    expect(view([{ ...admired, hidden: true }])).not.toMatch(/Guild/)
  })
})

test('players learn how big known towns are, and what their shops pay at most while that is limited', () => {
  const place = { parentId: 'coast', description: '' }
  const market = {
    currentLocationId: 'port',
    locations: [
      { ...place, id: 'coast', kind: 'region' as const, parentId: null, name: 'Coast' },
      { ...place, id: 'port', kind: 'city' as const, name: 'Port' },
      { ...place, id: 'isle', kind: 'town' as const, name: 'Isle' },
    ],
  }
  const names = { village: 'Hollow', thorp: 'Camp' }
  const profile = { tier: 'village', population: 'many', purse: 5, maxRarity: 'magic' } as const
  const view = (limits: Settlements['limits']) => {
    const settlements = { names, limits, places: { port: profile, isle: { tier: 'thorp' } } }
    return playerView(campaign({ journal: { market, settlements } }), player('ana')).journal.settlements
  }
  const shown = { tier: 'village', population: 'many' }
  // The thorp's name goes with the isle, which Ana doesn't know. The purse and maxRarity of the
  // port stay out in both cases.
  expect(view({ rarityOff: true })).toEqual({ names: { village: 'Hollow' }, places: { port: shown } })
  expect(view({ sale: 'refuse', saleLimits: { village: 9 } })).toEqual({
    names: { village: 'Hollow' },
    limits: { sale: 'refuse' },
    places: { port: { ...shown, saleLimit: 9 } },
  })
})
