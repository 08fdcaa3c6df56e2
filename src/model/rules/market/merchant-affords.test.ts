/*
 * Checks what a player learns of a merchant's hidden purse. The first test runs real shop payouts
 * through the view and then through the notice a seller reads. The second compares a view that has
 * already answered once with a fresh one, so that reusing earlier payouts can't change the answer.
 */
import { expect, test } from 'vitest'
import { campaign, holding, shop } from '../../testing/campaign.ts'
import { shopRules } from '../prices/shop-rules.ts'
import { merchantAffordsView } from './merchant-affords.ts'
import { merchantAffordNotice } from './merchant-purse.ts'
import { playerPayouts } from './quote-sale.ts'

test('a hidden purse tells what it can pay for, and nothing of what it holds', () => {
  // With a purse of 100 and three of each: 30 makes 90, so all; 40 makes 120, but one fits, so
  // some; 101 is too much even once. What pays 0 gets no entry.
  const lots = [30, 40, 101, 0].map((unitCopper) =>
    holding({ id: `at-${unitCopper}`, unitCopper, quantity: 3, category: 'general' }),
  )
  // The shop doesn't buy this category, so its payout is 0 and it is left out as well.
  const foreign = holding({ id: 'foreign', category: 'smith' })
  const seller = shop({ buyRate: 1, merchantPurse: 100, merchantPurseRefill: 500 })
  const payouts = playerPayouts(seller, shopRules(campaign(), seller))
  const seen = merchantAffordsView(payouts)(seller, [...lots, foreign])
  expect(seen.merchantAffords).toEqual({ 'at-30': 'all', 'at-40': 'some', 'at-101': 'none' })
  expect(seen).not.toHaveProperty('merchantPurse')
  expect(seen).not.toHaveProperty('merchantPurseRefill')
  // The quantity also stands in for the copper amount, which isn't read here because the copy has
  // no purse.
  const warning = (id: string, quantity: number) =>
    merchantAffordNotice(seen, { id, quantity: 3 }, quantity, quantity, 'player')
  // A single unit of a "some" lot brings no warning, since one is known to fit.
  expect([warning('at-30', 3), warning('at-40', 1)]).toEqual([undefined, undefined])
  expect([warning('at-40', 2), warning('at-40', 3), warning('at-101', 1)]).toEqual([
    'Mira may not afford that many. If not, nothing is sold.',
    'Mira may not afford all of them. If not, nothing is sold.',
    "Mira can't afford this item.",
  ])
})

test.each([
  ['a new one', [30, 35, 40, 101]],
  ['a new one at the end', [30, 40, 101, 102]],
  ['one that is gone', [40, 101]],
  ['the last one gone', [30, 40]],
  ['nothing left', []],
  ['one in the place of another', [30, 50, 101]],
])('what a hidden purse can pay for follows the goods: %s', (_, copper) => {
  const lots = [30, 35, 40, 50, 101, 102].map((unitCopper) =>
    holding({ id: `at-${unitCopper}`, unitCopper, quantity: 3 }),
  )
  // Each call gives a new list of the same lot objects, so the view has to compare the lists anew.
  const lotsAt = (prices: readonly number[]) => lots.filter((lot) => prices.includes(lot.unitCopper ?? 0))
  const seller = shop({ buyRate: 1, merchantPurse: 100, merchantPurseRefill: 500 })
  const payoutOf = ({ unitCopper = 0 }: { unitCopper?: number }) => unitCopper
  const view = merchantAffordsView(payoutOf)
  view(seller, lotsAt([30, 40, 101]))
  expect(view(seller, lotsAt(copper))).toEqual(merchantAffordsView(payoutOf)(seller, lotsAt(copper)))
})
