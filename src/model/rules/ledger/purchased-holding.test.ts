/*
 * Checks which lot a ledger line leads back to when its buyer still has it. Each row changes a few
 * fields of one purchase by ana and names the holding that must be found, or none.
 */
import { expect, test } from 'vitest'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { holding } from '../../testing/campaign.ts'
import { purchasedHolding } from './purchased-holding.ts'

const bought = holding({ id: 'rope' })
const receipt = { stockId: 's', quantity: 1, holding: bought }

test.each([
  ['the one that its receipt names', { purchase: receipt }, 'rope'],
  ['also where an older line lacks its type', { purchase: receipt, transactionType: undefined }, 'rope'],
  ['without a receipt, the one that its id tells', {}, 'line-item'],
  ['nothing for a service', { purchase: { ...receipt, holding: null } }, undefined],
  ['nothing for a sale', { transactionType: 'sale' }, undefined],
  ['nothing for an older line that tells nothing', { transactionType: undefined }, undefined],
  ['nothing once it is somebody else’s', { id: 'given' }, undefined],
  ['nothing once it is used up', { id: 'gone' }, undefined],
] as const)('a purchase brought %s', (_, fields, id) => {
  // The row's fields come last, so an explicit undefined takes away the type, and another id
  // changes which lot is looked for without a receipt.
  const line = { id: 'line', purseId: 'ana', transactionType: 'purchase', ...fields } as LedgerLine
  // Ids ending in -item match what is derived from a line's id: given leads to ben's lot and gone
  // to one of quantity 0, and neither counts.
  const holdings = [
    bought,
    holding({ id: 'line-item' }),
    holding({ id: 'given-item', purseId: 'ben' }),
    holding({ id: 'gone-item', quantity: 0 }),
  ]
  expect(purchasedHolding(line, holdings)?.id).toBe(id)
})
