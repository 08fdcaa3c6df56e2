/*
 * Checks the price rules end to end: from a stored realm to a list price, through events, faction
 * standing, markup and Charisma to what a buyer pays or a seller gets. The thread through it is
 * that a breakdown's base and lines add up in whole copper to its unit price, for the DM and for
 * players alike. Hand-worked cases pin single rules, while two seeded loops try thousands of
 * mixtures. The second loop works out the expected price in plain integers, independently of the
 * code under test.
 */
import { describe, expect, test } from 'vitest'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { campaign, holding, purse, shop, stockLine } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { quotePurchase } from '../market/quote-purchase.ts'
import { barterCoinsToAdd, barterValuationBreakdown } from './barter-valuation.ts'
import { markupLabel, markupTextForDm } from './black-market.ts'
import { breakdownForViewer } from './breakdown-for-viewer.ts'
import { categoryFactor, listPrice, listPriceFactors } from './list-price.ts'
import { listPriceDerivation } from './list-price-derivation.ts'
import { listingPriceBreakdown } from './listing-price.ts'
import { negotiatorFor } from './negotiator.ts'
import type { PriceBreakdown } from './price-breakdown.ts'
import type { FactionPriceEntry, PriceEvent } from './price-rates.ts'
import { normalizeRealm, realmDefaults } from './realm-conditions.ts'
import { examplePricesText, realmSummary } from './realm-text.ts'
import { sellPayoutBreakdown } from './sell-payout-breakdown.ts'
import { shopAskingPrice, shopPriceBreakdown } from './shop-price-breakdown.ts'

/**
 * The neutral input: its factors leave a base price as it is, so each case below shows the effect
 * of just what it overrides.
 */
const modest = { wealth: 'modest', rarity: 'common', priceScale: 1, category: 'provisions', realm: undefined } as const

// A missing or unreadable setting falls back to its usual value, but null goes through
// Number(null) as 0 and is then raised to the least allowed, 0.5 for inflation. Season 2.5 becomes
// 3 because seasons are rounded after clamping.
test.each([
  ['nothing', undefined, {}],
  ['rounded season', { season: 2.5 }, { season: 3 }],
  ['out of range', { season: 7, inflation: 9, roads: -1 }, { season: 4, inflation: 2.5, roads: 0 }],
  ['null counts as nought', { inflation: null }, { inflation: 0.5 }],
  ['no number', { inflation: 'high', season: 'x' }, {}],
])('a stored realm with %s reads within its ranges', (_, stored, differs) => {
  expect(normalizeRealm(stored)).toEqual({ ...realmDefaults, ...differs })
})

// A base of 0 still lists at 1 cp, and so does the last case, where every factor pulls down. Rare
// smith's work shows one factor alone: 7500 × 1.7 = 12,750.
test.each([
  [2, modest, 2],
  [0, modest, 1],
  [100, { ...modest, realm: { season: 0 } }, 150],
  [7500, { ...modest, rarity: 'rare', category: 'smith' }, 12_750],
  [
    100,
    {
      wealth: 'princely',
      rarity: 'magic',
      priceScale: 3,
      category: 'jewels',
      realm: { season: 3, inflation: 2.5, scarcity: 2 },
    },
    8394,
  ],
  [1, { ...modest, wealth: 'poor', priceScale: 0.1, realm: { season: 3, inflation: 0.5 } }, 1],
] as const)('an item of %i cp lists at its price', (base, input, price) => expect(listPrice(base, input)).toBe(price))

test('a category bears only so much pressure, and the factors say so', () => {
  const realm = { season: 0, shortage: 2, war: 2, plague: 2, roads: 0 }
  // The troubles together would multiply provisions by 7.6608; the category is held at 4.
  expect(categoryFactor('provisions', realm)).toBe(4)
  // The limit is told as a factor of its own, 4 / 7.6608 or about 0.52, so that the listed factors
  // still multiply to the price.
  expect(listPriceFactors(100, { ...modest, realm })?.pressureLimit).toBeCloseTo(4 / 7.6608, 10)
  // Without a realm a mixed category has no factors to explain, which is told as undefined and not
  // as a list of ones.
  expect(listPriceFactors(100, { ...modest, category: 'mixed' })).toBeUndefined()
})

test('the realm is told in words', () => {
  // Shortage and plague are not stored here, so they read as 0 and leave no words behind.
  expect(realmSummary({ season: 0, war: 2, roads: 0 }, { dollars: false })).toBe('Winter · heavy war · roads closed.')
  // The usual realm leaves the loaf at 2 cp; the rare shirt is 7500 × 1.7 = 12,750 cp, which is
  // 127 gp and 5 sp.
  expect(examplePricesText({}, { dollars: false })).toBe(
    'Example: a shop of average wealth charges 2 cp for a barley loaf and 127 gp, 5 sp for a mail shirt.',
  )
})

// Each limit belongs to the lower word: 1.1 is still a Fair Deal and 1.101 no longer is.
test('markups have a word up to and with their limit', () => {
  expect([1.1, 1.101, 2, 2.001].map(markupLabel)).toEqual([
    'Fair Deal',
    'Slightly Above Average',
    'Steep',
    'Highway Robbery',
  ])
  expect(markupTextForDm(2, 'descriptions', true)).toBe('+100%, players see Steep')
})

/**
 * Adds the lines to the base, which must give the unit price. A rule that changes a price without
 * a matching line fails here.
 */
const sum = ({ base, factors }: PriceBreakdown) => factors.reduce((total, line) => total + line.copper, base.copper)
const keys = (breakdown: PriceBreakdown) => breakdown.factors.map((line) => line.key)
/**
 * A rate of 1000 permille leaves a price alone, so 1100 adds a tenth. The name repeats the id
 * because no test here depends on it.
 */
const event = (id: string, permille: number, secret?: true): PriceEvent => ({ id, name: id, permille, secret })

describe('a breakdown adds up to the unit price', () => {
  test('for any mix of rules, for the DM and for players', () => {
    let state = 11
    // A small Lehmer generator with a fixed start, so each run tries the same cases. The product
    // stays far below 2^53 and is therefore exact. One more roll anywhere in the loop shifts all
    // the cases after it.
    const roll = (below: number) => (state = (state * 48271) % 2147483647) % below
    for (let round = 0; round < 3000; round += 1) {
      const events = Array.from({ length: roll(4) }, (_, index) =>
        event(`e${index}`, 50 + roll(9000), roll(2) ? true : undefined),
      )
      // Percents run from -90 to 59. They stay above -100, because a sale divides by the faction
      // rate and a rate of 0 would have no answer.
      const factions = Array.from({ length: roll(3) }, (_, index): FactionPriceEntry => ({
        id: `f${index}`,
        name: 'Guild',
        tier: 'Friendly',
        percent: roll(150) - 90,
        hidden: roll(2) ? true : undefined,
      }))
      // About a third of the rounds sell at exactly 1, the case in which no markup line is written
      // and any leftover copper needs a rounding line.
      const rates = {
        sellRate: roll(3) ? roll(500) / 100 : 1,
        buyRate: roll(300) / 100,
        blackMarket: roll(2) === 1,
        blackMarketPremium: 1.01 + roll(300) / 100,
      }
      const cha = roll(2) ? null : roll(31)
      const options = { events, factions }
      const seller = shop({ ...rates, purchaseLimit: roll(2) ? roll(5000) : undefined, offListPercent: roll(101) })
      const received = roll(1500)
      const settlementLimit = { copper: roll(3000), mode: roll(2) ? 'refuse' : 'pay-limit', place: 'Dale' } as const
      for (const breakdown of [
        shopPriceBreakdown(shop(rates), roll(20_000), cha, 3, options),
        sellPayoutBreakdown(seller, roll(20_000), 2, holding({ category: 'smith' }), {
          ...options,
          settlementLimit,
        }),
        barterValuationBreakdown(barterCoinsToAdd(1000, received, 80), {
          npcName: 'Mira',
          given: 1000,
          received,
          acceptPercent: 80,
        }),
      ]) {
        // Players see hidden lines renamed or merged, and the merging must not lose a copper.
        for (const isDm of [true, false]) {
          const seen = breakdownForViewer(breakdown, isDm)
          expect(sum(seen)).toBe(breakdown.unit)
          // No two lines may share a key, even after several secret events were merged for a
          // player.
          expect(new Set(keys(seen)).size).toBe(seen.factors.length)
        }
      }
    }
  })

  test('with no rules at work there are no lines', () =>
    expect(shopPriceBreakdown(shop(), 777, null)).toMatchObject({ factors: [], unit: 777, total: 777 }))

  // The lines run 10 → 100 → 1000, and then the limit takes back 900 to leave ten times the base,
  // 100.
  test('events stop at ten times the price, and the limit has its line', () => {
    const price = shopPriceBreakdown(shop(), 10, null, 1, { events: [event('a', 10_000), event('b', 10_000)] })
    expect([keys(price), price.unit]).toEqual([['event-a', 'event-b', 'event-limit'], 100])
  })

  test('hundreds of events may push and pull at once', () => {
    // Two events in three multiply by ten and the third divides by ten, so together they make
    // 10^100 before the limit. Shown amounts must be capped on the way, or the differences between
    // them would no longer be exact whole numbers.
    const events = Array.from({ length: 300 }, (_, index) =>
      event(`e${index}`, index % 3 ? 10_000 : 100, index % 2 ? true : undefined),
    )
    const price = shopPriceBreakdown(shop(), 12_345, null, 1, { events })
    expect(price.unit).toBe(123_450)
    for (const isDm of [true, false]) expect(sum(breakdownForViewer(price, isDm))).toBe(price.unit)
  })

  // The DM's lines are +100, +550 and -165, for a price of 1485. Players get the 550 under the key
  // "other", between the two public events, since the order of the lines is kept.
  test('a secret event between public ones becomes one line in its place', () => {
    const events = [event('a', 1100), event('b', 1500, true), event('c', 900)]
    const seen = breakdownForViewer(shopPriceBreakdown(shop(), 1000, null, 1, { events }), false)
    expect(keys(seen)).toEqual(['event-a', 'other', 'event-c'])
    // The DM's label itself says "secret", so passing on either the label or the flag would give
    // the event away.
    expect(JSON.stringify(seen)).not.toContain('secret')
  })

  // 101 × 1.5 = 151.5 rounds to 152, hence 51 copper. The players' line must not carry the
  // percent, as the campaign shows descriptions only.
  test('a black-market markup is told to players as the campaign has it', () => {
    const price = shopPriceBreakdown(shop({ blackMarket: true }), 101, null)
    expect(price.factors).toMatchObject([{ label: 'Black-market markup +50% (players see "Pricey")', copper: 51 }])
    expect(breakdownForViewer(price, false).factors).toEqual([
      { key: 'black-market', label: 'Black-market markup: Pricey', copper: 51 },
    ])
  })
})

test('no rates make anything free', () => {
  // At a rate of 0.5 the candle comes to 1 × 0.8 × 0.5 = 0.4 cp, which rounds to 0 and is raised
  // to 1. Only a rate of 0 makes it free.
  const candle = (sellRate: number) => shopPriceBreakdown(shop({ sellRate }), 1, null, 1, { events: [event('a', 800)] })
  expect([0.5, 0].map(candle)).toMatchObject([{ unit: 1 }, { unit: 0 }])
  // The copper that raises the price to 1 must have its own line, or the lines would end at 0.
  expect(sum(candle(0.5))).toBe(1)
})

test('half a copper is rounded up, whatever rates make it', () => {
  // 30 × 1.15 = 34.5 and 50 × 1.15 = 57.5. A floating-point number cannot hold 1.15 exactly, so
  // plain multiplication could land just under the half. The markup line takes in the rounding, so
  // no second line appears.
  const at115 = [30, 50].map((list) => shopPriceBreakdown(shop({ sellRate: 1.15 }), list, null))
  expect(at115.map(({ unit, factors }) => [unit, factors.map(({ key }) => key)])).toEqual([
    [35, ['markup']],
    [58, ['markup']],
  ])
  const chance = new Chance(17)
  let halves = 0
  for (let round = 0; round < 3000; round += 1) {
    const [copper, permille, percent] = [
      chance.below(5000),
      chance.pick([500, 900, 1000, 1150]),
      chance.pick([-20, 0, 0, 25]),
    ]
    // Rates are drawn as whole twentieths, which lets the expected price be worked out in
    // integers.
    const [sell, buy] = [chance.below(40), chance.below(40)]
    const events = [event('a', permille)]
    const factions = [{ id: 'f', name: 'Guild', tier: 'Hated', percent }]
    const rates = shop({ sellRate: sell / 20, buyRate: buy / 20 })
    // Rounds over / under to the nearest whole, halves up, without fractions: 69 / 2 gives
    // floor(140 / 4) = 35. It also counts the exact halves it meets.
    const nearest = (over: number, under: number) => {
      if ((2 * over) % under === 0 && over % under > 0) halves += 1
      return Math.floor((2 * over + under) / (2 * under))
    }
    const seen = { copper, permille, percent, sell, buy }
    // The price in units of 1 / 2,000,000 copper: 1000 for permille, 100 for percent and 20 for
    // the rate.
    const exact = copper * permille * (100 + percent) * sell
    // A positive price that rounds to 0 becomes 1 through Math.sign, while a true 0 stays 0.
    const asked = nearest(exact, 2_000_000) || Math.sign(exact)
    expect(shopPriceBreakdown(rates, copper, null, 1, { events, factions }).unit, JSON.stringify(seen)).toBe(asked)
    // For a sale the faction rate moves below the line, since disliked sellers get less. The
    // asking price still caps the result.
    expect(sellPayoutBreakdown(rates, copper, 1, undefined, { events, factions }).unit, JSON.stringify(seen)).toBe(
      Math.min(asked, nearest(copper * permille * buy * 100, 20_000 * (100 + percent))),
    )
  }
  // Without enough exact halves the loop would pass and prove nothing about them.
  expect(halves).toBeGreaterThan(50)
})

describe('selling', () => {
  test('what is off the list fetches less, rounded down', () => {
    // The smith would pay 7; half of that is 3.5, and this rule rounds down to 3.
    const smith = shop({ category: 'smith', buyRate: 1, offListPercent: 50 })
    expect(sellPayoutBreakdown(smith, 7, 1, holding({ category: 'cloth' })).unit).toBe(3)
  })

  test('half a copper is rounded up, whatever rates made it', () => {
    // 15 × 0.7 / 1.5 × 0.5 = 3.5, which gives 4. The division by 1.5 has no finite decimal, so the
    // half survives only if nothing is rounded before the end.
    const factions = [{ id: 'f', name: 'Guild', tier: 'Hated', percent: 50 }]
    expect(sellPayoutBreakdown(shop(), 15, 1, undefined, { events: [event('a', 700)], factions }).unit).toBe(4)
  })

  test('no shop pays more than it charges', () => {
    // Five times the value would be 5000; the shop's own asking price of 1000 stops it.
    expect(sellPayoutBreakdown(shop({ buyRate: 5 }), 1000).unit).toBe(1000)
  })

  test.each([
    [900, { buyRate: 0.5 }],
    [950, { buyRate: 0.95 }],
    [1000, { buyRate: 1 }],
    [500, { buyRate: 0.5, sellRate: 0.5 }],
    [900, { buyRate: 1, purchaseLimit: 300 }],
    [900, { buyRate: 1, acceptedCategories: ['cloth'] }],
  ])('with Charisma 20 somebody pays %i, and no friend sells it back at a profit: %o', (unit, fields) => {
    // Ten percent off makes 900 of 1000. The buyer pays that or what the shop itself would pay for
    // the item, whichever is more: 950 at a buy rate of 0.95. At half rates both ways, 450 is
    // lifted to 500.
    const negotiator = { name: 'Ana', cha: 20, percent: 10, party: false }
    const price = quotePurchase(campaign(), { line: stockLine({ copper: 1000 }), shop: shop(fields), negotiator })
    expect([price.unit, sum(price)]).toEqual([unit, unit])
  })

  // Both limits hold for one unit, not for the whole sale, so two units fetch twice the limit.
  test('neither a shop nor a town pays more than its limit', () => {
    const settlementLimit = { copper: 300, mode: 'pay-limit', place: 'Dale' } as const
    expect(sellPayoutBreakdown(shop({ purchaseLimit: 200 }), 1000, 2)).toMatchObject({ unit: 200, total: 400 })
    expect(sellPayoutBreakdown(shop(), 1000, 2, undefined, { settlementLimit })).toMatchObject({
      unit: 300,
      total: 600,
    })
  })

  test('a town limit refuses players and warns the DM', () => {
    const settlementLimit = { copper: 100, mode: 'refuse', place: 'Dale' } as const
    const refused = sellPayoutBreakdown(shop(), 1000, 1, undefined, { settlementLimit })
    // A refused sale keeps its unit price of 500. Callers must look at "refused" and not take a
    // price as consent.
    expect([refused.unit, refused.refused]).toEqual([
      500,
      "Shops in Dale pay at most 1 gp for one item; this one would fetch 5 gp, so this shop won't buy it.",
    ])
    const warned = sellPayoutBreakdown(shop(), 1000, 1, undefined, { settlementLimit, settlementExempt: true })
    expect(warned.warning).toMatch(
      /players would be refused\. You're the DM, so this sale goes through at 5 gp each\.$/,
    )
  })

  test('an unidentified item is paid by what players think it is', () => {
    // The real 900,000 must leave no trace in the breakdown, or the payout would tell players what
    // the stick is.
    const wand = holding({ unitCopper: 900_000, unidentified: { name: 'A stick', value: 40 } })
    expect(sellPayoutBreakdown(shop(), 900_000, 1, wand)).toMatchObject({ base: { copper: 40 }, unit: 20 })
  })
})

test('a list price is explained only while today’s rates still give it', () => {
  // Rare adds 70% to a base of 100, which matches the stored 170. At 171 the factors no longer
  // explain the price, so there is no derivation at all.
  const line = stockLine({ baseCopper: 100, copper: 170, rarity: 'rare' })
  expect(listPriceDerivation(shop(), line, {})).toMatchObject([{ key: 'rarity', percent: 70, copper: 70 }])
  expect(listPriceDerivation(shop(), { ...line, copper: 171 }, {})).toBeUndefined()
})

// At 80% of 1000 the barter needs 800: from 700 it lacks 100, and from 791 it lacks 9, rounded up
// to 10.
test('a barter lacks what makes it acceptable, in steps of 10 cp', () =>
  expect([700, 791, 800, 900].map((received) => barterCoinsToAdd(1000, received, 80))).toEqual([100, 10, 0, 0]))

test('an asking price beyond all coins is refused', () => {
  expect(() => shopAskingPrice(shop({ sellRate: 5 }), 900_000_000_000)).toThrow(
    'The asking price exceeds the supported coin limit.',
  )
})

test.each([
  ['character', 16, [940, 2820], [{ label: 'Ana negotiates: Charisma 16, 6% off', percent: -6, copper: -60 }]],
  ['character', 10, [1000, 3000], []],
  ['party', 16, [1000, 3000], []],
] as const)('what is listed costs a %s with Charisma %i what the breakdown says', (kind, cha, sums, factors) => {
  // The sheet and its scores are copied, so only Charisma differs from the blank sheet.
  const sheet = blankCharacterSheet()
  const payer = purse({ kind, sheet: { ...sheet, scores: { ...sheet.scores, cha } } })
  const negotiator = negotiatorFor(payer, [])
  // A party has no single negotiator, so its Charisma is null and the price stays at 1000 whatever
  // the sheet says.
  const { unit, total, ...price } = listingPriceBreakdown(1000, negotiator?.cha ?? null, 3, { negotiator })
  expect([unit, total]).toEqual(sums)
  expect(price.factors).toMatchObject(factors)
})
