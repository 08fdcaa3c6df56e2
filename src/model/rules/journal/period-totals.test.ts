import { expect, test } from 'vitest'
import { ledgerTotals, movementParts } from './period-totals.ts'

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
  const totals = ledgerTotals([line('a', 50, 'sale'), line('b', -20, 'payment'), ...transfers])
  const parts = movementParts(totals)
  expect(parts.map(({ label, copper }) => `${label} ${copper}`).join(', ')).toBe(expected)
  expect(parts.reduce((sum, { copper }) => sum + copper, 0)).toBe(totals.net)
})
