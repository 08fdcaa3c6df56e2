/*
 * Runs ledger lines through propertyRecords and then recordsByProperty, and checks which property
 * ends up with which line ids, in what order. The small builders give lines and rules the same
 * purse, name and amount, so ids, transaction types and purchases decide the outcome.
 */
import { expect, test } from 'vitest'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { holding } from '../../testing/campaign.ts'
import { propertyRecords, recordsByProperty } from './property-records.ts'

const inn = holding({ id: 'inn', name: 'Inn', kind: 'property' })
const rule = (id: string, holdingId: string): FinanceRule => ({
  id,
  name: 'Inn',
  purseId: 'ana',
  kind: 'income',
  copper: 200,
  periodDays: 30,
  holdingId,
  active: true,
  carryDays: 0,
  arrears: 0,
})
const line = (id: string, fields: Partial<LedgerLine> = {}): LedgerLine => ({
  id,
  purseId: 'ana',
  shopId: null,
  summary: 'Inn',
  copper: 200,
  at: 1,
  transactionType: 'payment',
  ...fields,
})

// The id `days-1-plan-income` ends in both `plan-income` and `income`, and the longer agreement id
// has to win, or the inn's income would go to the farm. The wages rule has an empty holdingId, the
// gift is a transfer, and the last line shares no more than a name, so these drop out.
test('a property has the lines that brought it and that settled its agreements, and none for its name', () => {
  const rules = [rule('plan-income', 'inn'), rule('income', 'farm'), rule('wages', '')]
  const ledger = [
    line('buy', { transactionType: 'purchase', listingPurchase: { listingId: 'l', quantity: 1, holding: inn } }),
    line('days-1-plan-income', { at: 30 }),
    line('days-1-income', { at: 30 }),
    line('days-1-wages'),
    line('gift-plan-income', { transactionType: 'transfer' }),
    line('Inn'),
  ]
  const found = recordsByProperty(propertyRecords(ledger, rules), rules)
  expect(Object.fromEntries([...found].map(([id, records]) => [id, records.map((record) => record.id)]))).toEqual({
    inn: ['days-1-plan-income', 'buy'],
    farm: ['days-1-income'],
  })
})

// Both lines have the same `at`, so the stable sort leaves them in the order their ids were first
// met.
test('what an ended session tells too counts once', () => {
  const bought = { listingPurchase: { listingId: 'l', quantity: 1, holding: inn } }
  const present = propertyRecords([line('buy', bought)], [])
  const archived = propertyRecords([line('buy', bought), line('lost', bought)], [])
  expect(
    recordsByProperty([...present, ...archived], [])
      .get('inn')
      ?.map(({ id }) => id),
  ).toEqual(['buy', 'lost'])
})
