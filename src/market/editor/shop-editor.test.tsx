/*
 * Drives the shop editor as somebody at the screen would, by pressing and typing, and then reads
 * the outcome mostly from the published snapshot. editShop puts a campaign with one shop into the
 * emptied storage, publishes it and renders; changeShop then changes the stored table behind the
 * open form. The editor reads its shop from the snapshot, so whatever is published reaches it as a
 * new prop. Storage, seat and snapshot are shared between tests, hence the reset before each one.
 * Where two presses are meant as separate ones, unhurried stands between them, because quick
 * repeats are treated as one.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, createEvent, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { toast } from '#platform/toasts.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign, getSnapshot, publishTable } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { type Shop, unnamedShop } from '#model/records/shops/shop.ts'
import { campaign, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { unhurried } from '#platform/testing/unhurried.ts'
import { roomBehind } from '#rooms/testing/room-behind.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { RouteToaster } from '#ui/messages/route-toaster.tsx'
import { ShopEditor } from './shop-editor.tsx'

const user = userEvent.setup()
/**
 * One mock serves the whole file, so the assertions look at its last call and not at how often it
 * was called.
 */
const onDirty = vi.fn<(isDirty: boolean) => void>()

beforeEach(async () => {
  await emptyDevice()
  localStorage.clear()
  setSeat(defaultSeat)
})

/**
 * Resolves once the editor is drawn, and returns the memory history so that a test can see where
 * the editor went. The arguments override fields of the shop and of the journal; the purse and the
 * one stock line come from the builders as they are.
 */
async function editShop(fields: Partial<Shop> = {}, journal: Partial<Journal> = {}) {
  const table = campaign({ purses: [purse()], shops: [shop(fields)], stock: [stockLine()], journal })
  // Registered before the first wait, so that a test failing while the snapshot gets ready stops
  // following as well.
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  // The callback ignores the table it is handed, so this campaign replaces whatever was stored.
  // Publishing before the render means that the editor has its shop from the start.
  publishTable(await changeCampaign(() => deepFreeze(table)))
  const history = createMemoryHistory()
  const Screen = () => {
    // Read from the snapshot rather than taken from the table above: a later publish then renders
    // the editor anew, as the tests with a second window need.
    const stored = useLedgerValue(({ shops }) => shops[0])
    return (
      <>
        {stored && (
          <ShopEditor shop={stored} onDirty={onDirty} onRemoved={() => history.push('/market')} showsMaps={false} />
        )}
        <RouteToaster />
        <ThemedPromptHost />
      </>
    )
  }
  // The root is the only route, so /market and /shop/… match nothing. The tests read those
  // addresses from the history, and notFoundComponent draws nothing for them.
  const routeTree = createRootRoute({ component: Screen, notFoundComponent: () => null })
  const router = createRouter({ routeTree, history })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  // The router draws asynchronously; without this wait, the first query of a test could meet an
  // empty page.
  await screen.findByRole('heading', { name: 'Shop inventory' })
  return history
}

/** As another window does. */
async function changeShop(fields: Partial<Shop>) {
  // Publishing renders the mounted editor outside of a user event, which is why it is wrapped in
  // act. The fields go to every shop of the table, and the tests that call this have just one.
  await act(async () =>
    publishTable(
      await changeCampaign((table) =>
        deepFreeze({ ...table, shops: table.shops.map((each) => ({ ...each, ...fields })) }),
      ),
    ),
  )
}

/**
 * Looks at the snapshot and not at the form, so it tells what was saved and not what is merely
 * typed.
 */
const stored = () => getSnapshot().table?.shops[0]
const unfold = (name: RegExp) => user.click(screen.getByRole('button', { name }))
/**
 * Part of a label is enough here, so a label whose text occurs in another one finds two fields and
 * throws. Such a field needs its full name with getByLabelText or getByRole.
 */
const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label, { exact: false })
/**
 * The text goes through user.type, so {Enter} in it presses the key, as the price rows of the
 * spreadsheet test rely on. An empty text only clears the field.
 */
const retype = async (label: string, text: string) => {
  await user.clear(field(label))
  if (text) await user.type(field(label), text)
}

test('an empty name keeps the old one, and the rest is saved', async () => {
  await editShop()
  await unfold(/^Name, keeper/)
  await retype('Shop name', '')
  await retype('Shopkeeper', 'Ada')
  // getByText throws when nothing matches, so this line is an assertion of its own: the part with
  // the unsaved fields is named before anything is saved.
  screen.getByText('Unsaved: Shop details')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await screen.findByText('Shop details: Saved.')
  expect(stored()).toMatchObject({ name: 'The Full Sack', keeper: 'Ada' })
})

test('what another window changes beside the fields in hand stays', async () => {
  await editShop()
  await unfold(/^Name, keeper/)
  await retype('Shop name', 'The Sack')
  await unfold(/^Black-market vendor rules/)
  await user.click(screen.getByRole('checkbox', { name: 'Normally hidden black-market vendor' }))
  // The keeper sits beside the edited name, and the premium beside the ticked box. Both parts are
  // therefore changed on both sides, and only a merge field by field can keep all four values.
  const elsewhere = { keeper: 'Ada', blackMarketPremium: 2 }
  await changeShop(elsewhere)
  expect(field('Shopkeeper').value).toBe('Ada')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await screen.findByText('Shop details: Saved. Black-market rules: Saved.')
  expect(stored()).toMatchObject({ ...elsewhere, name: 'The Sack', blackMarket: true })
})

test('somebody who trades meanwhile changes the purse, and not what is being typed beside it', async () => {
  await editShop({ merchantPurse: 500, merchantPurseRefill: 500 })
  await unfold(/^Merchant purse/)
  await retype('Refill on restock', '9 gp')
  await changeShop({ merchantPurse: 120 })
  // 120 copper read as 1 gp, 2 sp (100 + 2 × 10). The purse was not touched here and follows the
  // other window, while the refill keeps its typed text and is saved as 9 × 100 = 900.
  expect([field('Purse now').value, field('Refill on restock').value]).toEqual(['1 gp, 2 sp', '9 gp'])
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await screen.findByText('Merchant purse: Saved.')
  expect(stored()).toMatchObject({ merchantPurse: 120, merchantPurseRefill: 900 })
})

test('who edits the place of a shop that moved meanwhile decides which of the two counts', async () => {
  const place = { kind: 'region', parentId: null, description: '' } as const
  // Each name doubles as the id, so the same word can pick the option and be compared with
  // locationId.
  const locations = ['Cove', 'Reef'].map((name) => ({ ...place, id: name, name }))
  await editShop({}, { market: { locations, currentLocationId: null } })
  await unfold(/^Where it is/)
  await user.selectOptions(field('Shop availability'), 'Cove')
  // Now the stored place differs both from the one the edit began with and from the chosen one,
  // which is what makes it a clash and not a merge.
  await changeShop({ locationId: 'Reef' })
  const save = () => screen.getByRole('button', { name: 'Save changes' })
  await screen.findByText('Changed elsewhere, too: availability. Nothing was saved.')
  // toMatchObject reads the disabled property straight from the button element. The choice in hand
  // stays on Cove, and saving is barred until somebody decides.
  expect([field('Shop availability').value, save()]).toMatchObject(['Cove', { disabled: true }])
  await user.click(screen.getByRole('button', { name: 'Keep mine' }))
  // The decision hands the focus to the save button, so that whoever uses the keyboard can go on
  // from there.
  await waitFor(() => expect(document.activeElement).toBe(save()))
  await user.click(save())
  await screen.findByText('Location and image: Saved.')
  expect(stored()?.locationId).toBe('Cove')

  // The second round starts from the saved Cove and gives the other answer: the choice in hand is
  // dropped, and the field shows the stored Reef.
  await user.selectOptions(field('Shop availability'), 'Campaignwide · available everywhere')
  await changeShop({ locationId: 'Reef' })
  await user.click(await screen.findByRole('button', { name: 'Take theirs' }))
  await waitFor(() => expect(field('Shop availability').value).toBe('Reef'))
  // The browser falls back to the body when the focused element disappears, so this checks that
  // the focus was handed on after the answer.
  await waitFor(() => expect(document.activeElement).not.toBe(document.body))
})

test('a shop moves with an address that names another place, and with no other', async () => {
  const place = { kind: 'region', parentId: null, description: '' } as const
  const locations = ['Cove', 'Reef'].map((name) => ({ ...place, id: name, name }))
  await editShop({ place: 'Cove', locationId: 'Cove' }, { market: { locations, currentLocationId: null } })
  await unfold(/^Where it is/)
  // No location is called “The old mill”, so the availability stays at Cove. “Reef” is the name of
  // one, and the availability goes along with it.
  await retype('Shop location', 'The old mill')
  expect(field('Shop availability').value).toBe('Cove')
  await retype('Shop location', 'Reef')
  expect(field('Shop availability').value).toBe('Reef')
})

test('a name and rules that two windows changed are saved only when somebody says whose count', async () => {
  await editShop()
  await unfold(/^Name, keeper/)
  // The blank at the end is typed on purpose: further down, the name is expected in the ledger
  // without it.
  await retype('Shop name', 'The Sack ')
  await unfold(/^Black-market vendor rules/)
  await retype('Price premium multiplier', '3')
  const theirs = { name: 'The Empty Sack', blackMarketPremium: 2 }
  await changeShop(theirs)
  await screen.findByText('Changed elsewhere, too: name and price premium. Nothing was saved.')
  // Enter in a field is another way to submit a form, apart from the button. During a clash it has
  // to leave the stored shop just as the other window made it.
  await user.type(field('Shop name'), '{Enter}')
  expect(stored()).toMatchObject(theirs)
  await user.click(screen.getByRole('button', { name: 'Keep mine' }))
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await waitFor(() => expect(stored()).toMatchObject({ name: 'The Sack', blackMarketPremium: 3 }))
  expect(screen.queryByText(/^Changed elsewhere/)).toBeNull()

  // The same number, written otherwise, is nobody else's.
  await unhurried()
  await retype('Price premium multiplier', '3.00')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await screen.findByText('All changes saved')
  // The stored premium counts as 3 still, so going on to 4 is an ordinary edit and must not bring
  // the notice back.
  await retype('Price premium multiplier', '4')
  expect(screen.queryByText(/^Changed elsewhere/)).toBeNull()
})

test('a save that waits for the room says so for as long as it does, and then that it is done', async () => {
  // The form takes its actions when it is drawn.
  const sent = vi.spyOn(ledgerActions, 'command').mockResolvedValue({ status: 'pending', commandId: 'waits' })
  await editShop()
  // The command is answered with “pending” above, so the save hangs until this function is called
  // in the room's place.
  const answer = roomBehind()
  // The spy sits on the shared actions object; left in place, it would swallow the commands of the
  // tests that follow.
  onTestFinished(() => sent.mockRestore())
  await unfold(/^Black-market vendor rules/)
  await user.click(screen.getByRole('checkbox', { name: 'Normally hidden black-market vendor' }))
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await screen.findByText(/^Not confirmed by the room yet/)
  act(answer)
  await screen.findByText('Black-market rules: Saved.')
  expect(screen.queryByText(/^Not confirmed by the room yet/)).toBeNull()
})

test('a hasty second press on “Save changes” doesn’t copy the shop, whose button lies there by then', async () => {
  await editShop()
  await unfold(/^Name, keeper/)
  await retype('Shopkeeper', 'Ada')
  const begun = performance.now()
  // Both presses land on the same point, as a double click does when the button under the pointer
  // is exchanged between its halves.
  const press = (name: string, after = 0) => {
    const button = screen.getByRole('button', { name })
    const click = createEvent.click(button, { clientX: 50, clientY: 50 })
    // However slow the machine is.
    Object.defineProperty(click, 'timeStamp', { value: begun + after })
    // An event's timeStamp can't be set through its options, so it is defined on the event itself
    // and then sent by hand. The two presses lie 200 ms apart by their stamps, however long the
    // save in between took.
    fireEvent(button, click)
  }
  press('Save changes')
  await screen.findByText('Shop details: Saved.')
  press('Duplicate shop', 200)
  await unhurried()
  // A copy would be made asynchronously, so the count is taken only after a pause. One shop means
  // that the second press came to nothing.
  expect(getSnapshot().table?.shops).toHaveLength(1)
})

test('a premium out of bounds is told at its field', async () => {
  await editShop()
  await unfold(/^Black-market vendor rules/)
  await retype('Price premium multiplier', '0.5')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  // The fault is read from the field's own validity, not from text on the page. 0.5 lies below the
  // lowest premium of 1.01.
  expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'Price premium multiplier' }).validationMessage).toBe(
    'Enter at least 1.01.',
  )
})

test('what was done with the whole shop is told on the screen that follows', async () => {
  const history = await editShop()
  // Messages without a title give false instead of being left out, so a stray one would still
  // break the exact lists below.
  const told = () => toast.getToasts().map((message) => 'title' in message && message.title)
  await user.click(screen.getByRole('button', { name: 'Duplicate shop' }))
  await waitFor(() => expect(history.location.pathname).toMatch(/^\/shop\/.+/))
  expect(told()).toEqual(['The Full Sack (copy) created with 1 stock line.'])
  await unhurried()
  await user.click(screen.getByRole('button', { name: 'Remove shop' }))
  // A name given as a string has to match whole, so this finds the button in the dialog and not
  // “Remove shop” behind it.
  await user.click(await screen.findByRole('button', { name: 'Remove' }))
  await waitFor(() => expect(history.location.pathname).toBe('/market'))
  // The message about the copy is no longer listed, because it left with its screen. toEqual on
  // the whole list checks that too.
  expect(told()).toEqual(['Shop removed.'])
})

test('a dialog stays when the press that opened it was a double one', async () => {
  await editShop()
  await user.click(screen.getByRole('button', { name: 'Shop lists' }))
  const dialog = await screen.findByRole('dialog')
  // A press outside the dialog, sent as the pair of events that a real one causes.
  const pressBeside = async () => {
    // Both the dialog's listening and its answer take a moment.
    await new Promise((resolve) => setTimeout(resolve, 50))
    fireEvent.pointerDown(document.body)
    fireEvent.click(document.body)
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  // So soon after the opening press, a press beside the dialog counts as the second half of a
  // double one. After the pause, the very same press closes it.
  await pressBeside()
  expect(dialog.isConnected).toBe(true)
  await unhurried()
  await pressBeside()
  await waitFor(() => expect(dialog.isConnected).toBe(false))
})

test('a purse that is no longer limited by mistake gets its limit back as it was', async () => {
  const purse = { merchantPurse: 1234, merchantPurseRefill: 700 }
  await editShop(purse)
  await unfold(/^Merchant purse/)
  const limited = screen.getByRole('switch', { name: /^Limited purse/ })
  await user.click(limited)
  await screen.findByText('Unlimited purse.')
  // A shop without a limit has no merchantPurse field at all; a purse of 0 would be a limited one
  // that is empty.
  expect(stored()).not.toHaveProperty('merchantPurse')
  await unhurried()
  await user.click(limited)
  await screen.findByText('Limited purse on.')
  // The stored shop had lost its 1234 in between, so the amount has to be remembered outside of it
  // to come back unrounded.
  expect(stored()).toMatchObject(purse)
})

test('an amount that can’t be read names its field, and saves nothing', async () => {
  await editShop({ merchantPurse: 500 })
  await unfold(/^Merchant purse/)
  await retype('Most paid for one item', 'plenty')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  expect(screen.getByLabelText<HTMLInputElement>('Most paid for one item').validationMessage).toMatch(
    /^Enter a valid amount/,
  )
  // The builder sets no limit for one item, so undefined means that the refused submit wrote
  // nothing.
  expect(stored()?.purchaseLimit).toBeUndefined()
})

// Each row holds a label, a wrong entry, its message, a right entry and what is stored then.
// Entries with two readings are refused: the point in 1.250 may part thousands or decimals, and +5
// on a stock of 3 may mean 5 or 3 + 5 = 8. A price without a coin counts in gold, so 2.5 becomes
// 250 copper, and an empty quantity becomes null.
test.each([
  [
    'Price of Lantern',
    '1.250 gp',
    '1.250 gp can mean 1,250 gp or 1 gp, 2 sp, 5 cp: write which.',
    '6 gp',
    { copper: 600 },
  ],
  ['Price of Lantern', '-3 gp', /^Enter a valid amount/, '6 gp', { copper: 600 }],
  ['Quantity of Lantern', '-4', /^Choose a whole quantity/, '', { quantity: null }],
  ['Quantity of Lantern', '+5', '+5 can mean 5 or 8: write which.', '8', { quantity: 8 }],
  ['Quantity of Lantern', '2.7', /^Choose a whole quantity/, '2', { quantity: 2 }],
  ['Quantity of Lantern', '99999999999999999999', /^Choose a whole quantity/, '9', { quantity: 9 }],
  ['Price of Lantern', 'much', /^Enter a valid amount/, '2.5', { copper: 250 }],
  ['Good', ' ', 'Every item needs a name.', 'Lamp', { name: 'Lamp' }],
])(
  '%s: "%s" stays as it was typed, with what is wrong, and saves nothing',
  async (label, wrong, fault, right, saved) => {
    await editShop()
    const before = getSnapshot().table?.stock[0]
    const input = field(label)
    // Kept before anything is typed, because Escape has to bring back exactly this text.
    const shown = input.value
    await retype(label, wrong)
    // Leaving the field is what tries to save it. The wrong text has to survive that, and the
    // stored line must stay equal to the one before.
    await user.tab()
    await screen.findByText(fault)
    expect([input.value, getSnapshot().table?.stock[0]]).toEqual([wrong, before])

    await user.type(input, '{Escape}')
    expect([input.value, screen.queryByText(fault)]).toEqual([shown, null])

    await user.clear(input)
    // Where the right entry is empty, only {Enter} remains, which saves the cleared field.
    await user.type(input, `${right}{Enter}`)
    await waitFor(() => expect(getSnapshot().table?.stock[0]).toMatchObject(saved))
    // Enter saves without moving on, unlike Tab.
    expect(document.activeElement).toBe(input)
  },
)

test('a new item that is only typed counts as unsaved when the shop is left for its counter', async () => {
  await editShop()
  expect(onDirty).toHaveBeenLastCalledWith(false)
  await user.type(field('New item'), 'Rope')
  // Nothing in the details was touched, so this true comes from the row for a new item alone.
  expect(onDirty).toHaveBeenLastCalledWith(true)
  // It is no change of the shop that “Save changes” could save.
  expect(screen.queryByRole('button', { name: 'Save changes' })).toBeNull()
})

test('what was taken off the shelves comes back as it was', async () => {
  await editShop()
  const before = getSnapshot().table?.stock
  await user.click(screen.getByRole('button', { name: 'Remove item: Lantern' }))
  const undo = await screen.findByRole('button', { name: 'Undo' })
  expect(getSnapshot().table?.stock).toEqual([])
  // The pressed button went with its row, so the focus needs a new place. The query looks inside
  // the focused element, which therefore has to contain the heading and not be it.
  await waitFor(() => expect(document.activeElement?.querySelector('h2')?.textContent).toBe('Shop inventory'))
  await user.click(undo)
  // The whole line is compared, id included, so a newly made lantern with the same name would not
  // pass.
  await waitFor(() => expect(getSnapshot().table?.stock).toEqual(before))
})

test('goods that were ticked in the catalog stay ticked while it is closed, and go on the shelves together', async () => {
  await editShop()
  const open = () => user.click(screen.getByRole('button', { name: 'Add from catalog' }))
  await open()
  for (const name of ['Backpack', 'Bedroll']) await user.click(await screen.findByLabelText(`Stock ${name}`))
  // Escape closes the catalog with two goods ticked. The button further down counts 2 without
  // another tick, so the choice outlived the dialog.
  await user.keyboard('{Escape}')
  await open()
  await retype('Catalog stock quantity', '5')
  await user.click(screen.getByRole('button', { name: 'Add 2 selected items' }))
  await screen.findByText('2 catalog items added. Existing stock kept.')
  const added = { Backpack: 5, Bedroll: 5, Lantern: 3 }
  // Turned into an object by name, so the order on the shelves doesn't matter. The quantity of 5
  // goes to both new goods, and the lantern keeps its 3.
  expect(Object.fromEntries(getSnapshot().table?.stock.map(({ name, quantity }) => [name, quantity]) ?? [])).toEqual(
    added,
  )
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a shop without a name of its own begins with its name in hand', async () => {
  await editShop({ name: unnamedShop })
  // The keys go to whatever has the focus, and nothing was clicked before: the name field must
  // have it already.
  await user.keyboard('The Sack')
  expect(field('Shop name').value).toBe('The Sack')
})

test('whoever adds one item after the other begins again with the name, and without the last one’s fault', async () => {
  await editShop()
  // Tab leads from the name straight to the price, where “cheap” is refused, so Rope is not added
  // yet.
  await user.type(field('New item'), 'Rope{Tab}cheap{Enter}')
  await screen.findByText(/^Enter a valid amount/)
  await retype('New price', '1 gp')
  expect(screen.queryByRole('alert')).toBeNull()
  await user.keyboard('{Enter}')
  await waitFor(() => expect(getSnapshot().table?.stock).toHaveLength(2))
  await waitFor(() => expect(document.activeElement).toBe(field('New item')))
  expect(field('New item').value).toBe('')
})

test('rows of a spreadsheet are added one after the other', async () => {
  await editShop()
  await user.click(field('New item'))
  // The semicolons part the columns, so the comma in “Seil, 15 m” belongs to the name. The heading
  // sets the coin to silver: 12,5 × 10 = 125 copper. The other rows name their own, 1 KM being 1
  // copper and 2 GM 200. Doubled quotes stand for one, and a missing quantity becomes null.
  await user.paste('Ware;Menge;Preis (SM)\nSeil, 15 m;6;12,5\n"Kerze ""lang""";;1 KM\nZelt;2;2 GM\n')
  expect([field('New item').value, field('New quantity').value]).toEqual(['Seil, 15 m', '6'])
  screen.getByText(/^2 more pasted items to add after this one/)
  // The counts include the lantern that was there from the start. Each row needs its own Enter,
  // with a pause after it so that the next isn't taken for a repeat.
  for (const count of [2, 3, 4]) {
    await user.keyboard('{Enter}')
    await waitFor(() => expect(getSnapshot().table?.stock).toHaveLength(count))
    await unhurried()
  }
  const added = getSnapshot().table?.stock.map(({ name, copper, quantity }) => [name, copper, quantity])
  expect(added).toEqual(
    expect.arrayContaining([
      ['Seil, 15 m', 125, 6],
      ['Kerze "lang"', 1, null],
      ['Zelt', 200, 2],
    ]),
  )
  await user.paste('Hello!\nPike 5 gp\nOil 1 sp\nSaw 2 gp')
  // The run stops at “Hello!”, which has no price. Once that is skipped, the other three follow
  // without another press: 4 + 3 = 7.
  await user.click(screen.getByRole('button', { name: 'Add all 4' }))
  await screen.findByText('Enter a valid amount, such as 1 gp 5 sp.')
  await user.click(screen.getByRole('button', { name: 'Skip this one' }))
  await waitFor(() => expect(getSnapshot().table?.stock).toHaveLength(7))
  await waitFor(() => expect(field('New item').value).toBe(''))
  // Of a list that is pasted again, nothing is there twice without a word.
  await user.paste('Pike 5 gp\nAxe 5 gp\nOil 2 sp\nBow 9 gp\nSaw 2 gp')
  // Pike and Saw are there at the same price and can be skipped together. Oil costs 2 sp now
  // instead of 1, so it stays among the three and stops the run again; Axe and Bow make it 7 + 2 =
  // 9.
  await user.click(screen.getByRole('button', { name: 'Skip what is there already (2)' }))
  await user.click(screen.getByRole('button', { name: 'Add all 3' }))
  await screen.findByText('Oil is on the shelves already, for 1 sp.')
  await user.click(screen.getByRole('button', { name: 'Skip this one' }))
  await waitFor(() => expect(getSnapshot().table?.stock).toHaveLength(9))
  await waitFor(() => expect(field('New item').value).toBe(''))
  await user.paste('Item\tPrice (cp)\nBun\t2.5\nTea\t1\n')
  // The pasted column counts in copper, while a bare number in a price field otherwise means gold.
  // A 3 without its coin therefore has two readings and is asked about.
  await retype('New price', '3{Enter}')
  await screen.findByText('3 can mean 3 cp or 3 gp: write which.')
  await retype('New price', '3 cp{Enter}')
  await waitFor(() => expect(field('New item').value).toBe('Tea'))
  await user.clear(field('New item'))
  // A single line without a heading or a price is taken as plain text, semicolon and all.
  await user.paste('Rope; silk')
  expect(field('New item').value).toBe('Rope; silk')
})

test('what is sold out is found on the shelves, and stays in sight while it is refilled', async () => {
  await editShop()
  const goods = ['Bell', 'Candle', 'Drum', 'Egg', 'Flute', 'Goose', 'Hay', 'Ink', 'Jug']
  // The first two goods are sold out, and the other seven have 5 each.
  const stock = goods.map((name, place) => stockLine({ id: name, name, quantity: place < 2 ? 0 : 5 }))
  await act(async () => publishTable(await changeCampaign((table) => deepFreeze({ ...table, stock }))))
  await user.selectOptions(screen.getByLabelText('Inventory stock filter'), 'Sold out')
  const shown = () => screen.getAllByLabelText<HTMLInputElement>('Good').map(({ value }) => value)
  expect(shown()).toEqual(['Bell', 'Candle'])
  // Backspace removes the 0 first, so that the field holds 12 and not 012.
  await user.type(field('Quantity of Bell'), '{Backspace}12{Tab}')
  await waitFor(() => expect(getSnapshot().table?.stock[0]?.quantity).toBe(12))
  // Bell no longer fits the filter, but stays listed until the filter is chosen anew; otherwise
  // the row would vanish under the hands of whoever refills it.
  expect(shown()).toEqual(['Bell', 'Candle'])
  await user.selectOptions(screen.getByLabelText('Inventory stock filter'), 'In stock')
  // The seven that were in stock and the refilled Bell; Candle is still at 0.
  expect(shown()).toHaveLength(8)
})
