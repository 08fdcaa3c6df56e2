/*
 * Checks how edited rows become items again: what is kept from the original, what a new row starts
 * with, and which message a bad row gives.
 */
import { expect, test } from 'vitest'
import type { ShopListItem } from '#model/records/shops/shop-lists.ts'
import { parseShopListRows, shopListEditorRow, type ShopListRow } from './shop-list-rows.ts'

/**
 * The two prices differ on purpose. An untouched price must keep 100 as `baseCopper`, while typing
 * "2 gp" must set both to 200.
 */
const rope: ShopListItem = {
  name: 'Rope',
  copper: 120,
  baseCopper: 100,
  quantity: 4,
  notes: 'Hemp',
  rarity: 'uncommon',
  lineId: 'line',
}
const row = (fields: Partial<ShopListRow>): ShopListRow => ({
  key: 'new-0',
  name: '',
  price: '',
  quantity: '',
  ...fields,
})
const ropeRow = shopListEditorRow(rope, 0)

test.each([
  ['as it was', ropeRow, rope],
  ['with another name', { ...ropeRow, name: ' Line ' }, { ...rope, name: 'Line' }],
  ['with another price', { ...ropeRow, price: '2 gp' }, { ...rope, copper: 200, baseCopper: 200 }],
  ['priced in plain gold', { ...ropeRow, price: '2' }, { ...rope, copper: 200, baseCopper: 200 }],
  ['without a quantity', { ...ropeRow, quantity: ' ' }, { ...rope, quantity: null }],
  [
    'that is new',
    row({ name: 'Oil', price: '5 cp', quantity: '0' }),
    { name: 'Oil', copper: 5, baseCopper: 5, quantity: 0, notes: '', rarity: 'common' },
  ],
])('an item %s is saved, and blank rows are not', (_how, typed, item) => {
  // Blank rows stand on both sides, one holding just a space as its price, and neither may yield
  // an item or a complaint.
  expect(parseShopListRows([row({}), typed, row({ price: ' ' })])).toEqual([item])
})

test.each([
  [{ price: '2 gp' }, 'Every item needs a name.'],
  [{ name: 'Oil', price: 'cheap' }, 'Enter a price for Oil, such as 2 gp or 15 cp.'],
  [{ name: 'Oil', price: '5', base: { ...rope, copper: 4 } }, 'Oil: 5 can mean 5 cp or 5 gp: write which.'],
  [
    { name: 'Oil', price: '5 cp', quantity: '1.5' },
    'Choose a whole quantity of zero or more for Oil, or leave it blank for unlimited.',
  ],
])('%j: %s', (fields, problem) => {
  // The good rope row comes first, so the message shows that one bad row refuses the whole list,
  // not just itself.
  expect(parseShopListRows([ropeRow, row(fields)])).toBe(problem)
})
