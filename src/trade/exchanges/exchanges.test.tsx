/*
 * Runs the exchange screens against the device's real storage and ledger, with no mocks in
 * between. A test builds a campaign table, stores and renders it through open, then acts as a user
 * would. To change the campaign under an open page it stores another table and calls showNewest,
 * and the moment between those two steps is itself under test. The seat is shared by the whole
 * module, so a test that plays a player sets it before opening, and it is put back afterwards.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { emptyTradeEconomy } from '#model/records/trade/trade-economy.ts'
import type { TradeReceipt } from '#model/records/trade/trade-receipt.ts'
import { holding } from '#model/testing/campaign.ts'
import { corner, fair, wheat, wheatOffer } from '#model/testing/fair.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { GlobalMarketClosedCard } from './global-market-closed-card.tsx'
import { MapExchangeService } from './map-exchange-service.tsx'
import { TradeEconomyPanel } from './trade-economy-panel.tsx'

// The test's page has no layout to scroll.
Element.prototype.scrollIntoView = () => {}

// Each test starts on an empty device, so no stored campaign reaches the next one.
beforeEach(emptyDevice)
afterEach(() => setSeat(defaultSeat))

/**
 * The order matters: the device's campaign has to be ready before the table can replace it, and
 * the page renders only once the ledger follows. What followCampaign returns runs when the test
 * ends and stops the following. The router has a single root route, enough for components that
 * need a router around them.
 */
async function open(table: CampaignTable, component: () => ReactNode = TradeEconomyPanel) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}

/**
 * Nine goods, one more than the list shows at first. The accented name is there for the search.
 */
const goods = ['Ale', 'Barley', 'Coal', 'Dye', 'Écru cloth', 'Furs', 'Glass', 'Hay', 'Wheat'].map((name, index) => ({
  ...wheat,
  id: `good-${index}`,
  name,
}))

/**
 * Another ask price means other terms for the same goods, which is how the tests below change an
 * offer under an open order.
 */
const manyGoods = (askCopper = 30) =>
  fair({
    economy: {
      commodities: goods,
      exchanges: [{ ...corner, offers: goods.map(({ id }) => ({ ...wheatOffer, commodityId: id, askCopper })) }],
    },
  })

const quotes = () =>
  within(screen.getByRole('list', { name: 'Commodity quotes' })).getAllByRole('button', { name: /^View/ })
/**
 * A function and not an element, so that each call finds the field as it is after the latest
 * render.
 */
const quantity = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Trade quantity' })

test('a half-filled order outlives a look around, and ends with the terms that it was meant for', async () => {
  await open(manyGoods())
  await screen.findByRole('button', { name: 'Show all 9 quotes' })
  // The ninth waits behind the button that shows them all.
  expect(quotes()).toHaveLength(8)
  await userEvent.type(quantity(), '15')
  await userEvent.click(screen.getByRole('button', { name: /^View Furs/ }))
  // Each good has its own order, so Furs starts at 1 while the 15 stays with Ale.
  expect(quantity().value).toBe('1')
  // A leading space, capitals and a missing accent must still find "Écru cloth".
  await userEvent.type(screen.getByLabelText('Search commodities'), ' ECRU')
  expect(quotes()).toHaveLength(1)
  await userEvent.clear(screen.getByLabelText('Search commodities'))
  await userEvent.click(screen.getByRole('button', { name: /^View Ale/ }))
  expect(quantity().value).toBe('15')
  const direction = () => screen.getByRole<HTMLSelectElement>('combobox', { name: 'Trade direction' })
  await userEvent.selectOptions(direction(), 'Sell')
  // The ask goes from 30 to 31, so the 15 was meant for terms that no longer hold. The quantity
  // goes back to 1, but the direction stays.
  await changeCampaign(() => manyGoods(31))
  await act(showNewest)
  await waitFor(() => expect(quantity().value).toBe('1'))
  // Whoever presses again at once must not buy what they came to sell.
  expect(direction().value).toBe('sell')
})

test('whoever presses as the terms change is told that nothing was traded', async () => {
  await open(manyGoods())
  await userEvent.selectOptions(await screen.findByRole('combobox', { name: 'Who trades' }), 'ana')
  // Stored but not yet shown: the page still offers 30 when the button is pressed, and storage
  // already holds 31. Calling showNewest before the click would miss this case.
  await changeCampaign(() => manyGoods(31))
  await userEvent.click(screen.getByRole('button', { name: 'Buy commodity' }))
  await act(showNewest)
  await screen.findByText(/changed/)
})

// Each case replaces one part of the fair's economy, so only the one reason can apply.
test.each([
  ['Campaign trading is disabled.', { settings: emptyTradeEconomy().settings }],
  ['This exchange is closed.', { exchanges: [{ ...corner, open: false }] }],
  ['This commodity is inactive.', { commodities: [{ ...wheat, active: false }] }],
])('instead of an order stands why there is none: %s', async (text, economy) => {
  await open(fair({ economy }))
  await screen.findByText(text)
  expect(screen.queryByRole('button', { name: 'Buy commodity' })).toBeNull()
})

test('whoever has wheat that no exchange knows as such is told what it lacks', async () => {
  // The name alone doesn't make it a commodity; the sack has no commodityId until the table
  // changes below. Without Ana's purse, nothing of hers can count as wheat instead.
  const sack = holding({ purseId: 'fund', name: 'Wheat' })
  const purses = fair().purses.filter(({ id }) => id !== 'ana')
  await open(fair({ purses, holdings: [sack] }))
  await userEvent.selectOptions(await screen.findByRole('combobox', { name: 'Trade direction' }), 'Sell')
  await screen.findByText(/^Nothing they own counts as Wheat/)
  await changeCampaign(() => fair({ purses, holdings: [{ ...sack, commodityId: 'wheat' }] }))
  await act(showNewest)
  await waitFor(() => expect(screen.queryByText(/^Nothing they own/)).toBeNull())
})

test('a player outside a room is sent to the DM, and gets no form that would always be refused', async () => {
  // The seat has to be set before the page renders, as the DM's would get the form.
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  await open(fair())
  await screen.findByText(/^Exchanges trade on the DM's device/)
  expect(screen.queryByRole('button', { name: 'Buy commodity' })).toBeNull()
})

// The exchange differs from the reachable one in a single field each time, so either is enough to
// refuse a player.
test.each([
  ['hidden', { visible: false }],
  ['elsewhere', { locationId: 'mill' }],
])('from a map, players reach no exchange that is %s', async (_case, fields) => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  await open(fair({ economy: { exchanges: [{ ...corner, ...fields }] } }), () => (
    <MapExchangeService exchangeId="corner" />
  ))
  await screen.findByText('This exchange is unavailable here.')
})

test.each([
  ['open', 'mill'],
  ['closed', 'port'],
])('in a town, the market is %s where the exchange is at %s', async (state, locationId) => {
  const table = fair({ economy: { exchanges: [{ ...corner, locationId }] } })
  // The party stands at the mill both times and only the exchange moves. That shows that being in
  // a town doesn't open the market; the exchange has to be there too.
  const market = { ...readMarket(table.journal.market), currentLocationId: 'mill' }
  await open({ ...table, journal: { ...table.journal, market } }, GlobalMarketClosedCard)
  await screen.findByText(new RegExp(`${state} here`))
})

const bought: TradeReceipt = {
  id: 'first',
  at: 1,
  epoch: 0,
  exchangeId: 'corner',
  commodityId: 'wheat',
  name: 'Wheat',
  unit: 'sack',
  purseId: 'ana',
  direction: 'buy',
  quantity: 1,
  copper: 1,
  origin: 'shop',
}

test('receipts are told newest first, fifty to a page', async () => {
  // All receipts share the same time, so their place in the list decides which is newest.
  // Quantities run from 1 to 120 in that order and serve to identify them.
  const receipts = Array.from({ length: 120 }, (_, index) => ({ ...bought, id: `${index}`, quantity: index + 1 }))
  await open(fair({ economy: { receipts } }))
  await userEvent.click(await screen.findByRole('button', { name: 'Trade receipts · 120' }))
  // Cuts off "Bought " with its 7 characters; parseInt then reads the quantity and ignores the
  // rest.
  const told = () => screen.getAllByText(/^Bought/).map((heading) => Number.parseInt(heading.textContent.slice(7), 10))
  expect([told().length, told()[0], told().at(-1)]).toEqual([50, 120, 71])
  const pages = screen.getByRole('navigation', { name: 'Trade receipt pages' })
  await userEvent.click(within(pages).getByRole('button', { name: 'Last' }))
  // Two full pages take 120 down to 21, which leaves 20 receipts for the last one.
  expect([told().length, told()[0], told().at(-1)]).toEqual([20, 20, 1])
})
