import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, getSnapshot, publishTable } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { campaign, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ShopEditor } from './shop-editor.tsx'

const user = userEvent.setup()

beforeEach(async () => {
  await emptyDevice()
  localStorage.clear()
  setSeat(defaultSeat)
})

async function editShop(fields: Partial<Shop> = {}) {
  const table = campaign({ purses: [purse()], shops: [shop(fields)], stock: [stockLine()] })
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  publishTable(await changeCampaign(() => deepFreeze(table)))
  const Screen = () => {
    const stored = useLedgerValue(({ shops }) => shops[0])
    return stored && <ShopEditor shop={stored} onDirty={() => {}} onRemoved={() => {}} />
  }
  const router = createRouter({ routeTree: createRootRoute({ component: Screen }), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await screen.findByLabelText('Shopkeeper')
}

const stored = () => getSnapshot().table?.shops[0]
const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label, { exact: false })
const retype = async (label: string, text: string) => {
  await user.clear(field(label))
  if (text) await user.type(field(label), text)
}

test('an empty name keeps the old one, and the rest is saved', async () => {
  await editShop()
  await retype('Shop name', '')
  await retype('Shopkeeper', 'Ada')
  screen.getByText('Unsaved: Shop details')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await screen.findByText('Shop details: Saved.')
  expect(stored()).toMatchObject({ name: 'The Full Sack', keeper: 'Ada' })
})

test('somebody who trades meanwhile changes the purse, and not what is being typed beside it', async () => {
  await editShop({ merchantPurse: 500, merchantPurseRefill: 500 })
  await retype('Refill on restock', '9 gp')
  await act(async () => {
    const trade = (copper: number) => (table: ReturnType<typeof campaign>) =>
      deepFreeze({ ...table, shops: table.shops.map((each) => ({ ...each, merchantPurse: copper })) })
    publishTable(await changeCampaign(trade(120)))
  })
  expect([field('Purse now').value, field('Refill on restock').value]).toEqual(['1 gp, 2 sp', '9 gp'])
  await user.click(screen.getByRole('button', { name: 'Apply purse settings' }))
  await screen.findByText('Merchant purse settings saved.')
  expect(stored()).toMatchObject({ merchantPurse: 120, merchantPurseRefill: 900 })
})

test('an amount that can’t be read names its field, and saves nothing', async () => {
  await editShop({ merchantPurse: 500 })
  await retype('Most paid for one item', 'plenty')
  await user.click(screen.getByRole('button', { name: 'Apply purse settings' }))
  await screen.findByText('Most paid for one item: enter an amount such as 100 gp or 12 gp, 3 sp.')
  expect(stored()?.purchaseLimit).toBeUndefined()
})

test.each([
  ['-4', 0],
  ['', null],
  ['many', 3],
])('a quantity of "%s" leaves %s on the shelf', async (text, left) => {
  await editShop()
  await retype('Quantity of Lantern', text)
  await user.tab()
  await waitFor(() => expect(getSnapshot().table?.stock[0]?.quantity).toBe(left))
  await waitFor(() => expect(field('Quantity of Lantern').value).toBe(left === null ? '' : String(left)))
})
