/*
 * Drives the sell and split form as a user does, on an emptied device with a stored and published
 * campaign. Before each test the form is mounted and the arrows are ticked, so a test begins with
 * the whole stack of 5 chosen. Calling `show` again publishes another campaign under the mounted
 * form, which is how the tests change shops or goods in the middle of a sale.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, getSnapshot, publishTable } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { campaign, holding, purse, shop } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { SellAndSplitForm } from './sell-and-split-form.tsx'

const user = userEvent.setup()
const arrows = holding({ purseId: 'fund', name: 'Arrow', category: 'general', quantity: 5 })

const place = (id: string) => ({ id, name: id, kind: 'region' as const, parentId: null, description: '' })

/**
 * `show` reads this on each call, so a test can shrink the stack between two calls. It is set back
 * to 5 before each test, because the last one leaves it at 3.
 */
let quantity = 5
/**
 * The fields alter the usual shop, and further shops are put before it in the table. An option
 * list that begins with the usual shop thus proves the form's own order, not that of the table.
 */
const show = async (fields: Partial<Shop> = {}, ...elsewhere: Shop[]) => {
  const purses = [purse({ id: 'fund', name: 'Party fund', kind: 'party' }), purse()]
  const journal = { market: { currentLocationId: 'port', locations: [place('port'), place('isle')] } }
  const table = campaign({ purses, holdings: [{ ...arrows, quantity }], shops: [...elsewhere, shop(fields)], journal })
  const published = await changeCampaign(() => deepFreeze(table))
  // The change is stored first, then published inside `act`, so that React has rendered it before
  // the test goes on.
  act(() => publishTable(published))
}

beforeEach(async () => {
  quantity = 5
  await emptyDevice()
  setSeat(defaultSeat)
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  await show()
  // The purses are read from the ledger, so a later `show` reaches the form without mounting it
  // anew.
  const Form = () => <SellAndSplitForm purses={useLedgerValue(({ purses }) => purses) ?? []} onDone={() => {}} />
  const router = createRouter({ routeTree: createRootRoute({ component: Form }), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await user.click(await screen.findByRole('checkbox', { name: 'Sell Arrow' }))
})

// Two arrows at 50 copper bring 100, the 1 gp of the single share. A 9 stays in the field as typed
// and gets a message, instead of being cut to 5.
test('as many are sold as are typed in place of the whole stack', async () => {
  const count = screen.getByLabelText<HTMLInputElement>('How many Arrow to sell')
  await user.type(count, '{Backspace}2')
  expect(count.value).toBe('2')
  await screen.findByText('each gets 1 gp', { exact: false })
  await user.clear(count)
  await user.type(count, '9')
  expect(count.value).toBe('9')
  await screen.findByText('Enter at most 5.')
})

// Five arrows at 50 copper make 250, which is more than the 200 in the merchant's purse. The
// proceeds have to be shown although no plan can be made.
test('what a merchant can’t afford is told with its sum', async () => {
  await show({ merchantPurse: 200, keeper: 'Mira' })
  const proceeds = await screen.findByText(/^Proceeds/)
  await waitFor(() => expect(proceeds.textContent).toBe('Proceeds 2 gp, 5 sp · Mira has only 2 gp to spend.'))
})

test('a vendor whom the DM hides is no place to sell at', async () => {
  await show({ blackMarket: true })
  await screen.findByText(/^No shop here is open to buy/)
  await screen.findByText(/Other shops here: .* \(hidden\)/)
})

// The party is at "port". The far shop is first in the table, yet it has to come second in the
// list.
test('the sale begins at a shop within reach, and the DM may go on to those elsewhere', async () => {
  await show({ locationId: 'port' }, shop({ id: 'far', name: 'Across the sea', locationId: 'isle' }))
  const select = screen.getByRole<HTMLSelectElement>('combobox', { name: 'Sell at' })
  await waitFor(() => expect([...select.options].map(({ value }) => value)).toEqual([shop().id, 'far']))
  expect(select.selectedIndex).toBe(0)
})

// The arrows are of the category "general", as is the first shop expected, while the inn stands
// first in the table.
test('whoever buys some of the goods comes before the inn where the party is', async () => {
  await show({ category: 'general' }, shop({ id: 'inn', category: 'inn', locationId: 'port' }))
  const select = screen.getByRole<HTMLSelectElement>('combobox', { name: 'Sell at' })
  await waitFor(() => expect([...select.options].map(({ value }) => value)).toEqual([shop().id, 'inn']))
})

test('a review ends when its shop closes, and doesn’t come back by itself', async () => {
  await user.click(screen.getByRole('button', { name: 'Review sale & split' }))
  await screen.findByRole('heading', { name: /^Sell Arrow ×5/ })
  await show({ closed: true })
  expect((await screen.findByRole('alert')).textContent).toMatch(/^Nothing was sold or split\. No shop here is open/)
  await show()
  // The closed shop has ended the review for good: reopening brings back the form, not the
  // heading.
  expect(screen.queryByRole('heading', { name: /^Sell Arrow/ })).toBeNull()
  await screen.findByRole('form', { name: 'Sell and split' })
})

test('what was reviewed is sold, or nothing: who takes a part of it meanwhile changes no sale', async () => {
  await user.click(screen.getByRole('button', { name: 'Review sale & split' }))
  await screen.findByRole('heading', { name: /^Sell Arrow ×5/ })
  // The review was of 5 and 3 are left. The sale must not quietly shrink to 3, so the whole of it
  // is refused.
  quantity = 3
  await show()
  const fault = (await screen.findByRole('alert')).textContent
  expect(fault).toMatch(/^Nothing was sold or split\. Only 3 × Arrow are in Party fund\./)
})
