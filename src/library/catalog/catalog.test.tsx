/*
 * Drives the whole catalog page through its visible controls and checks the stored records behind
 * it. Each test starts from an emptied device with a ready campaign and two known goods, so the
 * counts on screen can be worked out from what the test adds. The open helper mounts the page in a
 * router on a memory address, which lets a test start in a given section. A test for a player has
 * to set the seat before opening.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { toast } from '#platform/toasts.ts'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { PaneSideContext } from '#shell/panes/pane-side.ts'
import { readRecords } from '#storage/db/device-records.ts'
import { saveBook } from '#storage/db/library.ts'
import { writeTransaction } from '#storage/db/write-transaction.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { starterCatalogItems } from '#storage/rules/starter-catalog.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { CatalogPage } from './catalog-page.tsx'

beforeEach(emptyDevice)
// Runs after the device was emptied. The catalog is cleared and filled in one transaction, which
// leaves exactly the Backpack and the rope.
beforeEach(async () => {
  await ensureDeviceCampaignReady()
  const goods = starterCatalogItems().filter(({ name }) => ['Backpack', 'Hempen rope, 50 ft'].includes(name))
  await writeTransaction(['catalog'], (transaction) => {
    transaction.objectStore('catalog').clear()
    for (const item of goods) transaction.objectStore('catalog').put(item)
  })
})
// The seat would otherwise carry over from the player's test into the next one.
afterEach(() => setSeat(defaultSeat))

function open(address = '/') {
  // followCampaign starts at once, and what it returns is called when the test ends, so it must be
  // called inside a test.
  onTestFinished(followCampaign())
  const Page = () => (
    // Without the frame around it.
    <PaneSideContext value="secondary">
      <CatalogPage />
    </PaneSideContext>
  )
  const history = createMemoryHistory({ initialEntries: [address] })
  const router = createRouter({ routeTree: createRootRoute({ component: Page }), history })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  return router
}

/**
 * Waits for the button to appear, unlike field, which looks once and throws if the textbox isn't
 * there yet.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name })
/**
 * Replaces the whole value in a single change event, with no separate keystrokes and without
 * leaving the field.
 */
const write = (name: string, text: string) => fireEvent.change(field(name), { target: { value: text } })
const sections = () =>
  within(screen.getByRole('group', { name: 'Catalog section' }))
    .getAllByRole('button')
    .map(({ textContent }) => textContent)

test('an item is added once, under a name and at a price', async () => {
  open()
  await screen.findByText('2 shown')
  const add = async (name: string, price: string) => {
    write('New item', name)
    write('List price', price)
    await press('Add to the catalog')
  }
  // A blank name, a price that is no amount and a known name in other letters are tried first.
  // None may add anything, which the later count of 3 confirms.
  await add(' ', '2 gp')
  await add('Dragon egg', 'much gold')
  await screen.findByText(/^Enter a valid amount/)
  await add('hempen rope, 50 ft', '2 gp')
  await screen.findByText('That item is already in the catalog.')
  expect(field('New item').value).toBe('hempen rope, 50 ft')
  // The spaces around the name are trimmed, and the price is shown again as "2 gp, 5 sp".
  await add(' Dragon egg ', '2 gp 5 sp')
  await screen.findByText('3 shown')
  expect([field('New item').value, field('List price').value]).toEqual(['', ''])
  // The search has to ignore both case and outer spaces to find the one item.
  fireEvent.change(screen.getByRole('searchbox', { name: 'Find an item' }), { target: { value: ' DRAGON ' } })
  await screen.findByText('1 shown')
  expect(field('List price of Dragon egg').value).toBe('2 gp, 5 sp')
})

test('a pasted list is added one after the other, and what is there already is skipped', async () => {
  open()
  await screen.findByText('2 shown')
  await userEvent.click(field('New item'))
  // Three lines in slightly different forms. The middle one is in the catalog already, so the
  // queue has to stop at it after adding the first.
  await userEvent.paste('Ashen bell 300 gp\nBackpack 2 gp\nDragon egg – 50 gp')
  await press('Add to the catalog')
  await waitFor(() => expect(field('New item').value).toBe('Backpack'))
  await press('Skip this one')
  await press('Add to the catalog')
  // Two goods from the start plus the bell and the egg; the skipped Backpack doesn't count.
  await screen.findByText('4 shown')
  expect(field('List price of Ashen bell').value).toBe('300 gp')
  expect(field('New item').value).toBe('')
})

test('a list price is saved where it stands, and what is no price is told and not kept', async () => {
  open()
  // This element is used to the end of the test, so the row must keep the same input while its
  // price changes.
  const price = await screen.findByRole<HTMLInputElement>('textbox', { name: 'List price of Backpack' })
  const type = async (text: string) => {
    await userEvent.clear(price)
    await userEvent.type(price, text)
    // Leaving the field is what triggers the save.
    await userEvent.tab()
  }
  await type('a lot')
  await screen.findByText(/^Enter a valid amount/)
  // Escape gives up the faulty text and brings back the stored price.
  await userEvent.type(price, '{Escape}')
  expect(price.value).toBe('5 sp')
  // The same amount in other coins: 50 cp is 5 sp, so the field returns to its usual form.
  await type('50 cp')
  expect(price.value).toBe('5 sp')
  // 12 sp are 120 copper, shown as 1 gp and 2 sp and stored as 120.
  await type('12 sp')
  await screen.findByText('Saved')
  expect(price.value).toBe('1 gp, 2 sp')
  const stored = await readRecords('catalog')
  expect(stored.find(({ name }) => name === 'Backpack')?.baseCopper).toBe(120)
})

test('items are made up as many as fit, and a failure is told', async () => {
  const told = vi.spyOn(toast, 'error')
  // Only the first call fails; later ones reach the real action, so the same form can be tried
  // again.
  vi.spyOn(ledgerActions, 'invent').mockRejectedValueOnce(new Error('The disk is full.'))
  open()
  await press(/^Generate items/)
  const count = screen.getByRole<HTMLInputElement>('textbox', { name: 'How many' })
  // 30 is more than the form accepts, so the action must not be called at all.
  fireEvent.change(count, { target: { value: '30' } })
  await press('Generate')
  expect(ledgerActions.invent).not.toHaveBeenCalled()
  fireEvent.change(count, { target: { value: '12' } })
  await press('Generate')
  await waitFor(() => expect(told).toHaveBeenCalledWith('The disk is full.'))
  // The second try adds the 12 asked for to the 2 that were there, which makes 14.
  await press('Generate')
  await screen.findByText('14 shown')
})

test('a found name is kept once for its kind, by the DM alone', async () => {
  // A fixed random value makes the generator repeat itself, so the test can name Bela Ashbrook in
  // advance.
  vi.spyOn(Math, 'random').mockReturnValue(0)
  // The same name in capitals, but as a place. Saving the generated one must still add a second
  // record, as its kind differs.
  await ledgerActions.addNames([{ name: 'BELA ASHBROOK', kind: 'place', bookId: '', notes: '' }])
  open('/?pane=names')
  await press('Generate six names')
  await press('Save Bela Ashbrook')
  await waitFor(() =>
    expect(screen.getByRole('button', { name: 'Save Bela Ashbrook' })).toMatchObject({
      textContent: 'Saved',
      disabled: true,
    }),
  )
  expect(await readRecords('lexicon')).toHaveLength(2)
  // Typed by hand in small letters with outer spaces, it counts as the name just saved. The
  // emptied field shows that the form has finished before the records are counted again.
  write('Name', ' bela ashbrook ')
  await press('Save name')
  await waitFor(() => expect(field('Name').value).toBe(''))
  expect(await readRecords('lexicon')).toHaveLength(2)
})

test('a player looks things up and finds names, and nothing of the DM’s', async () => {
  setSeat({ ...defaultSeat, role: 'player' })
  // The address names a section that players don't have, so the first one offered to them opens
  // instead.
  open('/?pane=goods')
  await screen.findByRole('heading', { name: 'Open5e reference' })
  expect(sections()).toEqual(['Open5e', 'Names'])
  await press('Names')
  await press('Generate six names')
  // Waiting for the copy buttons proves that the names are drawn; only then does the absence of
  // save buttons mean anything.
  await screen.findAllByRole('button', { name: /^Copy / })
  expect(screen.queryByRole('button', { name: /^Save/ })).toBeNull()
})

/**
 * One name and three prices; the second article prices the lamp again at 10 gp instead of 12,
 * which makes the conflict.
 */
const text = 'The Kingdom of Ashmark.\nHempen line 1 gp\nBrass lamp 12 gp\nGrey cloak 3 gp'
const articles = [
  { title: 'Goods', text, pageStart: 4, pageEnd: 5 },
  { title: 'More goods', text: 'Brass lamp 10 gp', pageStart: 6, pageEnd: 6 },
]

test('of a book, the DM saves what was looked through, and is asked before the corrections are lost', async () => {
  await saveBook({ id: 'tolls', title: 'Tolls', fileName: 'tolls.pdf', pageCount: 9, importedAt: 1 }, articles)
  open('/?pane=book')
  await screen.findByRole('combobox', { name: 'Book' })
  expect(sections()).toEqual(['Items', 'Open5e', 'Names', 'Book'])
  await userEvent.selectOptions(screen.getByRole('combobox', { name: 'Book' }), 'Tolls')
  await press('Read this book')
  await screen.findByRole('heading', { name: 'Names and places' })
  // In page order: Ashmark, Hempen line, the lamp at 12 gp, Grey cloak and the lamp at 10 gp. Both
  // lamps start unselected because their prices differ.
  const chosen = () =>
    screen.getAllByRole<HTMLInputElement>('checkbox', { name: /^Include/ }).map(({ checked }) => checked)
  // A name, and four prices, of which two are those of the same lamp.
  expect(chosen()).toEqual([true, true, false, true, false])

  // One faulty price holds back the whole selection, so the catalog still has 2 records after the
  // refused change of section.
  write('Price of item 1', 'a lot')
  await press('Add selected items to catalog')
  await press('Names')
  await answerQuestion('Discard unsaved changes?', false)
  expect(field('Price of item 1').value).toBe('a lot')
  expect(await readRecords('catalog')).toHaveLength(2)

  write('Price of item 1', '8 sp')
  // Item 3 is the Grey cloak, as unselected rows count in the numbering too.
  write('Item name 3', 'Grey mantle')
  await press('Add selected items to catalog')
  // Two goods from the start and two selected items; the lamps stay out.
  await waitFor(async () => expect(await readRecords('catalog')).toHaveLength(4))
  const added = (await readRecords('catalog')).filter(({ origin }) => origin === 'pdf')
  // Sorted because the new records have random ids. 8 sp become 80 copper and 3 gp become 300.
  expect(added.map(({ name, baseCopper }) => [name, baseCopper]).toSorted()).toEqual([
    ['Grey mantle', 300],
    ['Hempen line', 80],
  ])
  // Both items come from the article on pages 4 to 5, so this holds whichever of them is first.
  expect(added[0]?.notes).toMatch(/^Read from Tolls\. Goods · p\. 4–5\n/)
  await press('Save selected names')
  await waitFor(async () => expect(await readRecords('lexicon')).toMatchObject([{ name: 'Ashmark', bookId: 'tolls' }]))
  // All of it is saved: nobody needs to be asked.
  await press('Names')
  await screen.findByRole('heading', { name: 'Saved names' })
})
