/*
 * Plays the property screens against a real device campaign: a test fills the storage through
 * open, renders one screen through show, acts as the DM or a player, and then compares what stored
 * reads back. Checking the storage as well as the screen shows that a click was written down, not
 * just drawn. The seat and the campaign are shared by the whole file, so both are set anew around
 * each test. Messages such as "Done" are awaited before the storage is read, because commands
 * finish later than the click.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { ReviewCard } from '#app/review-cards.ts'
import { followCampaign, publishTable } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { useTable } from '#ledger/use-ledger.ts'
import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { type PropertyOperationsState, readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { emptyFinance } from '#model/records/finance/finance-state.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { wageRuleId } from '#model/rules/estates/operating-readiness.ts'
import { money } from '#model/testing/campaign.ts'
import { barnJob, barnRecipe, barnTemplate, estate, millTemplate } from '#model/testing/estate.ts'
import { greta } from '#model/testing/staffed-mill.ts'
import { ReviewCardContext } from '#shell/review/review-cards.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PropertyStaff } from '../staff/property-staff.tsx'
import { PropertyWorkPlanner } from '../work/property-work-planner.tsx'
import { PropertyProposalQueue } from './property-proposal-queue.tsx'

beforeEach(emptyDevice)
// The seat outlives a test. Without this, a test that sat down as Ana would leave the next one
// without the DM's queue.
afterEach(() => setSeat(defaultSeat))

/**
 * Work that is under way. Stages count from 0, so stage 1 is shown as "Stage 2", and 100 of
 * progress make one labor day: 50 reads as "0.5 labor days".
 */
const started: Partial<PropertyJob> = {
  status: 'active',
  stage: 1,
  progress: 50,
  assignments: [{ purseId: 'ana', share: 50 }],
}
/**
 * Greta as a player's proposal, with her budget counted from day 0.
 */
const proposed: EstateStaff = { ...greta, budgetStartDay: 0, status: 'proposed' }

/**
 * The planner and the staff list on one page, without the app around them. It draws nothing until
 * the table holds both a property and its site.
 */
function Mill() {
  const table = useTable()
  const state = readPropertyOperations(table?.journal.propertyOperations)
  // Takes the first property and the first site. The empty list stands in while there is no table
  // yet, since undefined can't be taken apart.
  const [[holding], [site]] = [table?.holdings ?? [], state.sites]
  const props = holding && site && { holding, site, state }
  return (
    props && (
      <>
        <PropertyWorkPlanner {...props} />
        <PropertyStaff {...props} />
      </>
    )
  )
}

/**
 * The queue names no cards itself. The app's own choice of cards is handed down through the
 * context, so the tests meet the same cards as the app does.
 */
const Queue = () => (
  <ReviewCardContext value={ReviewCard}>
    <PropertyProposalQueue />
  </ReviewCardContext>
)

/**
 * The order matters: the campaign has to exist before it can be replaced by the test's estate, and
 * it is followed once it holds that estate. followCampaign runs at once; what it gives back is
 * kept to run when the test ends.
 */
async function open(operations: Partial<PropertyOperationsState> = {}, journal: Partial<Journal> = {}) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => estate({ operations, journal }))
  onTestFinished(followCampaign())
}

/**
 * Makes the screen the root route, since links need a router around them. The history lives in
 * memory and is new at each call, so one screen leaves nothing behind for the next.
 */
function show(component: typeof Mill | typeof Queue) {
  const routeTree = createRootRoute({ component })
  return render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}

/**
 * With a purse it seats the player who owns it, without one the DM, whose seat is the default. act
 * lets a mounted page redraw before the test goes on.
 */
const sitDown = (purseId?: string) =>
  act(() => setSeat(purseId ? { ...defaultSeat, role: 'player', purseIds: [purseId] } : defaultSeat))

/**
 * Reads from the storage, not from the table that the page holds.
 */
const stored = async () => readPropertyOperations((await readCampaign()).journal.propertyOperations)
/**
 * Searches inside one named form, because several forms on a page have a button called "Save".
 */
const form = (name: string | RegExp) => within(screen.getByRole('form', { name }))

/**
 * Typing adds to what a field holds, so a prefilled number has to be cleared first: 60 typed
 * behind a 0 would not be replaced.
 */
async function fill(field: HTMLElement, text: string) {
  await userEvent.clear(field)
  await userEvent.type(field, text)
}

test('what a player plans, with their own people only, begins once the DM approves it', async () => {
  await open()
  sitDown('ana')
  const page = show(Mill)
  await screen.findByRole('form', { name: 'Plan property work' })
  const plan = form('Plan property work')
  // queryBy gives null where getBy would throw, which is how something absent can be expected.
  expect(plan.queryByLabelText(/^Ben/)).toBeNull()
  await fill(plan.getByLabelText('Ana: share of downtime day (%)'), '60')
  await userEvent.click(plan.getByRole('button', { name: 'Submit for DM review' }))
  await screen.findByText('Plan property work recorded.')
  await userEvent.type(screen.getByLabelText('Staff name'), 'Mira')
  await fill(screen.getByLabelText(/^Staff role/), 'miller')
  await userEvent.click(screen.getByRole('button', { name: 'Propose hire' }))
  await screen.findByText('Hire property staff recorded.')
  // After a proposal the name is emptied for the next person, while the role stays, so that
  // several millers can be proposed in a row.
  expect([/^Staff name/, /^Staff role/].map((label) => screen.getByLabelText<HTMLInputElement>(label).value)).toEqual([
    '',
    'miller',
  ])
  // Both screens would otherwise stand in one document, and the searches below would cover them
  // both.
  page.unmount()

  const queue = show(Queue)
  // Ana still has the seat, and the queue draws nothing for a player.
  expect(screen.queryByText('Property proposals')).toBeNull()
  queue.unmount()
  sitDown()
  show(Queue)
  // As a key does it: cards take two clicks in a row for a double one.
  fireEvent.click(await screen.findByRole('button', { name: 'Approve work' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Deny hire' }))
  // The hint counts what still waits, and the answered cards stay beside it: this is why "Denied"
  // can be read together with it.
  await screen.findByText('No property work, hires or withdrawals awaiting review.')
  expect(screen.getByText('Denied')).toBeTruthy()
  const { jobs, staff } = await stored()
  // The share of 60 typed by Ana has come through the DM's approval unchanged, under her own
  // purse.
  expect(jobs).toMatchObject([{ status: 'active', purseId: 'ana', assignments: [{ purseId: 'ana', share: 60 }] }])
  expect(staff).toMatchObject([{ name: 'Mira', role: 'miller', status: 'denied' }])
})

test('the DM approves work with its price, its time and what it takes in sight', async () => {
  const workers = { paidWorkers: 1, assignments: [{ purseId: 'ana', share: 50 }] }
  // The stages are optional in a recipe, hence the empty list. The requirement goes on the first
  // stage alone, and the card asks for what the job's present stage requires.
  const [walls, ...roof] = barnRecipe.stages ?? []
  const stages = walls && [{ ...walls, requirement: 'A saw' }, ...roof]
  // The mill's template asks for a sawyer and this test hires none, so the card has to say that
  // the property stands still.
  const sawyer = { role: 'sawyer', minimum: 1, wageCopper: 5, periodDays: 7, purpose: 'operation' } as const
  const templates = [{ ...millTemplate, staff: [sawyer] }, barnTemplate]
  await open({ templates, jobs: [barnJob({ ...workers, recipe: { ...barnRecipe, stages } })] })
  show(Queue)
  // textContent joins neighbouring elements without a space, which is why "Timber10 needed" is
  // expected below.
  const card = await screen.findByRole('article', { name: /^Property: Ana/ })
  // What is left for the last day of a stage, Ana does by herself.
  for (const text of [
    '−6 sp',
    'Balance after 9 gp, 4 sp',
    '8 days: 1 hired worker, Ana 50%',
    'Timber10 needed, 0 stored',
    'Stands still, since the property lacks staff',
    'Approve the checks, too: A saw',
  ])
    expect(card.textContent).toContain(text)
  fireEvent.click(screen.getByRole('button', { name: 'Approve work' }))
  // The box for the checks starts ticked, so approving without touching it approves them too.
  await waitFor(async () => expect((await stored()).jobs).toMatchObject([{ status: 'active', approvedChecks: true }]))
})

test('what was held up is tried again, or left alone', async () => {
  const order = { id: 'o', propertyId: 'mill', managerId: 'greta', order: { kind: 'report' }, budgetCopper: 0 } as const
  // Kept apart from held: true, which is added below, so that the last comparison asks for the
  // pause and says nothing about held.
  const paused = { periodDays: 7, nextDay: 9, active: false, receipt: 'The manager is not authorized for this duty.' }
  const cart = { id: 'cart', propertyId: 'mill', ownerId: 'ana', holdingId: 'gone', sentDay: 0, dueDay: 2 }
  await open({
    staff: [greta],
    standingOrders: [{ ...order, ...paused, held: true }],
    shipments: [{ ...cart, status: 'blocked', message: 'This storage has insufficient remaining capacity.' }],
  })
  show(Queue)
  // The stored message ends at "capacity."; the advice after it is added by the card.
  await screen.findByText(/insufficient remaining capacity\. Take something out/)
  fireEvent.click(screen.getByRole('button', { name: 'Retry delivery' }))
  fireEvent.click(screen.getByRole('button', { name: 'Leave it paused' }))
  // The two clicks answer two cards, so both have to report before the storage is read.
  await waitFor(() => expect(screen.getAllByText('Done')).toHaveLength(2))
  // The retry sets the shipment moving again, and the order keeps its terms, its receipt and its
  // pause.
  expect(await stored()).toMatchObject({
    shipments: [{ status: 'in-transit' }],
    standingOrders: [{ ...order, ...paused }],
  })
})

test('an order that ran into its cap gets a larger one where it is resumed', async () => {
  const supply = { kind: 'supply', stockId: 's', materialKey: 'timber', deliveryDays: 1, deliveryCopper: 0 } as const
  const order = { id: 'o', propertyId: 'mill', managerId: 'greta', order: { ...supply, quantity: 2 }, periodDays: 7 }
  const receipt = 'The order exceeds its authorized spending budget.'
  // The cap is 5 copper and the order is stopped with the receipt that says so.
  const standing = { ...order, budgetCopper: 5, nextDay: 9, active: false, held: true, receipt } as const
  await open({ staff: [greta], standingOrders: [standing] })
  show(Queue)
  // The field is there because an order for supplies spends money.
  const cap = await screen.findByLabelText('Order spending cap (copper)')
  await userEvent.clear(cap)
  await userEvent.type(cap, '900')
  fireEvent.click(screen.getByRole('button', { name: 'Resume order' }))
  await screen.findByText('Done')
  // The new cap and the restart arrive together, from one click.
  expect((await stored()).standingOrders).toMatchObject([{ ...order, budgetCopper: 900, active: true }])
})

test('an order whose manager has left goes on with the next one who may do it', async () => {
  const order = { id: 'o', propertyId: 'mill', managerId: 'greta', order: { kind: 'report' }, budgetCopper: 0 } as const
  const receipt = 'Current ownership, manager or wage requirements block this order.'
  // Greta has left. Fritz comes next in the list, but his duty is rent, and a report needs Hans,
  // who has the duty for it.
  await open({
    staff: [
      { ...greta, status: 'dismissed' },
      { ...greta, id: 'fritz', name: 'Fritz', duties: ['rent'] },
      { ...greta, id: 'hans', name: 'Hans', duties: ['reports'] },
    ],
    standingOrders: [{ ...order, periodDays: 7, nextDay: 9, active: false, held: true, receipt }],
  })
  show(Queue)
  // Hans is named before anything is resumed, since the card words the order as it would go on.
  await screen.findByText('To Hans:')
  fireEvent.click(screen.getByRole('button', { name: 'Resume order' }))
  await screen.findByText('Done')
  expect((await stored()).standingOrders).toMatchObject([{ active: true, managerId: 'hans' }])
})

test('wages that nobody paid and work that stands still are set right from where the DM reads of them', async () => {
  // One unpaid week: 30 copper every 7 days, with 30 in arrears, which the card shows as 3 sp.
  const terms = { name: 'Greta: Manager', copper: 30, periodDays: 7, active: true, carryDays: 0, arrears: 30 }
  // The id made from Greta's own ties this rule to her employment.
  const wages = { ...terms, id: wageRuleId('greta'), purseId: 'fund', holdingId: 'mill', kind: 'expense' } as const
  const finance = { ...emptyFinance(), rules: [{ ...wages, estateOperation: 'wage' as const }] }
  await open({ staff: [greta], jobs: [barnJob({ status: 'blocked', message: 'Waiting for 10 Timber.' })] }, { finance })
  show(Queue)
  const dues = await screen.findByRole('article', { name: 'Upkeep: Old mill, Owes 3 sp' })
  // Searched within the card of the dues, as the blocked work has a card in the same queue.
  fireEvent.click(within(dues).getByRole('button', { name: 'Pay 3 sp' }))
  await waitFor(() => expect(screen.getAllByText('Done')).toHaveLength(1))
  fireEvent.click(screen.getByRole('button', { name: 'Leave it paused' }))
  await waitFor(() => expect(screen.getAllByText('Done')).toHaveLength(2))
  const table = await readCampaign()
  // The fund is left with 470 after paying the 30, and the rule owes nothing more.
  expect([money(table, 'fund'), table.journal.finance?.rules[0]?.arrears]).toEqual([470, 0])
  expect((await stored()).jobs).toMatchObject([{ status: 'paused' }])
})

test('the DM sees what a proposed manager could spend, and what another window decided stays in its place', async () => {
  await open({ staff: [proposed] })
  show(Queue)
  // Nothing is spent yet of a budget of 1 gp, and the DM can read this before approving.
  await screen.findByText('Manager duties: supplies · Budget 0 cp / 1 gp')
  // Sent past the card, straight to the ledger, as a decision from elsewhere would come. The card
  // has to show it and stay.
  await act(() =>
    ledgerActions.command({ kind: 'estate-staff', before: proposed, staff: { ...proposed, status: 'denied' } }),
  )
  await screen.findByText('Denied')
})

test('what the DM is writing about work and staff outlasts a player’s proposal and money that was spent', async () => {
  const barn = barnJob(started)
  await open({ jobs: [barn], staff: [greta] })
  show(Mill)
  await screen.findByText('Stage 2 · 0.5 labor days · paid 0 cp')
  await userEvent.click(screen.getByRole('button', { name: 'Edit work allocations & checks' }))
  await userEvent.click(screen.getByRole('button', { name: 'Edit contract, wages & delegated authority' }))
  // These edits are left unsaved while the campaign changes beneath them.
  await fill(form('Work allocation: A barn').getByLabelText('Ana: downtime share (%)'), '0')
  await fill(form('Work allocation: A barn').getByLabelText('Ben: downtime share (%)'), '30')
  await fill(form('Contract terms: Greta').getByLabelText('Employee role'), 'steward')
  await userEvent.type(screen.getByLabelText('Staff name'), 'Mira')

  // Three changes arrive from outside: the barn's progress goes from 50 to 100, Tom is proposed
  // ahead of Greta in the list, and 40 copper of her budget are spent.
  const table = await readCampaign()
  const operations = {
    ...readPropertyOperations(table.journal.propertyOperations),
    jobs: [{ ...barn, progress: 100 }],
    staff: [
      { ...proposed, id: 'tom' },
      { ...greta, budgetSpentCopper: 40 },
    ],
  }
  const later = { ...table, journal: { ...table.journal, propertyOperations: operations } }
  await changeCampaign(() => later)
  // Published by hand so that the open page takes in the new table, inside act so that it has
  // redrawn afterwards.
  act(() => publishTable(later))
  await screen.findByText('Stage 2 · 1 labor day · paid 0 cp')
  await userEvent.click(form('Work allocation: A barn').getByRole('button', { name: 'Save' }))
  await userEvent.click(form('Contract terms: Greta').getByRole('button', { name: 'Save' }))
  await screen.findByText('Contract terms: Greta recorded.')
  expect(screen.getByLabelText<HTMLInputElement>('Staff name').value).toBe('Mira')
  const { jobs, staff } = await stored()
  // Saving writes the edited shares over the newer job, so progress stays at 100. Ana's share of 0
  // drops her from the list, which the comparison proves because it also compares the length.
  expect(jobs).toMatchObject([{ progress: 100, assignments: [{ purseId: 'ben', share: 30 }] }])
  // The new role and the 40 spent meanwhile are both kept. Mira was typed but never proposed, so
  // she is not among the staff.
  expect(staff).toMatchObject([{ id: 'tom' }, { role: 'steward', budgetSpentCopper: 40 }])
})

test('a correction counts in days of work, and the project it changes stays in its place', async () => {
  // Two jobs under way, so that a change in their order can be seen.
  await open({ jobs: [barnJob(started), barnJob({ ...started, id: 'roof', name: 'Roof', assignments: [] })] })
  show(Mill)
  const [first] = await screen.findAllByRole('button', { name: 'DM progress correction or completion' })
  await userEvent.click(first as HTMLElement)
  const correction = form('DM correction: A barn')
  // Given in days: 1.5 stands for 150 of progress.
  await fill(correction.getByLabelText('Labor days completed in stage'), '1.5')
  await userEvent.type(correction.getByLabelText('Reason for correction'), 'The beam fell.')
  // The simulated page takes 1.5 for no multiple of 0.01.
  fireEvent.submit(screen.getByRole('form', { name: 'DM correction: A barn' }))
  await screen.findByText('Stage 2 · 1.5 labor days · paid 0 cp')
  // The bar's height is an inline style property, which no text on the page shows.
  expect(document.querySelector<HTMLElement>('.rising')?.style.getPropertyValue('--at')).toBe('95%')
  await userEvent.click(within(screen.getByRole('group', { name: 'paused A barn' })).getByRole('button'))
  // The storage now lists the changed barn behind the roof, while the page below still shows it
  // first.
  await waitFor(async () => expect((await stored()).jobs.map(({ name }) => name)).toEqual(['Roof', 'A barn']))
  expect(screen.getAllByRole('heading').map(({ textContent }) => textContent)).toEqual([
    'A barn · paused',
    'Roof · active',
  ])
})
