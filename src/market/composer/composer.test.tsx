/*
 * Drives the panel that plans and opens a shop, with storage emptied before each test and chance
 * replaced by a seed. Opening it writes a campaign with four places and no shops, waits until the
 * ledger's snapshot is ready, and renders the panel in a router. The helpers then find controls by
 * role and name. The tests pin down which values follow the town, the wealth or the type of shop,
 * and that a value set by hand is left alone.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import { campaign } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { CreateShopPanel } from './create-shop-panel.tsx'

/** What chance gives. */
const chance = vi.hoisted(() => ({ seed: 3 }))
// The mock is hoisted above the imports, so the seed has to be hoisted with it. It is read at each
// call, which lets a test change the chance midway; the rest of the module stays real.
vi.mock('#platform/random.ts', async (original) => ({ ...(await original()), random32: () => chance.seed }))

beforeEach(async () => {
  await emptyDevice()
  localStorage.clear()
  setSeat(defaultSeat)
})

const coast: MarketLocation = { id: 'coast', kind: 'region', parentId: null, name: 'Coast', description: '' }
const reef: MarketLocation = { ...coast, id: 'reef', kind: 'town', parentId: 'coast', name: 'Reef' }
const cove: MarketLocation = { ...reef, id: 'cove', name: 'Cove' }
/**
 * Differs by one vowel sign from an address typed in the last test, so a match that ignored
 * combining marks would take the two for one.
 */
const mina: MarketLocation = { ...reef, id: 'mina', name: 'मीना' }
const journal: Partial<Journal> = {
  market: { locations: [coast, reef, cove, mina], currentLocationId: null },
  settlements: { places: { reef: { tier: 'village', wealth: 'rich', purse: 5000, refill: 4000 } } },
}

async function open() {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ journal, shops: [], stock: [] }))
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  const routeTree = createRootRoute({ component: CreateShopPanel })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />, {
    wrapper: PreferencesProvider,
  })
  // The digit has to be 1 to 9, so the tests go on only once something is planned for the shelf.
  await screen.findByRole('heading', { name: /^Stock · [1-9]/ })
}

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name })
const slider = (name: RegExp) => screen.getByRole<HTMLInputElement>('slider', { name })
const shelf = () =>
  within(screen.getByRole('list', { name: 'Planned stock' }))
    .getAllByRole('listitem')
    .map(({ textContent }) => textContent)
const moveTo = (location: string) =>
  userEvent.selectOptions(screen.getByRole('combobox', { name: 'New shop availability' }), location)

test('a shop opens with exactly what was shown, and with what its town gives', async () => {
  await open()
  await moveTo('reef')
  expect(screen.getByRole('button', { name: 'Rich' }).getAttribute('aria-pressed')).toBe('true')
  expect(slider(/^Buys at/).value).toBe('0.6')
  expect(screen.getByRole('checkbox', { name: 'Rare' })).toHaveProperty('disabled', true)
  const before = shelf()
  await press('Shuffle the shop')
  // Waiting for a different shelf makes sure that the name and the goods read below are those
  // after the shuffle.
  await waitFor(() => expect(shelf()).not.toEqual(before))
  expect(field('Shop location').value).toBe('Reef')
  const shown = shelf()
  const name = field('Shop').value
  await press('Open this shop')
  await waitFor(async () => expect((await readCampaign()).shops).toHaveLength(1))
  const { shops, stock } = await readCampaign()
  expect(shops).toMatchObject([
    { name, locationId: 'reef', wealth: 'rich', buyRate: 0.6, merchantPurse: 5000, merchantPurseRefill: 4000 },
  ])
  expect(stock).toHaveLength(shown.length)
  // Each saved line is looked for among the entries shown, whose text begins with the name of the
  // goods and may go on with more.
  for (const line of stock) expect(shown.some((text) => text?.startsWith(line.name))).toBe(true)
})

test('every visit shuffles other shops, and the same chance gives the same one', async () => {
  const shuffled = async (seed: number) => {
    // Set before the panel opens, so that whatever is drawn on opening comes from it as well as
    // the shuffle.
    chance.seed = seed
    await open()
    const before = shelf()
    await press('Shuffle the shop')
    await waitFor(() => expect(shelf()).not.toEqual(before))
    const result = [field('Shop').value, field('Shopkeeper').value, ...shelf()]
    // Takes this panel down, or the next visit would put a second one beside it and the queries
    // would find two of each field.
    cleanup()
    // The next visit would go on with it.
    localStorage.clear()
    return result
  }
  const first = await shuffled(1)
  expect(await shuffled(1)).toEqual(first)
  const [name, keeper] = await shuffled(2)
  expect([name, keeper]).not.toEqual(first.slice(0, 2))
})

test('an address that was drawn follows the town, and one that was typed stays', async () => {
  await open()
  await press('Shuffle the shop')
  await moveTo('reef')
  expect(field('Shop location').value).toBe('Reef')
  // Typing adds to the drawn "Reef", and from then on the address counts as typed: the move to
  // Cove leaves it alone.
  await userEvent.type(field('Shop location'), ' harbour')
  await moveTo('cove')
  expect(field('Shop location').value).toBe('Reef harbour')
})

test('a name that was drawn fits the type of shop, and one that was typed stays', async () => {
  await open()
  expect(field('Shop').value).toBe('Rope & Tallow')
  await press('Smith')
  expect(field('Shop').value).toMatch(/Nail|Anvil|Forge|Hammer/)
  await press('Inn')
  expect(field('Shop').value).toMatch(/Lamp|Table|Ale|Room/)
  await userEvent.type(field('Shop'), ' by the bridge')
  const typed = field('Shop').value
  await press('Smith')
  expect(field('Shop').value).toBe(typed)
})

test('what the DM chose to pay stays when the wealth changes', async () => {
  await open()
  await press('Poor')
  expect(slider(/^Buys at/).value).toBe('0.3')
  // Until here the rate came with the wealth, 0.3 for poor. Once set by hand it no longer follows.
  fireEvent.change(slider(/^Buys at/), { target: { value: '0.8' } })
  await press('Princely')
  expect(slider(/^Buys at/).value).toBe('0.8')
})

test('a count changes the shelf as it is typed; without any goods there is no shop', async () => {
  await open()
  await userEvent.selectOptions(screen.getByRole('combobox', { name: /^Item variety/ }), 'count')
  const count = screen.getByRole('textbox', { name: 'Number of item types' })
  await userEvent.type(count, '3')
  await waitFor(() => expect(shelf()).toHaveLength(3))
  // These two clicks turn off the rarities that were on, which leaves nothing to plan.
  await userEvent.click(screen.getByRole('checkbox', { name: 'Common' }))
  await userEvent.click(screen.getByRole('checkbox', { name: 'Uncommon' }))
  await screen.findByText('No items match. Check the catalog, or turn a rarity on.')
  expect(screen.getByRole('button', { name: 'Open this shop' })).toHaveProperty('disabled', true)
})

test('a shop whose address names a place is available there, until the DM chooses for themselves', async () => {
  await open()
  const available = () => screen.getByRole<HTMLSelectElement>('combobox', { name: 'New shop availability' }).value
  // A place must be named as a whole word, so "Reefton" is not Reef, while capitals don't matter.
  // Of reef and Coast, the town inside the region wins; Reef and Cove are equals, so neither is
  // taken.
  const steps = [
    ['Reefton', ''],
    ['मोना', ''],
    ['Mill lane, reef, Coast', 'reef'],
    ['Reef and Cove', ''],
    ['Cove', 'cove'],
  ] as const
  for (const [address, locationId] of steps) {
    await userEvent.clear(field('Shop location'))
    await userEvent.type(field('Shop location'), address)
    expect([address, available()]).toEqual([address, locationId])
  }
  const early = () => screen.queryByText(/^Players reach this place already/)
  expect(early()).not.toBeNull()
  await moveTo('')
  expect(early()).toBeNull()
  // The address is now "Cove harbour" and still names the cove, but the DM's choice of no place
  // holds.
  await userEvent.type(field('Shop location'), ' harbour')
  expect(available()).toBe('')
})
