/*
 * Tests the property page against a campaign stored on the device. `open` stores a table, takes a
 * seat, follows the campaign and mounts the page, then returns queries bound to the article of The
 * Lantern. The tests act through the page or send ledger commands past it, and check what is shown
 * or what the stored campaign holds. Each starts from an emptied device.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { emptyPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { manager } from '#model/testing/working-mill.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { PropertyDetails } from './property-details.tsx'

beforeEach(emptyDevice)
// `open` may set a player's seat; without this it could carry over into a test that counts on the
// default one.
afterEach(() => setSeat(defaultSeat))

const inn = holding({ id: 'inn', name: 'The Lantern', kind: 'property', property: { type: 'inn', rooms: 1 } })
const rent = {
  id: 'rent',
  name: 'Rent',
  purseId: 'ana',
  kind: 'income',
  copper: 20,
  periodDays: 7,
  holdingId: 'inn',
  active: true,
  carryDays: 3,
  arrears: 0,
} as const
const finance = { day: 10, loans: [], downtime: [], rules: [rent] }
const purses = [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'fund', name: 'Party fund', kind: 'party' })]

/**
 * The prompt host is mounted beside the details because "Discard changes" is asked in a prompt,
 * which is looked up on the whole screen and not in the article.
 */
const Page = () => (
  <>
    <PropertyDetails />
    <ThemedPromptHost />
  </>
)

/**
 * The device's campaign has to be ready before the table replaces it, and the seat has to be set
 * before the page renders. Without `purseIds` the default seat stays, with which the tests act as
 * the DM.
 */
async function open(table: CampaignTable, purseIds?: string[]) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  if (purseIds) setSeat({ ...defaultSeat, role: 'player', purseIds })
  // What `followCampaign` returns is run when the test finishes, which ends the following before
  // the next test.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: Page })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  // Waits for the article, so a test begins once the stored campaign has reached the page.
  return within(await screen.findByRole('article', { name: 'The Lantern' }))
}

test('an owner reads what the house brings, and when', async () => {
  const house = await open(campaign({ purses, holdings: [inn], journal: { finance } }), ['ana'])
  const plan = house.getByRole('region', { name: 'Financial plan for The Lantern' })
  // 20 cp are told as 2 sp. Of the period's 7 days 3 are carried, so 4 are left, and from day 10
  // that makes day 14.
  expect(plan.textContent).toContain(
    'Revenue: 2 sp every 7 in-game days · Active · 3 days carried. Next full period at campaign day 14, conditional on approved in-game days.',
  )
})

test('rent that nobody pays is no revenue', async () => {
  const upkeep = { ...rent, id: 'upkeep', kind: 'expense', copper: 3 } as const
  // The income of 20 cp is marked as rent of the estate's operations and the expense of 3 cp
  // isn't. Were the rent counted, the cell would come to 17 cp instead of −3 cp. The minus
  // expected here is the typographic sign, not a hyphen.
  const rules = [{ ...rent, estateOperation: 'rent' } as const, upkeep]
  const house = await open(campaign({ purses, holdings: [inn], journal: { finance: { ...finance, rules } } }), ['ana'])
  expect(house.getByRole('tab', { name: /^Revenue/ }).textContent).toContain('−3 cp')
})

test('whoever was dismissed is no part of what the house costs', async () => {
  // The dismissal shows in both records: the wage rule is inactive, and the staff member below has
  // the status "dismissed". The 20 cp must not turn up in the cell.
  const wage = { ...rent, id: 'estate-wage-greta', kind: 'expense', estateOperation: 'wage', active: false } as const
  const staff = [manager({ propertyId: 'inn', status: 'dismissed' })]
  const journal = {
    finance: { ...finance, rules: [wage] },
    propertyOperations: { ...emptyPropertyOperations(), staff },
  }
  const house = await open(campaign({ purses, holdings: [inn], journal }))
  expect(house.getByRole('tab', { name: /^Revenue/ }).textContent).toContain('none')
})

test('whoever may only use the store of the party’s house changes nothing about it', async () => {
  // Opens the store to the party's characters. The house itself belongs to the purse "fund", so
  // Ben may use the store without holding the property.
  const site = {
    propertyId: 'inn',
    templateKey: 'inn',
    enabled: true,
    access: 'party-members',
    accessPurseIds: [],
    capacityWeight: 0,
    completedTemplates: [],
    notes: '',
  } as const
  const table = campaign({ purses, holdings: [{ ...inn, purseId: 'fund' }] })
  // The cast lets a state with nothing but `sites` pass for a whole one, so the page has to cope
  // with the lists left out.
  const house = await open(
    { ...table, journal: { ...table.journal, propertyOperations: { sites: [site] } as never } },
    ['ben'],
  )
  expect(house.queryByLabelText('Property name')).toBeNull()
  await userEvent.click(house.getByRole('tab', { name: /^Revenue/ }))
  // `getByText` throws when the words aren't there, so this line is a check although it has no
  // `expect`.
  house.getByText('The DM knows what it brings in and costs.')
  await userEvent.click(house.getByRole('tab', { name: /^Deed/ }))
  expect(house.queryByRole('form', { name: /^Property particulars/ })).toBeNull()
})

test('a draft isn’t saved over what was changed elsewhere', async () => {
  const house = await open(campaign({ purses, holdings: [inn] }))
  const notes = house.getByLabelText<HTMLTextAreaElement>('Description & notes')
  // `before` repeats the stored name and the empty notes, so this command itself meets no
  // conflict; the form's draft is the one that falls behind.
  const elsewhere = { kind: 'property-details', holdingId: 'inn', before: { name: inn.name, notes: '' } } as const
  await userEvent.type(notes, 'Warm beds')
  // Sent past the form while its draft is open, as a change from another place would be. `act`
  // lets the page take it in before the test goes on.
  await act(() => ledgerActions.command({ ...elsewhere, name: inn.name, notes: 'Burnt down' }))
  await house.findByText('The same was changed elsewhere, too. Nothing was saved.')
  // The conflict must not cost the typed words: they stay in the field, while saving is blocked
  // until the details are reloaded.
  expect(notes.value).toBe('Warm beds')
  expect(house.getByRole<HTMLButtonElement>('button', { name: 'Save property details' }).disabled).toBe(true)
  // Reloading asks first, because it throws the typed notes away; after that the field holds what
  // was stored elsewhere.
  await userEvent.click(house.getByRole('button', { name: 'Reload details' }))
  await userEvent.click(await screen.findByRole('button', { name: 'Discard changes' }))
  await waitFor(() => expect(notes.value).toBe('Burnt down'))
  // Typing goes on at the end of the reloaded text, so the saved notes show that the draft now
  // rests on the other change.
  await userEvent.type(notes, ', rebuilt')
  await userEvent.click(house.getByRole('button', { name: 'Save property details' }))
  await house.findByText('Property details saved.')
  expect((await readCampaign()).holdings[0]?.notes).toBe('Burnt down, rebuilt')
})

test('lines that only an ended session has are found too, and one that doesn’t read is told', async () => {
  // The two lines differ in nothing but their id, so the count below can't depend on their words
  // or amounts.
  const bought = (id: string): LedgerLine => ({
    id,
    purseId: 'ana',
    shopId: null,
    summary: 'Bought 1 The Lantern from the market',
    copper: -500,
    at: 5,
    transactionType: 'purchase',
    listingPurchase: { listingId: 'l', quantity: 1, holding: inn },
  })
  // The line "b" is in the archive and in the running campaign, "a" in the archive alone. Two
  // records are expected, not three, so a line found twice counts once.
  const archived = campaign({ purses, holdings: [inn], ledger: [bought('a'), bought('b')] })
  // The second snapshot is no valid JSON. It must show up as one unavailable report and not keep
  // the lines of the first from being found.
  const reports = [
    { id: 's1', name: 'The harbour', at: 9, snapshot: JSON.stringify(archived) },
    { id: 's2', name: 'The lost page', at: 19, snapshot: '{' },
  ]
  const house = await open(campaign({ purses, holdings: [inn], ledger: [bought('b')], journal: { reports } }))
  await userEvent.click(house.getByRole('tab', { name: /^Deed/ }))
  await house.findByRole('button', { name: /^Linked original property records · 2/ })
  await screen.findByText('1 archived report is unavailable; no history is fabricated from active records.')
})

test('a day that passes meanwhile doesn’t keep the DM from saving the plan in hand', async () => {
  // Hides the `rent` of the same name above within this test; the carried days and the rest are
  // added in `rules`.
  const rent = { id: 'rent', name: 'Rent', purseId: 'ana', kind: 'income', copper: 20, periodDays: 7 } as const
  const rules = [{ ...rent, holdingId: 'inn', active: true, carryDays: 3, arrears: 0 }]
  const finance = { day: 10, loans: [], downtime: [], rules }
  const house = await open(campaign({ purses, holdings: [inn], journal: { finance } }))
  const revenue = await house.findByLabelText<HTMLInputElement>('Property revenue (cp)')
  await userEvent.clear(revenue)
  await userEvent.type(revenue, '35')
  // Planning the day and applying it are two commands, and both run while the new revenue is typed
  // but not saved.
  await act(() => ledgerActions.command({ id: 'd', kind: 'downtime-plan', name: 'A day', days: 1 }))
  await act(() => ledgerActions.command({ id: 'a', kind: 'downtime-apply', downtimeId: 'd', endSession: false }))
  // Makes sure that the day has reached the stored rule, 3 carried days having become 4, before
  // the plan is saved over it.
  expect((await readCampaign()).journal.finance).toMatchObject({ rules: [{ carryDays: 4 }] })
  await userEvent.click(house.getByRole('button', { name: 'Save The Lantern plan' }))
  await house.findByText('Property plan saved.')
  // The typed 35 has replaced the 20, although the rule changed after the draft was begun.
  expect((await readCampaign()).journal.finance).toMatchObject({ rules: [{ copper: 35 }] })
})
