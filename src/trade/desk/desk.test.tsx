/*
 * Drives the finance desk through a rendered screen over the device's stored campaign, and checks
 * both what is read there and what was saved. Each test stores a whole table through open, which
 * then renders one section of the desk. Buttons and fields are waited for, while finance reads
 * back from storage. A direct changeCampaign after that plays the part of another window;
 * showNewest lets the rendered screen catch up, and the gap between the two is where stale drafts
 * are tested. Sums are in copper, with 100 to the gold piece.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, showNewest } from '#ledger/snapshot.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { debtFromLoanRequest } from '#model/records/finance/finance-loan.ts'
import type { FinanceRule } from '#model/records/finance/finance-rule.ts'
import { emptyFinance, parseFinance } from '#model/records/finance/finance-state.ts'
import { emptyTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { campaign, money, purse } from '#model/testing/campaign.ts'
import { manager, project, recipe, workingMill } from '#model/testing/working-mill.ts'
import { serviceProvider, serviceTown } from '#model/testing/services.ts'
import { whenReady } from '#platform/testing/when-ready.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { toast } from '#platform/toasts.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { FinanceDesk } from './finance-desk.tsx'

// Drafts outlive a rendered page, so what one test leaves behind could otherwise turn up in the
// next.
beforeEach(emptyDevice)

/**
 * The first purse takes its id and name from the helper's defaults, which the tests below expect
 * to be ana and Ana.
 */
const purses = [purse({ copper: 300 }), purse({ id: 'ben', name: 'Ben', copper: 900 })]
/**
 * Costs Ana 40 copper a day, so ten days come to 400, more than the 300 in her purse.
 */
const rent: FinanceRule = {
  id: 'room',
  name: 'A room',
  purseId: 'ana',
  kind: 'expense',
  copper: 40,
  periodDays: 1,
  holdingId: '',
  active: true,
  carryDays: 0,
  arrears: 0,
}

async function open(table: CampaignTable, section: Parameters<typeof FinanceDesk>[0]['section'], hash = '') {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  onTestFinished(followCampaign())
  // The prompt host stands beside the desk because the desk's questions, such as whether to let
  // 400 days pass, are looked for as dialogs on the same page.
  const component = () => (
    <>
      <FinanceDesk section={section} />
      <ThemedPromptHost />
    </>
  )
  const routeTree = createRootRoute({ component })
  render(
    <RouterProvider
      router={createRouter({ routeTree, history: createMemoryHistory({ initialEntries: [`/${hash}`] }) }) as never}
    />,
  )
}

/**
 * Waits, since screens change asynchronously. A name given as a string must match in full, so
 * "Preview downtime" doesn't hit a longer label.
 */
const press = async (name: string) => userEvent.click(await whenReady(() => screen.getByRole('button', { name })))
/**
 * Clears first, because typing adds to what is there. The field is looked up again for the typing,
 * in case clearing it made the screen replace the input.
 */
const fill = async (label: string, text: string) => {
  await userEvent.clear(await whenReady(() => screen.getByLabelText(label)))
  await userEvent.type(screen.getByLabelText(label), text)
}
/** The test's page takes 2.5 for no multiple of 0.01, so its buttons would send nothing. */
const submit = (form: string) => fireEvent.submit(screen.getByRole('form', { name: form }))
const finance = async () => parseFinance((await readCampaign()).journal.finance)

test('days pass as they were reviewed; what changed meanwhile is worked out anew from the same draft', async () => {
  // Ten days cost 400 copper, of which Ana can pay 300; the other 100 stay owed, hence 3 gp and 1
  // gp in the preview.
  await open(campaign({ purses, journal: { finance: { day: 3, loans: [], rules: [rent], downtime: [] } } }), 'downtime')
  await fill('Downtime description', 'The long rain')
  await fill('In-game days', '10')
  await press('Preview downtime')
  const sheet = await screen.findByRole('region', { name: 'The long rain · 10 days' })
  expect(sheet.querySelector('dl')?.textContent).toBe('Expenses paid3 gpUnpaid obligations1 gp')
  // Two rules now take 80 a day from a purse of 1000, so the reviewed sums no longer hold: ten
  // days cost 800 and leave 200.
  await changeCampaign(({ journal: { finance = emptyFinance(), ...others }, ...table }) => ({
    ...table,
    purses: [purse({ copper: 1000 })],
    journal: { ...others, finance: { ...finance, rules: [rent, { ...rent, id: 'stall' }] } },
  }))
  await act(showNewest)
  // Approval is refused even though this window has the newest table by now: the preview still
  // belongs to the old one until it is worked out again.
  await press('Approve downtime now')
  await within(sheet).findByText(/Recalculate downtime before approving/)
  expect(screen.getByLabelText<HTMLInputElement>('In-game days').value).toBe('10')
  await press('Recalculate these days')
  await waitFor(() => expect(sheet.querySelector('dl')?.textContent).toBe('Expenses paid8 gp'))
  await press('Approve downtime now')
  await screen.findByRole('button', { name: 'Preview downtime' })
  expect(document.activeElement).toBe(screen.getByRole('region', { name: 'Campaign finances & downtime' }))
  expect([money(await readCampaign(), 'ana'), (await finance()).day]).toEqual([200, 13])
  await waitFor(() => expect(toast.getToasts().at(-1)?.title).toBe('It is day 13 now: 10 days passed.'))
})

test('days that were typed anew, but not worked out, don’t pass as the old number without a question', async () => {
  await open(campaign({ purses }), 'downtime')
  await fill('In-game days', '400')
  await press('Preview downtime')
  await screen.findByRole('region', { name: 'Between sessions · 400 days' })
  await fill('In-game days', '40')
  await press('Approve downtime now')
  // What would pass is still the previewed 400 days, whereas the field says 40, so approving has
  // to ask first.
  const question = await screen.findByRole('alertdialog', { name: 'Let 400 days pass?' })
  await userEvent.click(within(question).getByRole('button', { name: 'Cancel' }))
  await press('Recalculate downtime')
  await screen.findByRole('region', { name: 'Between sessions · 40 days' })
  // Whoever types the same number again has changed nothing.
  for (const days of ['4', '40']) await fill('In-game days', days)
  // The field ends at 40 again, equal to the days worked out, so no dialog gets in the way. That
  // the day is then 40, not 440, also shows that the cancelled approval did nothing.
  await press('Approve downtime now')
  await waitFor(async () => expect((await finance()).day).toBe(40))
})

test('days bring a new market season once one is over, unless the DM would rather have none', async () => {
  const settings = { ...emptyTradeEconomy().settings, enabled: true }
  // On day 90 the draft's default of seven days already brings a new season, without a touch of
  // the switch.
  const finance = { ...emptyFinance(), day: 90 }
  await open(campaign({ purses, journal: { finance, tradeEconomy: { ...emptyTradeEconomy(), settings } } }), 'downtime')
  await press('Preview downtime')
  await screen.findByText('New market season: Summer')
  const name = 'Settle one new market season with this downtime'
  const turnSeason = async () => userEvent.click(await whenReady(() => screen.getByRole('switch', { name })))
  await turnSeason()
  await press('Recalculate downtime')
  await waitFor(() => expect(screen.queryByText('New market season: Summer')).toBeNull())
  await turnSeason()
  await press('Recalculate downtime')
  await screen.findByText('New market season: Summer')
  await press('Approve downtime now')
  await waitFor(async () => expect((await readCampaign()).journal).toMatchObject({ tradeEconomy: { epoch: 1 } }))
  // The season is settled, so the switch falls back to off; left on, it would ask for yet another
  // with the next downtime.
  await waitFor(() => expect(screen.getByRole<HTMLInputElement>('switch', { name }).checked).toBe(false))
})

test('a season that the DM brings early doesn’t bring the next one with it', async () => {
  const settings = { ...emptyTradeEconomy().settings, enabled: true }
  await open(campaign({ purses, journal: { tradeEconomy: { ...emptyTradeEconomy(), settings } } }), 'downtime')
  const name = 'Settle one new market season with this downtime'
  await fill('In-game days', '3')
  await userEvent.click(screen.getByRole('switch', { name }))
  await press('Preview downtime')
  await screen.findByText('New market season: Summer')
  await press('Approve downtime now')
  await screen.findByRole('button', { name: 'Preview downtime' })
  await waitFor(() => expect(screen.getByRole<HTMLInputElement>('switch', { name }).checked).toBe(false))
})

test('a season that came with a slip of the days goes with it', async () => {
  const settings = { ...emptyTradeEconomy().settings, enabled: true }
  await open(campaign({ purses, journal: { tradeEconomy: { ...emptyTradeEconomy(), settings } } }), 'downtime')
  await fill('In-game days', '400')
  await press('Preview downtime')
  await screen.findByText('New market season: Summer')
  // Nobody touched the switch here: the 400 days brought the season, so four days take it away
  // again. One chosen by hand, as in the test above, comes even with three days.
  await fill('In-game days', '4')
  await press('Recalculate downtime')
  const sheet = await screen.findByRole('region', { name: 'Between sessions · 4 days' })
  expect(within(sheet).queryByText(/New market season/)).toBeNull()
})

test('a new season’s prices stand beside those before it, also where a manager trades until then', async () => {
  const order = { kind: 'market', exchangeId: 'corner', commodityId: 'wheat', direction: 'buy' } as const
  // Buys on days 91, 93, 95 and 97: the default seven days run from day 90 to 97 and the order
  // repeats every two, which gives the four purchases expected below.
  const standing = {
    id: 'order',
    propertyId: 'mill',
    managerId: 'greta',
    budgetCopper: 900,
    periodDays: 2,
    nextDay: 91,
  }
  await open(
    workingMill({
      staff: [manager()],
      standingOrders: [{ ...standing, order: { ...order, quantity: 1, limitCopper: 30 }, active: true, receipt: '' }],
      journal: { finance: { ...emptyFinance(), day: 90 } },
    }),
    'downtime',
  )
  await press('Preview downtime')
  const row = await screen.findByRole('row', { name: 'Wheat seasonal quotes' })
  expect(row.textContent).toContain('4 bought')
  expect(row.textContent).not.toContain('not recorded')
})

test('what the days build, and what is in its way, is read before they pass', async () => {
  // The barn can be finished within the seven days, while the roof lacks its 2 timber, so one job
  // completes and the other is blocked.
  const jobs = [
    project({ name: 'Barn', paidWorkers: 1 }),
    project({ id: 'roof', name: 'Roof', recipe: recipe({ materials: [{ materialKey: 'timber', quantity: 2 }] }) }),
  ]
  await open(workingMill({ jobs }), 'downtime')
  await press('Preview downtime')
  await screen.findByText('Waiting for 2 Timber.')
  const sheet = screen.getByRole('region', { name: 'Between sessions · 7 days' })
  expect(sheet.textContent).toContain('At properties: 1 completed · 1 blocked')
  expect(sheet.querySelector('dl')?.textContent).toBe('Property costs3 gp')
  screen.getByRole('row', { name: /^Property work: Barn \(A barn\)/ })
  await press('Approve downtime now')
  await waitFor(async () =>
    expect((await readCampaign()).journal.propertyOperations?.jobs[0]).toMatchObject({ status: 'completed' }),
  )
})

test('that days heal nobody is read before they pass', async () => {
  const hurt = purse({ sheet: { ...blankCharacterSheet(), hp: 3, maxHp: 9 } })
  await open(campaign({ purses: [hurt] }), 'downtime')
  await press('Preview downtime')
  await screen.findByText(/^Wounds stay as they are/)
})

test('where days can’t pass, the reason stands beside what was asked for', async () => {
  // No purse has the id "gone", so the loan has no account to settle with and the preview can't be
  // worked out.
  const loan = debtFromLoanRequest({ id: 'r', purseId: 'gone', copper: 5000, note: 'A mule' })
  await open(campaign({ purses, journal: { finance: { ...emptyFinance(), loans: [loan] } } }), 'downtime')
  await fill('Downtime description', 'The long rain')
  await press('Preview downtime')
  await screen.findByText(/^A finance account is missing/)
  expect(screen.getByLabelText<HTMLInputElement>('Downtime description').value).toBe('The long rain')
})

test('a loan’s terms are the DM’s, and nobody pays back more than there is', async () => {
  const loan = debtFromLoanRequest({ id: 'r', purseId: 'ana', copper: 5000, note: 'A mule' })
  await open(campaign({ purses, journal: { finance: { day: 0, loans: [loan], rules: [], downtime: [] } } }), 'bank')
  await press('Create a campaign loan')
  await fill('Loan name', 'Another')
  await press('A mule')
  // Leaving for these terms would drop the new loan's draft, so the desk asks; "Keep editing"
  // leaves "Another" in its form.
  await press('Edit terms')
  await press('Keep editing')
  await press('Create a campaign loan')
  expect(screen.getByLabelText<HTMLInputElement>('Loan name').value).toBe('Another')
  // With its name emptied again the draft has nothing to lose, and the same steps go through
  // without a question.
  await userEvent.clear(screen.getByLabelText('Loan name'))
  await press('A mule')
  await press('Edit terms')
  await fill('Interest per period (%)', '2.5')
  submit('Edit loan terms')
  await waitFor(async () => expect((await finance()).loans[0]).toMatchObject({ rateBps: 250, name: 'A mule' }))

  const pay = await screen.findByRole('button', { name: 'Record repayment' })
  // One copper more than Ana has blocks the button, though the debt of 5000 could take it.
  await fill('Repayment in copper for A mule', '301')
  expect(pay).toHaveProperty('disabled', true)
  await fill('Repayment in copper for A mule', '300')
  // No day has passed, so no interest is due and the whole 300 goes to the principal: 5000 less
  // 300 leaves 4700.
  screen.getByText(/^Interest first 0 cp · Principal 3 gp · Remaining debt 47 gp/)
  await userEvent.click(pay)
  await waitFor(async () => expect((await finance()).loans[0]).toMatchObject({ principal: 4700, paid: 300 }))
})

test('links to a loan and to a property’s money show their sheets', async () => {
  const debt = debtFromLoanRequest({ id: 'r', purseId: 'ana', copper: 5000, note: 'A mule' })
  const loan = { ...debt, lenderId: 'ben', principal: 0 }
  const finance = { day: 0, loans: [loan], rules: [{ ...rent, holdingId: 'mill' }], downtime: [] }
  const table = campaign({ purses, journal: { finance } })
  await open(table, 'bank', `#loan-${loan.id}`)
  within(await screen.findByRole('region', { name: 'A mule' })).getByText('Paid in full')
  screen.getByText('Ana · lent by Ben')
  // The first page has to go before the second is rendered, or the queries would search both.
  cleanup()
  await open(table, 'settings', '#property-mill')
  await waitFor(() => expect(screen.getByLabelText<HTMLInputElement>('Schedule name').value).toBe('A room'))
})

test('of a house that is gone, and of who was dismissed, only what is owed stands among the schedules', async () => {
  const staff = [manager({ status: 'dismissed' }), manager({ id: 'hans', status: 'paused' })]
  const wage = { ...rent, estateOperation: 'wage', holdingId: 'mill', active: false } as const
  // Wages belong to staff by the end of their ids: Greta's goes with her dismissal, while Hans is
  // only paused and stays. Rules of the house "sold", which is gone, drop out too, even a planned
  // one, but arrears of 3 keep the last one listed.
  const rules: FinanceRule[] = [
    { ...wage, id: 'estate-wage-greta', name: 'Dismissed' },
    { ...wage, id: 'estate-wage-hans', name: 'Paused' },
    { ...wage, id: 'rent', name: 'Sold', holdingId: 'sold' },
    { ...rent, id: 'plan', name: 'Planned', holdingId: 'sold', propertyManaged: true, active: false },
    { ...wage, id: 'upkeep', name: 'Owed', holdingId: 'sold', arrears: 3 },
  ]
  await open(workingMill({ staff, journal: { finance: { ...emptyFinance(), rules } } }), 'settings')
  await screen.findByRole('article', { name: 'Paused' })
  expect(screen.getAllByRole('article').map((row) => row.getAttribute('aria-label'))).toEqual(['Paused', 'Owed'])
})

test('what another window changed in a loan or a schedule holds, while its name is edited here', async () => {
  const loan = debtFromLoanRequest({ id: 'r', purseId: 'ana', copper: 5000, note: 'A mule' })
  const agreed = { day: 0, loans: [loan], rules: [rent], downtime: [] }
  // Touches other fields than the name, so the edit here and the change there can both be kept.
  const meanwhile = { ...agreed, loans: [{ ...loan, rateBps: 250 }], rules: [{ ...rent, copper: 9, active: false }] }
  const change = async () => {
    await changeCampaign((table) => ({ ...table, journal: { ...table.journal, finance: meanwhile } }))
    await act(showNewest)
  }
  await open(campaign({ purses, journal: { finance: agreed } }), 'bank')
  await press('A mule')
  await press('Edit terms')
  await fill('Loan name', 'Two mules')
  await change()
  // Saving the form's old values whole would undo the new rate; the stored loan has to join "Two
  // mules" with the 250 from the other window.
  submit('Edit loan terms')
  await waitFor(async () => expect((await finance()).loans[0]).toMatchObject({ name: 'Two mules', rateBps: 250 }))
  cleanup()
  await open(campaign({ purses, journal: { finance: agreed } }), 'settings')
  await press('A room')
  await fill('Schedule name', 'Two rooms')
  await change()
  submit('Edit schedule')
  const rules = [{ name: 'Two rooms', copper: 9, active: false }]
  await waitFor(async () => expect(await finance()).toMatchObject({ rules }))
})

// Both windows change the same field here, so unlike above nothing can be joined and one name has
// to give way. Loan and schedule run the same course; a loan only needs one more step to reach its
// form.
test.each([
  ['loan', 'bank', 'A mule', 'Loan name', 'Edit loan terms', 'These terms'],
  ['schedule', 'settings', 'A room', 'Schedule name', 'Edit schedule', 'This schedule'],
] as const)('where two windows rename a %s, the DM decides', async (_, section, record, label, form, what) => {
  const loan = debtFromLoanRequest({ id: 'r', purseId: 'ana', copper: 5000, note: 'A mule' })
  const agreed = { day: 0, loans: [loan], rules: [rent], downtime: [] }
  await open(campaign({ purses, journal: { finance: agreed } }), section)
  const name = () => screen.getByLabelText<HTMLInputElement>(label)
  // Renames the loan and the rule alike, whichever is under test, which is why the names come in
  // pairs below.
  const renameElsewhere = async (theirs: string) => {
    const loans = [{ ...loan, name: theirs }]
    const rules = [{ ...rent, name: theirs }]
    await changeCampaign((table) => ({ ...table, journal: { ...table.journal, finance: { ...agreed, loans, rules } } }))
  }
  const names = async () => {
    const { loans, rules } = await finance()
    return [...loans, ...rules].map((each) => each.name)
  }
  await press(record)
  if (section === 'bank') await press('Edit terms')
  await fill(label, 'Mine')
  await renameElsewhere('Theirs')
  // This window hasn't heard of it yet.
  submit(form)
  // Refused at saving, because the stored name is no longer the one this form began with. Only
  // after showNewest can the desk tell of the clash beforehand.
  await screen.findByText(/changed elsewhere\. Review (it|them) again; nothing was saved\./)
  await act(showNewest)
  await screen.findByText(`${what} changed elsewhere, too. Nothing was saved.`)
  submit(form)
  expect([name().value, await names()]).toEqual(['Mine', ['Theirs', 'Theirs']])
  await press('Take theirs')
  expect(name().value).toBe('Theirs')

  await fill(label, 'Mine after all')
  await renameElsewhere('Theirs again')
  await act(showNewest)
  await press('Keep mine')
  // Keeping mine settles the clash the other way: this save may overwrite "Theirs again". Just one
  // of the two records gets the new name, hence toContain.
  submit(form)
  await waitFor(async () => expect(await names()).toContain('Mine after all'))
})

test('a loan from before debts were kept is followed at its bank’s terms, without new coins', async () => {
  const link = { loan: { rateBps: 500, periodDays: 7, compound: true, maxCopper: 0 } }
  const bank = serviceProvider('temple', { kind: 'bank', name: 'The Counting House', offers: [], link })
  // Apart from this note nothing in the request names the bank, whose 500 basis points, seven days
  // and compounding the debt takes over.
  const note = 'Loan from The Counting House (Mira). A boat'
  const request = { id: 'q', at: 1, purseId: 'ana', purseName: 'Ana', copper: 700, note, status: 'approved' } as const
  await open(serviceTown({ providers: [bank], purses, loans: [request] }), 'bank')
  await press('Track existing debt (no new coins)')
  submit('Record existing debt')
  await waitFor(async () =>
    expect((await finance()).loans).toMatchObject([
      { sourceLoanId: 'q', name: note, principal: 700, rateBps: 500, periodDays: 7, compound: true },
    ]),
  )
  // A principal of 700 is recorded, yet Ana still has her 300: the debt is written down and no
  // money moves.
  expect(money(await readCampaign(), 'ana')).toBe(300)
})

test('a new schedule that an earlier page left stands in its form, also after another one was looked at', async () => {
  const table = campaign({ purses, journal: { finance: { day: 0, loans: [], rules: [rent], downtime: [] } } })
  await open(table, 'settings')
  await press('Add a schedule')
  await fill('Schedule name', 'Wages')
  // Closes the page with the schedule unsaved, so the name found at the end can only come from a
  // kept draft.
  cleanup()
  await open(table, 'settings')
  await press('A room')
  await press('Add a schedule')
  await waitFor(() => expect(screen.getByLabelText<HTMLInputElement>('Schedule name').value).toBe('Wages'))
})

test('a wage is agreed on, and paused', async () => {
  await open(campaign({ purses }), 'settings')
  await press('Add a schedule')
  await fill('Schedule name', 'Wages')
  await userEvent.selectOptions(screen.getByLabelText('Type'), 'Expense / recurring payment')
  // A click on the button runs the check of required fields, which fireEvent.submit would skip.
  // Without a purse chosen, no rule is saved.
  await press('Save schedule')
  const account = screen.getByLabelText<HTMLSelectElement>('Whose purse')
  expect([account.validity.valueMissing, (await finance()).rules]).toEqual([true, []])
  await userEvent.selectOptions(account, 'Ana')
  await press('Save schedule')
  // The saved schedule now stands in the list under its name. Opening it there edits that same
  // rule, so one rule is expected at the end, not two.
  await press('Wages')
  await userEvent.click(screen.getByRole('switch', { name: 'Active' }))
  await press('Save schedule')
  await waitFor(async () =>
    expect((await finance()).rules).toMatchObject([{ name: 'Wages', purseId: 'ana', kind: 'expense', active: false }]),
  )
})
