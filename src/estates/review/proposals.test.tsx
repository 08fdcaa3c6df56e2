import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { reviewCards } from '../../app/review-cards.ts'
import { followCampaign, publishTable } from '#ledger/snapshot.ts'
import { ledgerActions, useLedgerValue } from '#ledger/use-ledger.ts'
import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import type { PropertyJob } from '#model/records/estates/property-job.ts'
import { type PropertyOperationsState, readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { ReviewCardsContext } from '#shell/review/review-cards.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PropertyStaff } from '../staff/property-staff.tsx'
import { PropertyWorkPlanner } from '../work/property-work-planner.tsx'
import { PropertyProposalQueue } from './property-proposal-queue.tsx'

beforeEach(emptyDevice)
afterEach(() => setSeat(defaultSeat))

const mill = holding({ id: 'mill', name: 'Old mill', kind: 'property', purseId: 'fund' })
const recipe = { key: 'barn', name: 'Barn', laborDays: 10, laborCostCopper: 900, materials: [] }
const stages = ['Footing', 'Frame'].map((name) => ({ ...recipe, name, requirement: '' }))
const site: PropertySite = {
  propertyId: 'mill',
  templateKey: 'mill',
  enabled: true,
  access: 'party-members',
  accessPurseIds: [],
  capacityWeight: null,
  completedTemplates: [],
  notes: '',
}

const job = (fields: Partial<PropertyJob>): PropertyJob => ({
  id: 'barn',
  propertyId: 'mill',
  purseId: 'fund',
  name: 'Barn',
  recipeKey: 'barn',
  recipe: { ...recipe, stages: stages.map(({ key: _, ...stage }) => stage) },
  status: 'active',
  stage: 1,
  progress: 250,
  paidProgress: 0,
  paidCopper: 0,
  assignments: [{ purseId: 'ana', share: 50 }],
  paidWorkers: 0,
  approvedChecks: false,
  checkNotes: '',
  message: '',
  requestedBy: 'local',
  createdDay: 0,
  ...fields,
})

const tom: EstateStaff = {
  id: 'tom',
  propertyId: 'mill',
  name: 'Tom',
  role: 'miller',
  wageCopper: 20,
  periodDays: 7,
  status: 'proposed',
  manager: true,
  duties: ['supplies'],
  budgetCopper: 500,
  budgetPeriodDays: 30,
  budgetStartDay: 0,
  budgetSpentCopper: 0,
  notes: '',
}

function Mill() {
  const state = useLedgerValue(({ journal }) => readPropertyOperations(journal.propertyOperations))
  const props = state && { holding: mill, site, state }
  return (
    props && (
      <>
        <PropertyWorkPlanner {...props} />
        <PropertyStaff {...props} />
      </>
    )
  )
}

const Queue = () => (
  <ReviewCardsContext value={reviewCards}>
    <PropertyProposalQueue />
  </ReviewCardsContext>
)

async function open(operations: Partial<PropertyOperationsState> = {}) {
  const templates = [{ key: 'mill', name: 'Mill', propertyType: 'workshop', capabilities: [], recipes: [recipe] }]
  const purses = [purse({ id: 'fund', name: 'Party fund', kind: 'party' }), purse(), purse({ id: 'ben', name: 'Ben' })]
  const propertyOperations = { ...readPropertyOperations(undefined), templates, sites: [site], ...operations } as never
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ purses, holdings: [mill], journal: { propertyOperations } }))
  onTestFinished(followCampaign())
}

function show(component: typeof Mill | typeof Queue) {
  const routeTree = createRootRoute({ component })
  return render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}

const sitDown = (purseId?: string) =>
  act(() => setSeat(purseId ? { ...defaultSeat, role: 'player', purseIds: [purseId] } : defaultSeat))

const stored = async () => readPropertyOperations((await readCampaign()).journal.propertyOperations)
const form = (name: string | RegExp) => within(screen.getByRole('form', { name }))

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
  expect(plan.queryByLabelText(/^Ben/)).toBeNull()
  await fill(plan.getByLabelText('Ana: share of downtime day (%)'), '60')
  await userEvent.click(plan.getByRole('button', { name: 'Submit for DM review' }))
  await screen.findByText('Plan property work recorded.')
  await userEvent.type(screen.getByLabelText('Staff name'), 'Mira')
  await userEvent.click(screen.getByRole('button', { name: 'Propose hire' }))
  await screen.findByText('Hire property staff recorded.')
  page.unmount()

  const queue = show(Queue)
  expect(screen.queryByText('Property proposals')).toBeNull()
  queue.unmount()
  sitDown()
  show(Queue)
  // By key: cards take two clicks in a row for a double one.
  for (const name of ['Approve work', 'Deny hire']) {
    ;(await screen.findByRole('button', { name })).focus()
    await userEvent.keyboard('{Enter}')
  }
  await screen.findByText('No property work, hires or withdrawals awaiting review.')
  expect(screen.getByText('Denied')).toBeTruthy()
  const { jobs, staff } = await stored()
  expect(jobs).toMatchObject([{ status: 'active', purseId: 'ana', assignments: [{ purseId: 'ana', share: 60 }] }])
  expect(staff).toMatchObject([{ name: 'Mira', role: 'manager', status: 'denied' }])
})

test('the DM sees what a proposed manager could spend, and what another window decided stays in its place', async () => {
  await open({ staff: [tom] })
  show(Queue)
  await screen.findByText('Manager duties: supplies · Budget 0 cp / 5 gp')
  await act(() => ledgerActions.command({ kind: 'estate-staff', before: tom, staff: { ...tom, status: 'denied' } }))
  await screen.findByText('Denied')
})

test('what the DM is writing about work and staff outlasts a player’s proposal and money that was spent', async () => {
  const barn = job({})
  const reed: EstateStaff = { ...tom, id: 'reed', name: 'Reed', status: 'active' }
  await open({ jobs: [barn], staff: [reed] })
  show(Mill)
  await screen.findByText('Stage 2 · 2.5 labor days · paid 0 cp')
  await userEvent.click(screen.getByRole('button', { name: 'Edit work allocations & checks' }))
  await userEvent.click(screen.getByRole('button', { name: 'Edit contract, wages & delegated authority' }))
  await fill(form('Work allocation: Barn').getByLabelText('Ana: downtime share (%)'), '0')
  await fill(form('Work allocation: Barn').getByLabelText('Ben: downtime share (%)'), '30')
  await fill(form('Contract terms: Reed').getByLabelText('Employee role'), 'steward')
  await userEvent.type(screen.getByLabelText('Staff name'), 'Mira')

  const table = await readCampaign()
  const operations = {
    ...readPropertyOperations(table.journal.propertyOperations),
    jobs: [{ ...barn, progress: 300 }],
    staff: [tom, { ...reed, budgetSpentCopper: 40 }],
  }
  const later = { ...table, journal: { ...table.journal, propertyOperations: operations } }
  await changeCampaign(() => later)
  act(() => publishTable(later))
  await screen.findByText('Stage 2 · 3 labor days · paid 0 cp')
  await userEvent.click(form('Work allocation: Barn').getByRole('button', { name: 'Save' }))
  await userEvent.click(form('Contract terms: Reed').getByRole('button', { name: 'Save' }))
  await screen.findByText('Contract terms: Reed recorded.')
  expect(screen.getByLabelText<HTMLInputElement>('Staff name').value).toBe('Mira')
  const { jobs, staff } = await stored()
  expect(jobs).toMatchObject([{ progress: 300, assignments: [{ purseId: 'ben', share: 30 }] }])
  expect(staff).toMatchObject([tom, { role: 'steward', budgetSpentCopper: 40 }])
})

test('a correction counts in days of work, and the project it changes stays in its place', async () => {
  await open({ jobs: [job({}), job({ id: 'roof', name: 'Roof', assignments: [] })] })
  show(Mill)
  await userEvent.click((await screen.findAllByRole('button', { name: 'DM progress correction or completion' }))[0]!)
  const correction = form('DM correction: Barn')
  await fill(correction.getByLabelText('Labor days completed in stage'), '1.5')
  await userEvent.type(correction.getByLabelText('Reason for correction'), 'The beam fell.')
  // The simulated page takes 1.5 for no multiple of 0.01.
  fireEvent.submit(screen.getByRole('form', { name: 'DM correction: Barn' }))
  await screen.findByText('Stage 2 · 1.5 labor days · paid 0 cp')
  expect(document.querySelector<HTMLElement>('.rising')?.style.getPropertyValue('--at')).toBe('57.5%')
  await userEvent.click(form('paused Barn').getByRole('button'))
  await waitFor(async () => expect((await stored()).jobs.map(({ name }) => name)).toEqual(['Roof', 'Barn']))
  expect(screen.getAllByRole('heading').map(({ textContent }) => textContent)).toEqual([
    'Barn · paused',
    'Roof · active',
  ])
})
