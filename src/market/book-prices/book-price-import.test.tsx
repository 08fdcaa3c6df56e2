/*
 * Walks the import from a scanned page to stocked shelves, on a device that is emptied first. One
 * long test drives it as a user would: nothing ticked, then a price missing, then a new shop
 * opened, then the same goods sent again. Each stage starts from what the one before left on the
 * screen, and is checked by the messages told or by the campaign read back from storage.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { toast } from '#platform/toasts.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { campaign, shop } from '#model/testing/campaign.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { saveBook } from '#storage/db/library.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { BookPriceImport } from './book-price-import.tsx'

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
const write = (name: string, text: string) =>
  fireEvent.change(screen.getByRole('textbox', { name }), { target: { value: text } })

test('a new shop opens with the chosen goods on its shelves, and is the one that gets the next', async () => {
  await emptyDevice()
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ shops: [shop()], stock: [] }))
  // Two prices for one lamp make both its rows conflicting. They start unticked and "Select all"
  // passes over them, so of the four rows only the line and the cloak get added.
  const text = 'Hempen line 1 gp\nBrass lamp 12 gp\nBrass lamp 10 gp\nGrey cloak 3 gp'
  const book = { id: 'tolls', title: 'Tolls', fileName: 'tolls.pdf', pageCount: 9, importedAt: 1 }
  await saveBook(book, [{ title: 'Goods', text, pageStart: 4, pageEnd: 4 }])
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: () => <BookPriceImport bookId="tolls" /> })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  const told = [vi.spyOn(toast, 'error'), vi.spyOn(toast, 'success')]
  const lastTold = () => told.map(({ mock }) => mock.lastCall?.[0])

  await press('Find prices')
  const all = await screen.findByRole('checkbox', { name: /^Select all/ })
  // With all rows but the conflicting ones ticked from the start, the box counts as checked, so
  // this first click clears the list.
  await userEvent.click(all)
  await press('Add selected items to shop')
  // An empty choice is answered by the plain toast, which neither of the two spies records.
  expect(told.flatMap(({ mock }) => mock.calls)).toEqual([])
  await userEvent.click(all)
  await userEvent.selectOptions(await screen.findByRole('combobox', { name: 'Shop for the chosen prices' }), 'New shop')
  write('Price of Grey cloak', '')
  await press('Add selected items to shop')
  expect(lastTold()).toEqual(['Check selected item names and prices.', undefined])
  expect(document.activeElement).toBe(screen.getByRole('textbox', { name: 'Price of Grey cloak' }))
  expect((await readCampaign()).shops).toHaveLength(1)

  write('Price of Grey cloak', '2 gp 5 sp')
  write('New shop name', ' ')
  await press('Add selected items to shop')
  await waitFor(() => expect(lastTold()[1]).toBe('Added 2 items.'))
  const { shops, stock } = await readCampaign()
  // The name field held a single space, so the shop gets the fallback name.
  const opened = shops.find(({ name }) => name === 'Imported shop')
  const line = { shopId: opened?.id, quantity: null }
  expect(stock.toSorted((a, b) => a.copper - b.copper)).toMatchObject([
    { ...line, name: 'Hempen line', copper: 100, notes: 'Read from Tolls. Goods · p. 4\nHempen line 1 gp' },
    { ...line, name: 'Grey cloak', copper: 250, baseCopper: 250 },
  ])

  await unhurried()
  // The opened shop has become the chosen one and holds both goods, so nothing is added.
  await press('Add selected items to shop')
  await waitFor(() => expect(lastTold()[1]).toBe('Those items are already in that shop.'))
  expect(await readCampaign()).toMatchObject({ shops, stock })
})
