/*
 * Checks the text of the price explanation as a reader gets it, from a real breakdown through the
 * opened panel. Each case starts from a list price of 12 cp and names the viewer, because a secret
 * event reads differently for a player and for the DM.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import type { Negotiator, PriceBreakdown } from '#model/rules/prices/price-breakdown.ts'
import { shopPriceBreakdown, type ShopPriceOptions } from '#model/rules/prices/shop-price-breakdown.ts'
import { shop } from '#model/testing/campaign.ts'
import { PriceWhy } from './price-why.tsx'

const ana: Negotiator = { name: 'Ana', cha: 10, percent: 0, party: false }
/**
 * Charisma is passed twice, by itself and within the options, so it is taken from the negotiator
 * to keep the two alike.
 */
const price = (options: ShopPriceOptions, quantity = 1, fields = {}): PriceBreakdown =>
  shopPriceBreakdown(shop(fields), 12, options.negotiator?.cha ?? null, quantity, options)
/**
 * 1500 permille is half as much again: 12 cp becomes 18 cp, shown as +50% and +6 cp.
 */
const secret = { id: 'plot', name: 'The plot', permille: 1500, secret: true } as const

test.each<[string, PriceBreakdown, boolean, string[]]>([
  [
    'several for a party fund',
    price({ negotiator: { ...ana, cha: null, party: true } }, 3),
    false,
    ['List price 12 cp', '12 cp each × 3 ', 'Total 36 cp · 3 sp, 6 cp', 'The party fund pays; no one negotiates.'],
  ],
  [
    'a secret event, for a player',
    price({ events: [secret], negotiator: ana }),
    false,
    [
      'List price 12 cp',
      'Other adjustments +6 cp',
      'Total 18 cp · 1 sp, 8 cp',
      'Ana negotiates: Charisma 10, no discount.',
    ],
  ],
  [
    'a secret event, for the DM',
    price({ events: [secret] }),
    true,
    [
      'List price 12 cp',
      'Market event: The plot (secret: players see Other adjustments) +50% +6 cp',
      'Total 18 cp · 1 sp, 8 cp',
    ],
  ],
  [
    'a discount and a markup, whose labels tell the percent already',
    price({ negotiator: { ...ana, cha: 20, percent: 10 } }, 1, { sellRate: 0.5 }),
    false,
    ['List price 12 cp', 'Shop sells at 50% −6 cp', 'Ana negotiates: Charisma 20, 10% off +0 cp', 'Total 6 cp'],
  ],
])('the lines of %s', async (_, breakdown, dm, lines) => {
  render(<PriceWhy breakdown={breakdown} dm={dm} />)
  await userEvent.click(screen.getByRole('button', { name: 'Why this price?' }))
  // Comparing all children in order makes an extra, missing or moved line fail. In the discount
  // case, 10% of 6 cp is under one copper, hence "+0 cp" and a total of 6 cp.
  const shown = Array.from(screen.getByRole('region', { name: 'Price breakdown' }).children)
  expect(shown.map(({ textContent }) => textContent)).toEqual(lines)
})
