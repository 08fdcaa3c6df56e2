/*
 * Runs the market listings against the device's own storage, once as a buying player and once
 * under the default seat, which posts a listing. Each test opens the list through a small
 * in-memory router, works it by its labels as a user would, and then reads the campaign back to
 * see what was really stored.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { campaign, money, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { MarketListingList } from './market-listing-list.tsx'

beforeEach(emptyDevice)
// The seat is changed by the first test, and the second relies on the default one.
afterEach(() => setSeat(defaultSeat))

const wagon: Listing = { id: 'wagon', name: 'Wagon', kind: 'item', copper: 1000, quantity: 3, notes: '' }
/**
 * Copies the wagon, so only the empty stock sets it apart.
 */
const soldOut: Listing = { ...wagon, id: 'mule', name: 'Mule', quantity: 0 }

/**
 * The order matters: the campaign must be ready before its content is replaced, and it is followed
 * before anything renders. `followCampaign` returns its own stop function, which runs when the
 * test ends.
 */
async function open() {
  const sheet = blankCharacterSheet()
  // 30 gp and a Charisma of 16: enough for the discount to show and for two wagons, though not for
  // a fourth.
  const ana = purse({ copper: 3000, sheet: { ...sheet, scores: { ...sheet.scores, cha: 16 } } })
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ purses: [ana], listings: [wagon, soldOut] }))
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: MarketListingList })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />, {
    wrapper: PreferencesProvider,
  })
}

/**
 * Waits for the field, since the list may not have rendered yet. An empty text just leaves it
 * cleared.
 */
const type = async (label: string, text: string) => {
  await userEvent.clear(await screen.findByLabelText(label))
  if (text) await userEvent.type(screen.getByLabelText(label), text)
}

test('a player pays the price that was shown, and for whole things only', async () => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  await open()
  await type('Quantity of Wagon', '2.5')
  screen.getByText('Choose a whole quantity of at least one.')
  // The price of one, still shown for an unusable quantity: 1000 less 6% is 940 copper.
  expect(screen.getByRole('button', { name: 'Buy 9 gp, 4 sp' })).toHaveProperty('disabled', true)
  // With no stock left, the mule is not offered to a player.
  expect(screen.queryByText('Mule')).toBeNull()
  await type('Quantity of Wagon', '2')
  screen.getByText('2 × 9 gp, 4 sp = 18 gp, 8 sp. Available 30 gp; afterward 11 gp, 2 sp.')
  screen.getByText('Charisma 16 takes 6% off.')
  await userEvent.click(screen.getByRole('button', { name: 'Buy 18 gp, 8 sp' }))
  await screen.findByText('Purchase recorded.')
  const table = await readCampaign()
  // 3000 - 2 × 940 leaves 1120 copper, and 3 - 2 leaves one wagon.
  expect([money(table, 'ana'), findById(table.listings, 'wagon')?.quantity]).toEqual([1120, 1])
})

test('the DM lists what never sells out; a price that is none keeps the draft', async () => {
  await open()
  await userEvent.click(await screen.findByRole('button', { name: /^Post a listing/ }))
  await type('Listing name', 'Old mill')
  await type('Listing price', 'much')
  // Blank stands for unlimited and comes out as null at the end.
  await type('Listing quantity', '')
  await userEvent.click(screen.getByRole('button', { name: 'Post listing' }))
  await screen.findByText(/^Enter a valid amount/)
  // Only the price is typed again below, so the second attempt also proves that the blank quantity
  // was kept.
  expect(screen.getByLabelText<HTMLInputElement>('Listing name').value).toBe('Old mill')
  await type('Listing price', '80 gp')
  await userEvent.click(screen.getByRole('button', { name: 'Post listing' }))
  await screen.findByText('Listing posted.')
  const { listings } = await readCampaign()
  // 80 gp are 8000 copper.
  expect(listings).toContainEqual(expect.objectContaining({ name: 'Old mill', copper: 8000, quantity: null }))
})
