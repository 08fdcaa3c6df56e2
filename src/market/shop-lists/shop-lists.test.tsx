/*
 * Tests the panel together with the device's storage: the tests type into the rendered page and
 * compare what the stored campaign holds afterwards. Each test readies the campaign and follows it
 * before opening the panel, and stops following when it ends. Saving is asynchronous, so checks of
 * stored lists are repeated by `waitFor` until they hold.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ShopListsPanel } from './shop-lists-panel.tsx'

// Without this, lists from one test would turn up in the next, and the exact lists expected below
// wouldn't match.
beforeEach(emptyDevice)

async function open() {
  const routeTree = createRootRoute({ component: ShopListsPanel })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  // This button exists only while no form is open, so finding it means that the panel has rendered
  // in its closed state.
  await screen.findByRole('button', { name: 'New shop list' })
}

const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
const field = (name: string) => screen.findByRole<HTMLInputElement>('textbox', { name })
/**
 * Reads the stored campaign rather than the screen; undefined as long as it has no shop lists.
 */
const storedLists = async () => (await readCampaign()).journal.shopLists?.lists

test('a list is written, saved and changed, though its page ends in between', async () => {
  await ensureDeviceCampaignReady()
  onTestFinished(followCampaign())
  await open()
  await press('New shop list')
  await userEvent.type(await field('List name'), 'Winter')
  await userEvent.type(await field('List note'), 'For the first snow')
  // Unmounts the page before anything is saved, so the note found below can't come from component
  // state.
  cleanup()
  await open()
  await press('New shop list')
  await waitFor(async () => expect((await field('List note')).value).toBe('For the first snow'))
  await press('Create list')
  // An array must match in length too, so this also proves that the list was stored once.
  await waitFor(async () => expect(await storedLists()).toMatchObject([{ name: 'Winter', note: 'For the first snow' }]))

  await press(/^Edit/)
  // Typing adds to the text already there: "Winter" becomes "Winter goods".
  await userEvent.type(await field('List name'), ' goods')
  await press('Save list')
  await waitFor(async () => expect(await storedLists()).toMatchObject([{ name: 'Winter goods' }]))
  await press('New shop list')
  // The draft ended when its list was created, so the next new list starts empty.
  expect((await field('List note')).value).toBe('')
})

test('rows of a spreadsheet become the rows of a list', async () => {
  await ensureDeviceCampaignReady()
  onTestFinished(followCampaign())
  await open()
  await press('New shop list')
  await userEvent.type(await field('List name'), 'Fair')
  // `paste` goes to the focused element, hence the click first.
  await userEvent.click(await field('Item 1 name'))
  await userEvent.paste('Ale\t4 cp\t\nLute\t1,50\t2\n')
  await press('Create list')
  // Tabs part the cells and line ends the rows. "4 cp" gives 4 copper and its blank quantity null;
  // "1,50", with a decimal comma, gives 150 copper.
  const items = [
    { name: 'Ale', copper: 4, quantity: null },
    { name: 'Lute', copper: 150, quantity: 2 },
  ]
  await waitFor(async () => expect(await storedLists()).toMatchObject([{ name: 'Fair', items }]))
})
