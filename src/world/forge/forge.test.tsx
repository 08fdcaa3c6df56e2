/*
 * Works the smith's screens as a user would, and checks both what the page says and what the
 * ledger's snapshot holds. Most tests enter a village with two possible payers and the usual forge
 * already recorded; one begins with a forge that nobody has set up. The order of the setup
 * matters: the snapshot must be ready before a table is published, and the table must be there
 * before a command can change it. Some changes are sent straight to the ledger, to stand for what
 * happens elsewhere while a form is open.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, getSnapshot, publishTable } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { emptyPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { SmithProfile } from '#model/records/smithing/smith-profile.ts'
import { defaultSmithProfile } from '#model/rules/smithing/default-forge.ts'
import { quoteSmithCommission } from '#model/rules/smithing/quote-commission.ts'
import { purse, shop } from '#model/testing/campaign.ts'
import { village } from '#model/testing/village.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { defaultSmithDesign } from './default-design.ts'
import { SmithServices } from './smith-services.tsx'

const user = userEvent.setup()
/**
 * The forge that most tests start from; tests spread it into changed copies and leave it as it is.
 */
const usual = defaultSmithProfile('shop', 'mira')

beforeEach(async () => {
  // Database, local storage and seat outlast a render, so each test has to start by clearing them.
  await emptyDevice()
  localStorage.clear()
  setSeat(defaultSeat)
})

/**
 * Looks at the first profile only, which is enough because the tests use a single shop. It gives
 * undefined until a forge is recorded.
 */
const storedForge = () => getSnapshot().table?.journal.blacksmith?.profiles[0]

/**
 * Reads the stored forge at the moment of the call: null for the first configuration, the present
 * profile for a later one.
 */
const configure = (profile: SmithProfile) =>
  ledgerActions.command({ kind: 'smith-profile', shopId: 'shop', before: storedForge() ?? null, profile })

/**
 * Takes the shop from the ledger, so published changes reach the screen. Changing the payer only
 * changes a prop: SmithServices stays mounted, which is what the test about another payer relies
 * on.
 */
function Smithy() {
  const shop = useLedgerValue(({ shops }) => shops[0])
  const [payerId, setPayerId] = useState('ana')
  return (
    <>
      <button onClick={() => setPayerId('ben')}>Ben pays</button>
      {shop && <SmithServices shop={shop} payerId={payerId} />}
    </>
  )
}

/** At the forge as the DM's program offers it. */
async function enterSmithy() {
  // Registers what ends the following at once, so that it runs even if the test fails later.
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  publishTable(await changeCampaign(() => village({ characters: [purse(), purse({ id: 'ben', name: 'Ben' })] })))
  // Must come after publishing, as the command is about a shop in that table.
  await configure(usual)
  // The smithy is the root route, and the history is kept in memory, so no test depends on the
  // address of the page.
  const router = createRouter({
    routeTree: createRootRoute({ component: Smithy }),
    history: createMemoryHistory(),
  })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
}

/**
 * Places an order past the screen, as if it came from somewhere else, and leaves open forms
 * untouched.
 */
async function orderSword() {
  const { table } = getSnapshot()
  const design = defaultSmithDesign(usual)
  // The quote is made only for its before value, which the order has to carry. It is worked out
  // from the table as it is now.
  const quote = table && quoteSmithCommission(table, 'shop', 'ana', design)
  const order = { kind: 'smith-order', shopId: 'shop', purseId: 'ana', design, before: quote?.before ?? '' } as const
  // Inside act, so that React has dealt with the change before the test goes on.
  await act(() => ledgerActions.command(order))
}

/**
 * Waits for the field, as a form may open some time after the press.
 */
const field = (label: string) => screen.findByLabelText<HTMLInputElement>(label)

test('a half-written forge outlasts a commission, and leaves the stock as that left it', async () => {
  await enterSmithy()
  await user.click(await screen.findByRole('button', { name: /^Configure blacksmith services/ }))
  await user.type(await field('Craftsmanship description'), ', with care')
  await orderSword()
  // The order used up steel, and the open form must show the lower stock although it holds unsaved
  // text.
  await waitFor(async () => expect((await field('Steel available units')).value).toBe('16'))
  // This browser takes 1 for no multiple of 0.01, and would send nothing at a press.
  const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save blacksmith services' })
  fireEvent.submit(save.form as HTMLFormElement)
  await screen.findByText('Recorded.')
  // Both sides must survive the save: the words typed before the order, and the stock as the order
  // left it. Writing back the forge as it was when the form opened would undo the 16. The array
  // must match in length too, so this also fixes the number of materials at three.
  expect(storedForge()).toMatchObject({
    quality: 'Sound, serviceable craftsmanship, with care',
    materials: [{ quantity: 16 }, { quantity: 19 }, { quantity: 20 }],
  })
})

test('a smith whom nobody described yet takes commissions as soon as the forge is saved', async () => {
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  // The keeper's name is given here because the form is expected to propose it as the smith's.
  const shops = [shop({ keeper: 'Hild', category: 'smith', locationId: 'vale' })]
  const { journal, ...table } = village({ shops })
  // The estate workshop has named a material of the usual forge before.
  const materials = [{ key: 'steel', name: 'Moonsteel', unit: 'bar' }]
  const propertyOperations = { ...emptyPropertyOperations(), materials }
  // Only the one part of the journal is added; the rest of the village stays as it was made.
  publishTable(await changeCampaign(() => ({ ...table, journal: { ...journal, propertyOperations } })))
  const router = createRouter({ routeTree: createRootRoute({ component: Smithy }), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await user.click(await screen.findByRole('button', { name: /^Configure blacksmith services/ }))
  // Waiting for the proposed name makes sure that the form is filled before it is submitted.
  await screen.findByDisplayValue('Hild')
  const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save blacksmith services' })
  fireEvent.submit(save.form as HTMLFormElement)
  await screen.findByText('Recorded.')
  await screen.findByText(/^Hild · /)
  // The workshop's name and unit were taken over, and the price of 100 was filled in beside them.
  expect(storedForge()?.materials[0]).toMatchObject({ name: 'Moonsteel', unit: 'bar', unitCopper: 100 })
  // The button for customers shows that the forge is open for orders without any further step.
  await screen.findByRole('button', { name: /^Design a custom item/ })
})

test('what the DM decides about a commission is told, and the keyboard stays there', async () => {
  await enterSmithy()
  await orderSword()
  const card = await screen.findByRole('article', { name: 'Commission Custom sword' })
  // The selector narrows the search to the text inside a summary, which is what opens the section.
  await user.click(within(card).getByText('Commission control', { selector: 'summary *' }))
  await user.type(await field('Reason for commission control'), 'Ill')
  await user.click(within(card).getByRole('button', { name: 'Record commission control' }))
  await within(card).findByText('Recorded.')
  // The heading joins name and status, so this waits until the card shows the new status.
  await within(card).findByText('Custom sword · paused')
  // The card's control is keyed by status, so pausing replaces the one just used, and focus would
  // be lost with it. It has to end up somewhere in the same card, wherever that is.
  await waitFor(() => expect(card.contains(document.activeElement)).toBe(true))
})

test('a pasted configuration that doesn’t fit stays in its field with the reason', async () => {
  await enterSmithy()
  await user.click(await screen.findByRole('button', { name: /^Configure blacksmith services/ }))
  await user.click(await screen.findByText('Advanced parts, materials & item settings'))
  await user.click(screen.getByRole('button', { name: 'Edit full forge configuration' }))
  const json = await field('Full forge configuration JSON')
  const pasted = JSON.stringify({ ...usual, items: [] })
  await user.clear(json)
  await user.click(json)
  // Pasted and not typed, because user.type reads braces and brackets as key names. A paste goes
  // to the focused element, so the field is clicked first.
  await user.paste(pasted)
  await user.click(screen.getByRole('button', { name: 'Apply JSON to editor' }))
  expect((await screen.findByRole('alert')).textContent).toBe('Line 1: "items" can’t be empty.')
  // The refused text must stay exactly as pasted, ready to be corrected.
  expect(json.value).toBe(pasted)
})

test('a design stays when somebody else pays, and is looked at again', async () => {
  await enterSmithy()
  await user.click(await screen.findByRole('button', { name: /^Design a custom item/ }))
  await user.type(await field('Engraving'), 'To Ana')
  await user.click(screen.getByRole('button', { name: 'Review commission' }))
  // Whoever adds the parts up comes to what is paid.
  await screen.findByText(/^Base price: 10 gp\. Labor, styles & engraving: .+ Smith materials: /)
  // The review on the screen was made for Ana, and now somebody else would pay.
  await user.click(screen.getByRole('button', { name: 'Ben pays' }))
  // The design itself doesn't depend on the payer, so what was typed stays.
  expect((await field('Engraving')).value).toBe('To Ana')
  // Placing is blocked until the commission has been reviewed for the new payer.
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Place paid commission' }).disabled).toBe(true)
})

test('a design whose forge changed meanwhile says which choice to make again', async () => {
  await enterSmithy()
  await user.click(await screen.findByRole('button', { name: /^Design a custom item/ }))
  await user.click(await screen.findByRole('button', { name: 'Review commission' }))
  // The review has to be on the screen before the forge changes, so that it rests on the old
  // styles.
  await screen.findByRole('region', { name: 'Commission review' })
  const [sword, armor] = usual.items
  // Takes away the hilt's first style, which is the one a new design begins with. The other parts
  // and the armor stay the same, so only the hilt can be refused.
  const parts = sword?.parts.map((part) => (part.key === 'hilt' ? { ...part, options: part.options.slice(1) } : part))
  await act(() => configure({ ...usual, items: [{ ...sword, parts }, armor] as SmithProfile['items'] }))
  await user.click(screen.getByRole('button', { name: 'Place paid commission' }))
  // The message names the part, so the customer knows where to choose again.
  await screen.findByText('Choose an offered style and material for Hilt.')
  const style = await screen.findByLabelText<HTMLSelectElement>('Hilt style')
  // The select says that the old choice is gone and doesn't quietly move on to another style.
  expect(style.selectedOptions[0]?.textContent).toBe('No longer offered: choose again')
  await user.selectOptions(style, 'ornate')
  // After the new choice the commission is reviewed again before it is placed, and this time it
  // goes through.
  await user.click(screen.getByRole('button', { name: 'Review commission' }))
  await user.click(screen.getByRole('button', { name: 'Place paid commission' }))
  await screen.findByRole('article', { name: 'Commission Custom sword' })
})
