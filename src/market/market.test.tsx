/*
 * Exercises the market screens as a user meets them: events, restocks, opening and closing shops,
 * filters and tabs. Each test goes through `open`, which stores a campaign, follows it and renders
 * one screen inside a memory router. The steps then find controls by role and accessible name, and
 * the checks look at the screen, at the stored campaign or at both. Storage, seat and module
 * variables are shared between tests, so these are reset around each test or put back by the test
 * that changed them.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { campaign, marketEvent, shop, stockLine } from '#model/testing/campaign.ts'
import { serviceProvider, serviceTown } from '#model/testing/services.ts'
import { getDialog } from '#platform/dialogs.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ActiveMarketEvents } from './events/active-market-events.tsx'
import { MarketEventsManager } from './events/market-events-manager.tsx'
import { MarketLists } from './market-lists.tsx'
import { MarketShops } from './market-shops.tsx'

// Storage outlives a test, so each one begins on an emptied device.
beforeEach(emptyDevice)
// Some tests take a player's seat; without this the next test would begin in it and miss the DM's
// controls.
afterEach(() => setSeat(defaultSeat))

async function open(Screen: () => ReactNode, table = campaign()) {
  // A new device begins with a sample, in whose place this comes.
  await ensureDeviceCampaignReady()
  // The updater ignores the table it is given, so the sample is replaced as a whole. Done before
  // the seeding, this could not rely on a campaign being there.
  await changeCampaign(() => table)
  // What followCampaign returns is run by Vitest when the test ends, so that following doesn't
  // carry over into the next test.
  onTestFinished(followCampaign())
  // The screen is the root route's own component, so it needs no path, while links in it still
  // find a router.
  const routeTree = createRootRoute({ component: Screen })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}

/**
 * Waits for the button to appear. A string has to match the whole name, so 'Close' doesn't hit
 * 'Close shop'.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
/** What a row keeps in its menu. */
const choose = async (shopName: string, action: string) => {
  await press(`Actions for ${shopName}`)
  await userEvent.click(await screen.findByRole('menuitem', { name: action }))
}
/**
 * Buttons with the primary look, by which the tests check that just one stands out at a time.
 */
const filled = () => screen.getAllByRole('button').filter((button) => button.classList.contains('btn--primary'))

/** A label reads its field's hint out too. */
const field = (form: HTMLElement, label: string) => within(form).getByRole('textbox', { name: new RegExp(`^${label}`) })

/**
 * Clears first, because typing alone would add to what the field already holds.
 */
async function type(form: HTMLElement, label: string, text: string) {
  const typed = field(form, label)
  await userEvent.clear(typed)
  await userEvent.type(typed, text)
}

describe('market events', () => {
  // Reads from storage and not from the screen; a journal without events counts as an empty list.
  const events = async () => (await readCampaign()).journal.marketEvents ?? []

  test('one is added, changed and ended, and what is missing is said without losing the rest', async () => {
    await open(MarketEventsManager)
    const form = await screen.findByRole('form', { name: 'Add a market event' })
    // Typed as a factor but stored in thousandths: 1.2345 gives 1234.5, which is rounded to 1235.
    // It is typed before the refused attempt, so finding it stored later proves that the refusal
    // kept it.
    await type(form, 'Price multiplier', '1.2345')
    await press('Add event')
    expect(screen.getByRole('alert').textContent).toBe('Name the event.')
    await type(form, 'Name', 'Midsummer')
    await press('Add event')
    await screen.findByText('Event added.')
    // Neither start nor length was typed, so day 0 to day 7 is what the form offers by itself.
    // Changing "Lasts" to 3 below moves the end to 0 + 3 = 3.
    expect(await events()).toMatchObject([{ name: 'Midsummer', permille: 1235, startDay: 0, endDay: 7 }])
    // The next one begins anew, and is another event.
    expect(field(form, 'Name')).toHaveProperty('value', '')

    await press('Edit: Midsummer')
    const edit = await screen.findByRole('form', { name: 'Edit Midsummer' })
    // While an event is being edited, the button for adding gives up its primary look.
    expect(filled().map((button) => button.textContent)).toEqual(['Save event'])
    await type(edit, 'Lasts', '3')
    await press('Save event')
    await waitFor(() => expect(screen.queryByRole('form', { name: 'Edit Midsummer' })).toBeNull())
    expect(await events()).toMatchObject([{ name: 'Midsummer', endDay: 3 }])
    expect(filled().map((button) => button.textContent)).toEqual(['Add event'])

    await press('End now: Midsummer')
    await screen.findByText('Ended on its start day (day 0)')
  })

  test('a change over somebody else’s is refused, and stays in the form', async () => {
    await open(MarketEventsManager, campaign({ journal: { marketEvents: [marketEvent()] } }))
    await press('Edit: Fair')
    const edit = await screen.findByRole('form', { name: 'Edit Fair' })
    await type(edit, 'Name', 'Great fair')
    const changed = marketEvent({ name: 'Small fair' })
    // Changes the event behind the form's back, so the save starts from an event that is no longer
    // the stored one.
    await changeCampaign((table) => ({ ...table, journal: { ...table.journal, marketEvents: [changed] } }))
    await press('Save event')
    await screen.findByText('This market event changed. Refresh before editing it.')
    expect(field(edit, 'Name')).toHaveProperty('value', 'Great fair')
    // The stored event equals the other change exactly: nothing of the refused edit was merged in.
    expect(await events()).toEqual([changed])
  })

  test('players read of those that aren’t secret', async () => {
    const secret = marketEvent({ id: 'levy', name: 'Levy', secret: true })
    setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
    await open(ActiveMarketEvents, campaign({ journal: { marketEvents: [marketEvent(), secret] } }))
    // Waiting for the public event first matters, since the checks for absence below would also
    // pass on a screen that hasn't loaded.
    await screen.findByText('Fair')
    expect(screen.queryByText(/Levy/)).toBeNull()
    expect(screen.queryByRole('link')).toBeNull()
  })
})

describe('a restock by hand', () => {
  // One finite line and one unlimited line, whose quantity is null. The merchant's purse holds 100
  // and has a refill of 500.
  const table = (quantity: number) =>
    campaign({
      shops: [shop({ merchantPurse: 100, merchantPurseRefill: 500 })],
      stock: [stockLine({ quantity }), stockLine({ id: 'room', name: 'Room', quantity: null })],
    })
  const amount = () => screen.getByRole('textbox', { name: 'Add units to each finite stock line' })

  test('is shown before, and told in the shop’s row', async () => {
    await open(MarketShops, table(3))
    await choose('The Full Sack', 'Restock')
    const dialog = await screen.findByRole('dialog', { name: 'Restock The Full Sack' })
    // A function, because the preview is read again after each change of the amount.
    const lines = () =>
      within(dialog)
        .getAllByRole('listitem')
        .map((line) => line.textContent)
    // Going from 3 to 8 shows that the amount begins at 5.
    expect(lines()).toEqual(['Lantern: 3 → 8', 'Room: Unlimited; unchanged'])
    await userEvent.clear(amount())
    await userEvent.type(amount(), '0')
    expect(lines()[0]).toBe('Lantern: 3 → 3')
    // Adding 0 is previewed as 3 → 3 but can't be sent.
    expect(screen.getByRole('button', { name: 'Add units & restock' })).toHaveProperty('disabled', true)
    await userEvent.clear(amount())
    await userEvent.type(amount(), '4{Enter}')
    // findByRole doesn't accept several matches, so this waits until the two lines of the dialog
    // are gone and the shop's row is the only list item.
    const row = await screen.findByRole('listitem')
    await within(row).findByText('Manual restock recorded.')
    // 3 + 4 = 7, and the purse is filled up to 500 rather than raised by 500. The empty object
    // matches whatever the unlimited line holds; only its presence is checked.
    expect(await readCampaign()).toMatchObject({ stock: [{ quantity: 7 }, {}], shops: [{ merchantPurse: 500 }] })
  })

  test('that is refused keeps its amount, which isn’t thrown away unasked', async () => {
    await open(MarketShops, table(99_990))
    await choose('The Full Sack', 'Restock')
    await userEvent.clear(amount())
    // 99,990 + 11 = 100,001, which is more than a stock line may hold.
    await userEvent.type(amount(), '11{Enter}')
    await screen.findByText('Stock quantity is too large.')
    expect(amount()).toHaveProperty('value', '11')
    await press('Close')
    await answerQuestion('Discard unsaved restock amount?', false)
    expect(amount()).toHaveProperty('value', '11')
  })
})

test('a shop that keeps its hours is closed by hand only on purpose', async () => {
  const schedule = { cycleDays: 7, openDays: [0], restockEveryDays: 0, restockQuantity: 1, lastRestockDay: 0 }
  await open(MarketShops, campaign({ shops: [shop({ schedule })] }))
  await choose('The Full Sack', 'Close')
  await answerQuestion('Close this shop by hand?', false)
  // Declining makes openByHand return before it writes, so the schedule is still stored.
  expect((await readCampaign()).shops).toMatchObject([{ schedule }])
  await choose('The Full Sack', 'Close')
  await answerQuestion('Close this shop by hand?', true)
  await within(screen.getByRole('listitem')).findByText('Closed')
  await choose('The Full Sack', 'Open')
  // It has no schedule any more: nothing is asked.
  await waitFor(async () => expect((await readCampaign()).shops[0]?.closed).toBeFalsy())
  // No question is left open: without a schedule, openByHand goes straight to the update.
  expect(getDialog()).toBeNull()
})

test('whoever closes a shop where only open ones are listed goes on with the next', async () => {
  await open(MarketShops, campaign({ shops: [shop({ name: 'Mill' }), shop({ id: 'inn', name: 'Inn' })] }))
  // This is the state filter, not the action of a shop's menu.
  await press('Open')
  await choose('Mill', 'Close')
  // Closing Mill takes its row out of the list together with its menu button, so focus has to move
  // on to the row that remains.
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Actions for Inn' })))
  await choose('Inn', 'Close')
  await screen.findByText('Nothing matches')
  // With no row left to go to, focus lands on the section itself.
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('region', { name: 'Shops here' })))
  // The filters live in a module variable that outlasts the unmount, so they are put back for the
  // tests that follow.
  await press('All')
})

test('what the DM sifted the shops by hides none from the players who get the device', async () => {
  await open(MarketShops, campaign({ shops: [shop({ name: 'Mill' })] }))
  await press('Closed')
  await screen.findByText('Nothing matches')
  // The seat changes while the screen stays mounted, so the DM's "Closed" is still the chosen
  // state. The shop has to show nevertheless.
  act(() => setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'], shopIds: ['shop'] }))
  await screen.findByRole('link', { name: 'Mill' })
  // Only the DM has the control for open and closed, so the seat must change back before "All" can
  // be pressed.
  act(() => setSeat(defaultSeat))
  await press('All')
})

test('a row tells what differs: who only serves has no goods to count, and the party’s own place is read aloud', async () => {
  const town = serviceTown({
    providers: [serviceProvider('inn')],
    stock: [stockLine({ shopId: 'mill' })],
    shops: [
      shop({ name: 'The Bent Oar', locationId: 'docks' }),
      shop({ id: 'mill', name: 'Mill Stores', locationId: 'mill', place: 'The weir', closed: true, sellRate: 1.16 }),
    ],
  })
  await open(MarketShops, town)
  await screen.findByText('The Bent Oar')
  const texts = [...document.querySelectorAll('.shop-tile')].map((row) => row.textContent)
  // textContent joins neighbouring elements without a space, hence "OpenDocks". The inn has no
  // stock and shows no count, while the mill counts its one line and has its sellRate of 1.16 told
  // as "High prices".
  expect(texts).toEqual([
    'The Bent OarOpenDocks · InnEdit',
    'Mill StoresClosed The weir · Mill · General · 1 stock line · High pricesEdit',
  ])
})

test('the list that somebody left is the one that they find again', async () => {
  // The count becomes part of the tab's name, as in "Trade Exchanges 3"; a count of 0 is left out
  // of it.
  const goods = { count: () => 3, Content: () => <p>Wheat</p> }
  const listings = { count: () => 0, Content: () => <input aria-label="Note" /> }
  const Lists = () => <MarketLists exchanges={goods} listings={listings} />
  await open(Lists)
  await userEvent.click(await screen.findByRole('tab', { name: 'Holdings and property' }))
  await userEvent.type(screen.getByRole('textbox', { name: 'Note' }), 'Old')
  await userEvent.click(screen.getByRole('tab', { name: 'Trade Exchanges 3' }))
  await userEvent.click(screen.getByRole('tab', { name: 'Holdings and property' }))
  // What was typed outlives a look at another list.
  expect(screen.getByRole('textbox', { name: 'Note' })).toHaveProperty('value', 'Old')
  // Unmounts everything, as leaving the page would, so the tab that is selected afterwards can't
  // come from the state of the old component.
  cleanup()
  await open(Lists)
  expect((await screen.findByRole('tab', { selected: true })).textContent).toBe('Holdings and property')
})
