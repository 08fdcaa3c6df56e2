/*
 * Runs the purchase panel through `MapListingService` against a campaign stored on the device,
 * with the ledger followed live. Each test opens the same listing with a few fields changed, then
 * works the form as a user would and reads the button's label to tell which step it is on. The
 * seat and the stored data outlive a test, so they are reset around each one.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { unhurried } from '#platform/testing/unhurried.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { MapListingService } from './map-listing-service.tsx'

beforeEach(emptyDevice)
// The last test switches to a player's seat, which would otherwise carry over into the next test.
afterEach(() => setSeat(defaultSeat))

const rooms: Listing = { id: 'rooms', name: 'Two rooms', kind: 'property', copper: 1000, quantity: 3, notes: '' }

/**
 * Builds the campaign, stores it, then renders. The listing's fields can be overridden; the market
 * stands at "here", so a listing at "far" is out of place. Storing comes first so that the screen
 * finds this campaign rather than the seeded one.
 */
async function open(listing: Partial<Listing> = {}) {
  const sheet = blankCharacterSheet()
  // Charisma 16 gives the 6% discount the first test expects; the party fund has no such sheet and
  // shows no discount line.
  const ana = purse({ copper: 3000, sheet: { ...sheet, scores: { ...sheet.scores, cha: 16 } } })
  const fund = purse({ id: 'fund', name: 'Party fund', kind: 'party', copper: 5000 })
  const place = { kind: 'region', parentId: null, description: '' } as const
  const locations = [
    { ...place, id: 'here', name: 'Here' },
    { ...place, id: 'far', name: 'Far' },
  ]
  await ensureDeviceCampaignReady()
  await changeCampaign(() =>
    campaign({
      purses: [ana, fund],
      listings: [{ ...rooms, ...listing }],
      journal: { market: { locations, currentLocationId: 'here' } },
    }),
  )
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: () => <MapListingService listingId="rooms" /> })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />, {
    wrapper: PreferencesProvider,
  })
}

/**
 * Takes a pattern because the confirming label ends in the total. Finding it also waits for the
 * step to appear.
 */
const step = (name: RegExp) => screen.findByRole('button', { name })

const payFrom = async (name: string) => {
  await userEvent.click(await screen.findByRole('combobox', { name: 'Pay for property from' }))
  await userEvent.click(screen.getByRole('option', { name }))
}

test('another quantity or payer begins the review anew, and no half house is sold', async () => {
  await open()
  // Nobody pays before somebody is chosen.
  await userEvent.click(await step(/^Review property purchase/))
  await payFrom('Ana')
  await userEvent.click(await step(/^Review property purchase/))
  // 1000 copper less 6% is 940, which reads as 9 gp, 4 sp.
  await step(/^Confirm purchase · 9 gp, 4 sp/)
  screen.getByText(/^Charisma 16 takes 6% off/)
  const quantity = screen.getByLabelText('Property purchase quantity')
  // Four would cost 3760 copper, more than Ana's 3000, and is also more than the three on offer.
  for (const [typed, total] of [
    ['0', 'Choose a whole quantity'],
    ['1.5', 'Choose a whole quantity'],
    ['4', 'Insufficient funds'],
  ] as const) {
    await userEvent.clear(quantity)
    await userEvent.type(quantity, typed)
    screen.getByText(total)
    expect(await step(/^Review property purchase/)).toHaveProperty('disabled', true)
  }
  await userEvent.clear(quantity)
  await userEvent.type(quantity, '2')
  await userEvent.click(await step(/^Review property purchase/))
  await payFrom('Party fund')
  await step(/^Review property purchase/)
  expect(screen.queryByText(/^Charisma/)).toBeNull()
})

test('what the purchase itself takes from the listing is no change to warn of', async () => {
  await open()
  // Collects alerts as they appear, since a warning that flashed up during the purchase would be
  // gone by the time of the final check.
  const warnings: string[] = []
  const observer = new MutationObserver(() =>
    warnings.push(...screen.queryAllByRole('alert').map(({ textContent }) => textContent)),
  )
  observer.observe(document.body, { subtree: true, childList: true })
  onTestFinished(() => observer.disconnect())
  await payFrom('Ana')
  await userEvent.click(await step(/^Review property purchase/))
  // The panel guards against a hasty second press, so confirming has to wait a moment after the
  // review.
  await unhurried()
  await userEvent.click(await step(/^Confirm purchase/))
  await screen.findByText('Property purchased. Your deed and receipt are recorded.')
  // Alerts without text are no warnings and are left out.
  expect(warnings.filter(Boolean)).toEqual([])
})

test.each<Partial<Listing>>([{ status: 'withdrawn' }, { quantity: 0 }, { locationId: 'far' }])(
  'at a pin, players don’t see a listing with %j, and the DM can’t buy it',
  async (fields) => {
    await open(fields)
    expect(await step(/^Review property purchase/)).toHaveProperty('disabled', true)
    // The seat changes under the mounted screen, so this also checks that it follows the seat
    // without being opened again.
    setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
    await screen.findByText('This listing is unavailable here.')
  },
)
