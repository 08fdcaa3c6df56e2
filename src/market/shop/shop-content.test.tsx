/*
 * Runs the shop screen against a real campaign store and checks what buyers, sellers and the DM
 * read, and what ends up in purses and ledger. enterShop stores a table, publishes it and draws
 * ShopContent in a router of its own; the helpers below it find rows and read the snapshot. Where
 * an answer has to be late, lost or refused, a test spies on ledgerActions and restores it when it
 * ends. Presses that follow each other go through inHaste or unhurried, since the screen treats a
 * quick second press as part of the first.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { toast } from '#platform/toasts.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign, getSnapshot, publishTable } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { coinsToCopper, maxCopper } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaign, holding, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { inHaste, unhurried } from '#platform/testing/unhurried.ts'
import { roomBehind } from '#rooms/testing/room-behind.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ShareShopSheet } from '../shop-sheet/share-shop-sheet.tsx'
import { ShopContent } from './shop-content.tsx'
import type { ShopSlots } from './shop-slots.ts'

const user = userEvent.setup()

// Store, localStorage and seat outlive a test, so each one begins by resetting them.
beforeEach(async () => {
  await emptyDevice()
  localStorage.clear()
  setSeat(defaultSeat)
})

/** Ana has a hundred gold pieces; a lantern costs five. */
async function enterShop(stores: Partial<CampaignTable> = {}, slots: ShopSlots = {}) {
  const table = campaign({ purses: [purse()], shops: [shop()], stock: [stockLine()], ...stores })
  // followCampaign returns the function that stops it, which runs when the test ends.
  onTestFinished(followCampaign())
  // The table is written only after the first load is through, so that load can't come in later
  // and replace it.
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  // The table is stored first, and what the store returns is published. Freezing makes code that
  // changes a record in place throw instead of passing unnoticed.
  publishTable(await changeCampaign(() => deepFreeze(table)))
  const routeTree = createRootRoute({ component: () => <ShopContent shopId="shop" slots={slots} /> })
  // A memory history keeps the test from moving the address of the page.
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
}

/**
 * Rows are found by how their text begins, so one name must not be the beginning of another in the
 * same stock.
 */
const row = (name: string) => {
  const item = screen.getAllByRole('listitem').find((each) => each.textContent.startsWith(name))
  return within(item as HTMLElement)
}
/**
 * Waits for the goods to be drawn, so tests also use it just to know that the counter is open.
 */
const buyButton = async (name = 'Lantern') => {
  await screen.findByText(name)
  return row(name).getByRole('button', { name: /^Buy/ })
}
const quantityOf = (name: string) => screen.getByLabelText<HTMLInputElement>(`Quantity of ${name}`)
/**
 * Counts the ledger's entries of whatever kind, so a sale to the shop would count too.
 */
const bought = () => getSnapshot().table?.ledger.length
/**
 * In copper and in the order of the table's purses: a hundred gold pieces read as 10,000.
 */
const balance = () => getSnapshot().table?.purses.map(({ coins }) => coinsToCopper(coins))

test('a double press buys once, and the next press buys again', async () => {
  await enterShop()
  const buy = await buyButton()
  await user.click(quantityOf('Lantern'))
  await inHaste(() => user.dblClick(buy))
  await row('Lantern').findByText('Purchase recorded.')
  expect(bought()).toBe(1)
  // Without this pause the next click could still pass for part of the double press.
  await unhurried()
  await user.click(buy)
  await row('Lantern').findByText(/1 left/)
  // Two lanterns at 500 each leave 9,000 of 10,000, and one of three in stock.
  expect(balance()).toEqual([9000])
  // What it still tells would reach the next test.
  await row('Lantern').findByText('Purchase recorded.')
})

test('players who share a lent device are told whose purse paid, and asked again the next time', async () => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana', 'ben'], shopIds: ['shop'], handedOver: true })
  await enterShop({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })] })
  const buy = await buyButton()
  await user.click(quantityOf('Lantern'))
  await user.selectOptions(screen.getByLabelText(/^Paying from/), 'ben')
  await user.click(buy)
  await row('Lantern').findByText('Purchase recorded. Paid by Ben.')
  // Ana's purse is untouched; Ben's has paid the 500.
  expect(balance()).toEqual([10_000, 9500])
  // Takes the screen down, so the second visit starts without anything the first one kept in its
  // components.
  cleanup()
  await enterShop({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })] })
  await buyButton()
  // An empty value means that no purse is preselected, although Ben paid the last time.
  expect(screen.getByLabelText(/^Paying from/)).toHaveProperty('value', '')
})

test('a row tells its sum to whoever takes its amount in hand, and not to those who pass by keyboard', async () => {
  await enterShop()
  const buy = await buyButton()
  // Tabbing to the button passes the amount field, which must not be enough to bring up the sum.
  while (document.activeElement !== buy) await user.tab()
  expect(row('Lantern').queryByText(/afterward/)).toBeNull()
  // One step back from the button is the amount field, and typing there is what brings up the sum.
  await user.tab({ shift: true })
  await user.keyboard('2')
  await row('Lantern').findByText(/^2 × 5 gp = 10 gp/)
  // 24: a sum would promise what the shop doesn't have.
  await user.keyboard('4')
  await row('Lantern').findByText('Only 3 left.')
})

test('a row says what its goods require before anybody pays for them', async () => {
  const notes = 'Wand, rare\nRequires attunement by a wizard\nIt has 7 charges.'
  await enterShop({ stock: [stockLine({ notes })] })
  // The dot after the words isn't in the notes, so this finds the line among the row's own facts
  // and not in a copy of the notes.
  await screen.findByText(/Requires attunement by a wizard ·/)
})

test.each([
  ['buy', /^Buy/],
  ['sell', 'Sell'],
] as const)('what waits for the room gets no tick: %s', async (action, name) => {
  // The rope gives the selling form something to offer; without goods it has no Sell button.
  await enterShop({ holdings: [holding({ category: 'general' })] })
  // The mock answers in place of the ledger, so nothing is bought or sold in this test.
  const sent = vi.spyOn(ledgerActions, action).mockResolvedValue({ status: 'pending' })
  const [success, info] = [vi.spyOn(toast, 'success'), vi.spyOn(toast, 'info')]
  onTestFinished(() => [sent, success, info].forEach((spy) => spy.mockRestore()))
  await user.click(await screen.findByRole('button', { name }))
  await waitFor(() => expect(info).toHaveBeenCalledWith(expect.stringMatching(/^Not confirmed by the room yet/)))
  // Checked after the info toast has come, as before that its absence would prove nothing.
  expect(success).not.toHaveBeenCalled()
})

test('what waited for the room is told as done as soon as the room has it', async () => {
  // Rows take their actions when they are drawn.
  const sent = vi.spyOn(ledgerActions, 'buy').mockResolvedValue({ status: 'pending', commandId: 'waits' })
  await enterShop()
  // Gives back a function that lets the room's answer arrive, so the test decides when the waiting
  // ends.
  const answer = roomBehind()
  onTestFinished(() => sent.mockRestore())
  const buy = await buyButton()
  await user.click(quantityOf('Lantern'))
  await user.click(buy)
  await row('Lantern').findByText(/^Not confirmed by the room yet/)
  // The row has to change by itself here, without another press.
  act(answer)
  await row('Lantern').findByText('Purchase recorded.')
})

test.each([
  ['at the same price', 500, 'Purchase recorded.'],
  ['at another price', 600, /already used/],
])('whoever presses again %s because the answer was lost buys once', async (_, copper, answer) => {
  await enterShop()
  const buy = await buyButton()
  // Taken before the spy is set, so send is the real action.
  const { buy: send } = ledgerActions
  const sent = vi.spyOn(ledgerActions, 'buy')
  onTestFinished(() => sent.mockRestore())
  // The purchase really goes through before the error is thrown, so the ledger has it and the
  // buyer doesn't know. Only the first call behaves so; the second press reaches the real action.
  sent.mockImplementationOnce(async (fields) => {
    await send(fields)
    throw new Error('The line was cut.')
  })
  await user.click(quantityOf('Lantern'))
  await user.keyboard('2{Enter}')
  await row('Lantern').findByText('The line was cut.')
  // The amount must survive the failure, or the next press would ask for something else.
  expect(quantityOf('Lantern').value).toBe('2')

  // The stock of 9 is a sign to wait for: once the row says so, it shows the new table and the new
  // price.
  const now = await changeCampaign((table) =>
    deepFreeze({ ...table, stock: table.stock.map((line) => ({ ...line, quantity: 9, copper })) }),
  )
  act(() => publishTable(now))
  await row('Lantern').findByText(/9 left/)
  await unhurried()
  await user.click(buy)
  await row('Lantern').findByText(answer)
  // One entry and 1,000 paid in both cases. At the same price the repeated command is answered as
  // done; at 600 it no longer matches the first and is turned down.
  expect([bought(), balance()]).toEqual([1, [9000]])
})

test('a thing whose price no purse could hold closes neither the shop nor the sale of others', async () => {
  const crown = { name: 'Crown', copper: maxCopper }
  // The rate of 2 doubles a price that is already the largest allowed, so the crown can't be
  // priced while the lantern can.
  await enterShop({
    shops: [shop({ sellRate: 2 })],
    stock: [stockLine(), stockLine({ id: 'crown', ...crown })],
    holdings: [
      holding({ category: 'general' }),
      holding({ id: 'own', name: 'A crown', unitCopper: maxCopper, category: 'general' }),
    ],
  })
  const buy = await buyButton('Crown')
  const fault = 'The asking price exceeds the supported coin limit.'
  // The reason stands in the row before anybody presses.
  expect(row('Crown').getByText(fault)).toBeTruthy()
  expect(buy.getAttribute('aria-disabled')).toBe('true')
  expect((await buyButton()).getAttribute('aria-disabled')).toBe('false')

  const selling = within(document.querySelector('#sell') as HTMLElement)
  // By name, A crown comes before the rope, so the form opens on it. Its refusal comes from the
  // quote and not from saleFault, so it isn't ranked behind the rope.
  expect(selling.getByRole('status').textContent).toBe(fault)
  await user.click(selling.getByRole('combobox'))
  await user.keyboard('rope{Enter}')
  await user.click(selling.getByRole('button', { name: 'Sell' }))
  await selling.findByText('Sale recorded.')
  // The rope brings 50 cp on top of 10,000.
  expect(balance()).toEqual([10_050])
})

test('what is left of a thing stays chosen once some of it is sold, whichever lot it was of', async () => {
  // Four lots of one rope each, which the form joins into a single choice.
  const ropes = ['a', 'b', 'c', 'd'].map((id) => holding({ id, category: 'general' }))
  // Armor would be first by name, but it is worn, so the form must begin with the ropes.
  const worn = holding({ id: 'worn', name: 'Armor', category: 'general', equipped: true })
  await enterShop({ holdings: [worn, ...ropes, holding({ id: 'e', name: 'Tent', category: 'general' })] })
  await buyButton()
  const selling = within(document.querySelector('#sell') as HTMLElement)
  const [item, quantity] = [selling.getByRole<HTMLInputElement>('combobox'), selling.getByLabelText('Quantity to sell')]
  // Clears the field first, because typing adds to what stands there, and pauses at the end so
  // that the next sale isn't taken for a double press.
  const sell = async (count: string) => {
    await user.clear(quantity)
    await user.type(quantity, count)
    await user.click(selling.getByRole('button', { name: 'Sell' }))
    await selling.findByText('Sale recorded.')
    await unhurried()
  }
  expect(item.value).toBe('Rope × 4')
  await user.type(quantity, '9')
  expect(selling.getByText(/Only 4 left\./)).toBeTruthy()
  await sell('3')
  // The field follows to the one rope left, whichever of the four ids it has.
  await waitFor(() => expect(item.value).toBe('Rope × 1'))
  await sell('1')
  // The tent is still there to sell, yet nothing may be chosen in its place.
  await waitFor(() => expect(item.value).toBe(''))
})

test('whoever sells many of a thing reads what each brings, and begins with one of the next', async () => {
  const [arrows, tent] = [
    { id: 'a', name: 'Arrow', quantity: 20, unitCopper: 5 },
    { id: 'b', name: 'Tent', quantity: 20 },
  ]
  await enterShop({ holdings: [arrows, tent].map((lot) => holding({ ...lot, category: 'general' })) })
  await buyButton()
  const selling = within(document.querySelector('#sell') as HTMLElement)
  const quantity = selling.getByLabelText<HTMLInputElement>('Quantity to sell')
  await user.clear(quantity)
  await user.type(quantity, '20')
  // Half of 5 cp is 2.5, rounded to 3 for each arrow, and twenty of them make 60 cp or 6 sp.
  // getByText throws when nothing matches, so this line is a check too.
  selling.getByText(/pays 50%: 3 cp each\. \w+ gets? 6 sp\./)
  await user.click(selling.getByRole('combobox'))
  await user.keyboard('tent{Enter}')
  // There are twenty tents as well, so the 20 would have been allowed; it goes because it was
  // meant for arrows.
  expect(quantity.value).toBe('1')
})

test.each([
  ['4', 'Only 3 left.'],
  ['3', 'Ana is 1 cp short.'],
])('%s of a thing can’t be bought, and who asks learns why', async (quantity, why) => {
  // Three lanterns cost 1,500, which is 1 cp more than the purse holds.
  await enterShop({ purses: [purse({ copper: 1499 })] })
  const buy = await buyButton()
  await user.click(quantityOf('Lantern'))
  // The click selects the old amount, so the key replaces it: a 3 added to the 1 would make 13 and
  // run into the stock instead of the purse.
  await user.keyboard(quantity)
  expect(buy.getAttribute('aria-disabled')).toBe('true')
  // A button with aria-disabled still takes the click, and that click is what brings up the
  // reason.
  await user.click(buy)
  expect(row('Lantern').getByRole('alert').textContent).toBe(why)
  await user.click(quantityOf('Lantern'))
  // Two cost 1,000, which both stock and purse allow, so the purchase goes through and the alert
  // has to go.
  await user.keyboard('2{Enter}')
  await screen.findAllByText('Purchase recorded.')
  expect(row('Lantern').queryByRole('alert')).toBeNull()
})

test('a refusal for a closed shop goes when it opens again', async () => {
  await enterShop()
  // The shop in the table is open; the refusal is made up, as if the shop had closed just before
  // the press.
  const sent = vi.spyOn(ledgerActions, 'buy').mockRejectedValue(new Error('This shop is closed.'))
  onTestFinished(() => sent.mockRestore())
  await user.click(await buyButton())
  await row('Lantern').findByText('This shop is closed.')
  // Closes the shop and opens it again, publishing each state, since the row reacts to what it is
  // shown.
  for (const closed of [true, false]) {
    const table = await changeCampaign((now) => deepFreeze({ ...now, shops: [shop({ closed })] }))
    act(() => publishTable(table))
  }
  expect(row('Lantern').queryByText('This shop is closed.')).toBeNull()
})

test('whoever comes to the counter next has bought and sold nothing yet, and sells what is theirs', async () => {
  const goods = { category: 'general' } as const
  await enterShop({
    purses: [purse(), purse({ id: 'ben', name: 'Ben' })],
    holdings: [holding({ ...goods, quantity: 5 }), holding({ ...goods, id: 'tent', name: 'Tent', purseId: 'ben' })],
  })
  const buy = await buyButton()
  const payer = screen.getByLabelText(/^Paying from/)
  await user.selectOptions(payer, 'ana')
  const selling = within(document.querySelector('#sell') as HTMLElement)
  const item = selling.getByRole<HTMLInputElement>('combobox')
  expect(item.value).toBe('Rope × 5')
  await user.click(quantityOf('Lantern'))
  await user.keyboard('2')
  await user.selectOptions(payer, 'ben')
  // Changing the payer keeps the 2 lanterns not bought yet, but the selling form turns to Ben's
  // goods.
  expect([quantityOf('Lantern').value, item.value]).toEqual(['2', 'Tent × 1'])
  await user.click(buy)
  await row('Lantern').findByText('Purchase recorded.')
  await user.selectOptions(payer, 'ana')
  expect(row('Lantern').queryByText('Purchase recorded.')).toBeNull()
  // After Ben's purchase, Ana finds neither his message nor his amount, and her ropes are offered
  // again.
  expect([quantityOf('Lantern').value, item.value]).toEqual(['1', 'Rope × 5'])
})

test('the DM sells to a character one thing at a time', async () => {
  await enterShop({ purses: [purse({ id: 'fund', name: 'Fund', kind: 'party' }), purse()] })
  await user.click(await screen.findByRole('checkbox', { name: 'Sell to a character' }))
  await inHaste(() => user.dblClick(row('Lantern').getByRole('button', { name: 'Sell 1 · 5 gp' })))
  await row('Lantern').findByText(/2 left/)
  // The double press sold one lantern. The 500 came from the fund, the first purse, and Ana's
  // stayed whole.
  expect([bought(), balance()]).toEqual([1, [9500, 10_000]])
})

test('a player who may use the party fund from now on still pays with their own coins', async () => {
  const seat = { ...defaultSeat, role: 'player', purseIds: ['ana'], shopIds: ['shop'] } as const
  setSeat(seat)
  const purses = [purse({ id: 'fund', name: 'Fund', kind: 'party' }), purse()]
  await enterShop({ purses })
  await buyButton()
  // The seat changes while the shop is open. The fund comes first among the purses and still must
  // not become the payer.
  act(() => setSeat({ ...seat, purseIds: ['ana', 'fund'] }))
  // A function, because the field is a new element after the second visit begins.
  const payer = () => screen.getByLabelText<HTMLSelectElement>(/^Paying from/)
  expect([payer().options.length, payer().value]).toEqual([2, 'ana'])
  cleanup()
  await enterShop({ purses })
  await buyButton()
  expect([payer().options.length, payer().value]).toEqual([2, 'ana'])
})

test('a player finds the shops of their own link alone', async () => {
  const seat = { ...defaultSeat, role: 'player', purseIds: ['ana'] } as const
  // The shop is in the table all the same, so it is the seat's list that keeps it closed.
  setSeat({ ...seat, shopIds: ['other'] })
  await enterShop()
  await screen.findByRole('heading', { name: 'Shop not included' })
  // Once the seat lists it, the shop opens without being entered again.
  act(() => setSeat({ ...seat, shopIds: ['shop'] }))
  await buyButton()
  expect(screen.queryByRole('switch')).toBeNull()
})

test('the editor’s unsaved changes aren’t left without a question', async () => {
  const Editor: ShopSlots['Editor'] = ({ onDirty }) => <button onClick={() => onDirty(true)}>Type</button>
  await enterShop({}, { Editor, Share: ShareShopSheet })
  await user.click(await screen.findByRole('button', { name: 'Edit' }))
  await user.click(screen.getByRole('button', { name: 'Type' }))
  await user.click(screen.getByRole('button', { name: 'Share as PDF' }))
  await answerQuestion('Share it without what isn’t saved?', false)
  await user.click(screen.getByRole('button', { name: 'Counter' }))
  // Answering no must leave the editor open and still dirty, which is why the same press asks
  // again below.
  await answerQuestion('Discard unsaved shop edits?', false)
  await user.click(screen.getByRole('button', { name: 'Counter' }))
  await answerQuestion('Discard unsaved shop edits?', true)
  await buyButton()
})

test('a printer gets the price list in all letters, and a PDF without some of them leads there', async () => {
  // Given with the Cyrillic name first, while the printed list is expected to begin with Rope.
  const stock = ['Ром', 'Rope'].map((name) => stockLine({ id: name, name }))
  await enterShop({ stock }, { Share: ShareShopSheet })
  await user.click(await screen.findByRole('button', { name: 'Share as PDF' }))
  // Read anew at each try, since the toast comes only after the PDF has been made.
  const offered = () => toast.getToasts().map(({ action }) => action)
  await waitFor(() => expect(offered()).toContainEqual(expect.objectContaining({ label: 'Print' })))
  // The print events are sent by hand: the list is drawn on the first and taken away after the
  // second.
  window.dispatchEvent(new Event('beforeprint'))
  const list = screen.getByRole('article')
  expect(
    within(list)
      .getAllByRole('listitem')
      .map(({ textContent }) => textContent),
  ).toEqual([expect.stringMatching(/^Rope5 gp.*3 on hand$/), expect.stringMatching(/^Ром5 gp/)])
  window.dispatchEvent(new Event('afterprint'))
  await waitFor(() => expect(screen.queryByRole('article')).toBeNull())
})
