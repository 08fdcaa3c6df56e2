/*
 * Checks that the parts shown for a net movement add up to it, and that a treasury's side of a
 * sale is left out unless its purse is asked for.
 */
import { expect, test } from 'vitest'
import { ledgerTotals, movementParts, periodTotals } from './period-totals.ts'

const line = (id: string, copper: number, transactionType: 'sale' | 'payment' | 'transfer') => ({
  id,
  purseId: 'ana',
  shopId: null,
  summary: '',
  at: 1,
  copper,
  transactionType,
})

test.each([
  ['nothing between purses', [], 'Received 50, Spent -20'],
  ['both sides of a gift', [line('c', -7, 'transfer'), line('d', 7, 'transfer')], 'Received 50, Spent -20'],
  ['only the giver', [line('c', -7, 'transfer')], 'Received 50, Spent -20, Internal transfers -7'],
])('a net is the sum of its parts, with %s', (_, transfers, expected) => {
  // Sale and payment make 30. With only the giver's -7 the net is 23, and 23 - 50 + 20 leaves -7
  // as transfers; with both sides it leaves 0, and that part is dropped.
  const totals = ledgerTotals([line('a', 50, 'sale'), line('b', -20, 'payment'), ...transfers])
  const parts = movementParts(totals)
  expect(parts.map(({ label, copper }) => `${label} ${copper}`).join(', ')).toBe(expected)
  expect(parts.reduce((sum, { copper }) => sum + copper, 0)).toBe(totals.net)
})

test('an evening has all that a sale at an exchange brought, whose treasury paid it', () => {
  const legs = [line('sale', 50, 'sale'), { ...line('paid', -50, 'transfer'), purseId: 'chest' }]
  const ledger = legs.map((leg, place) => ({
    ...leg,
    trade: { receiptId: 'r', leg: place === 0 ? ('owner' as const) : ('treasury' as const) },
  }))
  // Counting both legs would give a net of 0.
  expect(periodTotals(ledger, { startedAt: 0 })).toEqual({ received: 50, spent: 0, net: 50 })
  expect(periodTotals(ledger, { startedAt: 0 }, ['chest']).net).toBe(-50)
})
