/*
 * Runs the workshop's forms against a real device campaign and checks what ends up stored. Each
 * test puts a table in place with `open`, works the screen by its labels, and where needed lets a
 * trade happen behind the form's back with `meanwhile`. The point of most of them is what a
 * half-finished form does when the economy moves under it.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import { useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { starterCommodities } from '#model/rules/trade/starter-commodities.ts'
import { corner, fair, wheatTerms } from '#model/testing/fair.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { whenReady } from '#platform/testing/when-ready.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { type DeviceCommand, runDeviceCommand } from '#storage/ops/run-command.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { CommodityCatalogue } from './commodity-catalogue.tsx'
import { ExchangeEditor } from './exchange-editor.tsx'
import { SeasonPlanPanel } from './season-plan-panel.tsx'

// Tests share the device's storage, so each starts from an empty one.
beforeEach(emptyDevice)

/**
 * Reads the table through the live hook, so a command run outside these components reaches all
 * three of them, as another player's trade would.
 */
function Workshop() {
  const table = useTable()
  if (!table) return null
  const economy = readTradeEconomy(table.journal.tradeEconomy)
  return (
    <>
      <CommodityCatalogue economy={economy} />
      <ExchangeEditor economy={economy} current={economy.exchanges[0]} onSaved={() => {}} />
      <SeasonPlanPanel table={table} />
    </>
  )
}

/**
 * The order matters: the campaign must exist before its table can be replaced, and the table must
 * be in place before the screen follows it. What `followCampaign` returns is run when the test
 * ends, so one test's following doesn't reach into the next.
 */
async function open(table: CampaignTable) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: Workshop })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}

const press = async (name: string | RegExp) =>
  userEvent.click(await whenReady(() => screen.getByRole('button', { name })))
/**
 * Pastes instead of typing, because `userEvent.type` reads `[` and `{` as key descriptors and the
 * JSON overrides are full of both. Clearing first makes the text replace the old value.
 */
const fill = async (label: string, text: string) => {
  const field = await whenReady(() => screen.getByLabelText(label))
  await userEvent.clear(field)
  await userEvent.click(field)
  await userEvent.paste(text)
}
const valueOf = (label: string) => screen.getByLabelText<HTMLInputElement>(label).value
/**
 * Goes straight to storage, past the forms, then brings the screen up to date. Inside `act` the
 * components have rendered the new state before the test's next line.
 */
const meanwhile = (command: DeviceCommand) =>
  act(async () => {
    await runDeviceCommand(command)
    await showNewest()
  })
/**
 * The terms are read from the campaign at the moment of each purchase, so a second one follows the
 * changes of the first.
 */
const buyWheat = async (quantity: number) =>
  meanwhile({ kind: 'trade-buy', ...wheatTerms(await readCampaign()), purseId: 'ana', quantity })
/**
 * Reads the stored campaign and not the screen, so a match proves that the save went through.
 */
const storedWheat = async () => readTradeEconomy((await readCampaign()).journal.tradeEconomy).exchanges[0]?.offers[0]

test('an exchange can be saved while people trade there; where both changed a value, the DM decides', async () => {
  await open(fair())
  await press('Terms of Wheat')
  await fill('Wheat: Ask price (cp)', '45')
  await buyWheat(3)
  // The stock wasn't edited, so it follows the trade: 10 less 3 bought is 7. The edited ask of 45
  // stays, and both are saved below.
  expect(valueOf('Wheat: Available stock')).toBe('7')
  await press('Save exchange')
  await waitFor(async () => expect(await storedWheat()).toMatchObject({ askCopper: 45, stock: 7 }))

  await fill('Wheat: Available stock', '20')
  await fill('Wheat: Bid price (cp)', '25')
  // Now both sides have changed the stock: the DM typed 20 while the purchase took it from 7 to 6.
  await buyWheat(1)
  await screen.findByText('The same was changed elsewhere, too. Nothing was saved.')
  expect(valueOf('Wheat: Available stock')).toBe('20')
  await press('Take theirs')
  // Taking theirs settles only the clashing value. The stock becomes 6, while the bid of 25 that
  // the DM typed remains and reads as 2 sp, 5 cp.
  expect([valueOf('Wheat: Available stock'), valueOf('Wheat: Bid price (cp)')]).toEqual(['6', '2 sp, 5 cp'])
  await unhurried()
  await press('Save exchange')
  await waitFor(async () => expect(await storedWheat()).toMatchObject({ bidCopper: 25, stock: 6 }))
})

test('a treasury that somebody paid into meanwhile isn’t set over that unasked', async () => {
  await open(fair())
  await fill('Set treasury balance (cp)', '500')
  await buyWheat(1)
  // The purchase has paid in and the treasury holds 130 copper, yet the 500 typed before isn't
  // saved until the DM chooses to keep it.
  await screen.findByText(/^Current treasury 1 gp, 3 sp\./)
  await screen.findByText(/the treasury is 1 gp, 3 sp by now\./)
  await press('Keep mine')
  await press('Adjust exchange treasury')
  await screen.findByText(/^Current treasury 5 gp\./)
})

test('an override that can’t be read names its field, and one that can be is what comes', async () => {
  await open(fair())
  await press('Prepare manual season')
  await press(/^Full DM override/)
  // The trailing comma makes this invalid JSON.
  await fill('Exchange quote overrides (JSON)', '[1,]')
  await press('Approve manual season')
  await screen.findByText(/^Exchange quote overrides \(JSON\): /)
  const offers = corner.offers.map((offer) => ({ ...offer, askCopper: 99 }))
  await fill('Exchange quote overrides (JSON)', JSON.stringify([{ ...corner, offers }]))
  await press('Approve manual season')
  // The button to prepare comes back once the season has been approved, so waiting for it keeps
  // the read below from coming too early.
  await screen.findByRole('button', { name: 'Prepare manual season' })
  expect(await storedWheat()).toMatchObject({ askCopper: 99 })
})

test('a season that somebody traded after is prepared again before it comes', async () => {
  await open(fair())
  await press('Prepare manual season')
  await screen.findByRole('button', { name: 'Approve manual season' })
  // Changes the market after the plan was prepared, which is what brings up the button to prepare
  // it again.
  await buyWheat(1)
  await press('Prepare season again')
  await press('Approve manual season')
  await screen.findByRole('button', { name: 'Prepare manual season' })
  expect((await readCampaign()).journal.tradeEconomy?.epoch).toBe(1)
})

test('all goods that are missing can be picked, whatever the search shows', async () => {
  // Leaves exactly one starter commodity out of the campaign, so one is all there is to select.
  const [first, ...others] = starterCommodities
  await open(fair({ economy: { commodities: others, exchanges: [{ ...corner, offers: [] }] } }))
  await press(/^Built-in fantasy/)
  // Narrows the list to 4 goods. Selecting all missing ones must still give 1, since it goes by
  // what the campaign lacks.
  await fill('Search built-in commodities', 'sealed')
  await screen.findByText('4 goods · 0 selected')
  await press('Select all missing goods')
  await screen.findByText('4 goods · 1 selected')
  await press('Review selected commodities')
  await screen.findByText('1 new commodity · 0 already present')
  await press('Add reviewed commodities')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect((await readCampaign()).journal.tradeEconomy?.commodities.at(-1)).toEqual(first)
})
