import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { draftSubjects } from '#shell/drafts/open-drafts.ts'
import { ReviewCardsContext } from '#shell/review/review-cards.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { WithdrawalReview } from '../review/withdrawal-review.tsx'
import { PropertyOperations } from './property-operations.tsx'

beforeEach(emptyDevice)
afterEach(() => {
  setSeat(defaultSeat)
  setRoomLink()
})

const template = { propertyType: 'workshop', capabilities: ['storage'] } as const
const templates = [
  { ...template, key: 'mill', name: 'Mill', storage: { defaultAccess: 'owner', capacityWeight: 100 } },
  { ...template, key: 'barn', name: 'Barn', propertyType: 'homestead' },
]
const site: PropertySite = {
  propertyId: 'mill',
  templateKey: 'mill',
  enabled: true,
  access: 'owner',
  accessPurseIds: [],
  withdrawalApproval: true,
  capacityWeight: 100,
  completedTemplates: [],
  notes: '',
}
const mill = holding({
  id: 'mill',
  name: 'Old mill',
  kind: 'property',
  locationId: 'vale',
  property: { type: 'workshop' },
})
const planks = holding({
  id: 'planks',
  name: 'Planks',
  quantity: 6,
  weight: 2.5,
  custody: { kind: 'property', propertyId: 'mill' },
})
const vale = { id: 'vale', kind: 'region', parentId: null, name: 'The vale', description: '' } as const

const cards = { withdrawal: WithdrawalReview }

interface Scene {
  sites?: PropertySite[]
  property?: Partial<Holding>
  listings?: Listing[]
  isAway?: boolean
}

async function open({ sites = [site], property = {}, listings = [], isAway = false }: Scene = {}) {
  await ensureDeviceCampaignReady()
  const market = { locations: [vale], currentLocationId: isAway ? null : 'vale' }
  const propertyOperations = readPropertyOperations({ templates, sites })
  const holdings = [{ ...mill, ...property }, planks]
  await changeCampaign(() =>
    campaign({ purses: [purse()], holdings, listings, journal: { market, propertyOperations } }),
  )
  onTestFinished(followCampaign())
  const Page = () => {
    const shown = useLedgerValue((table) => findById(table.holdings, 'mill'))
    return <ReviewCardsContext value={cards}>{shown && <PropertyOperations holding={shown} />}</ReviewCardsContext>
  }
  const routeTree = createRootRoute({ component: Page })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  return within(await screen.findByRole('region', { name: 'Old mill operations' }))
}

const operations = async () => readPropertyOperations((await readCampaign()).journal.propertyOperations)
const isDisabled = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name }).disabled

test('a player asks for stored goods, and collects just what the DM approved', async () => {
  const player = { ...defaultSeat, role: 'player', purseIds: ['ana'] } as const
  setSeat(player)
  const section = await open()
  await userEvent.click(section.getByRole('button', { name: /^Storage/ }))
  expect(section.getByText(/Weight 15 \/ 100/)).toBeTruthy()
  await userEvent.selectOptions(section.getByLabelText('Storage action'), 'withdraw')
  const quantity = section.getByLabelText('Item quantity')
  await userEvent.clear(quantity)
  await userEvent.type(quantity, '4')
  await userEvent.click(section.getByRole('button', { name: 'Request withdrawal' }))
  await section.findByText('Move stored goods recorded.')
  expect((await readCampaign()).holdings.find(({ id }) => id === 'planks')?.quantity).toBe(6)

  setSeat(defaultSeat)
  const { withdrawals } = await operations()
  expect(withdrawals).toMatchObject([{ quantity: 4, status: 'pending' }])
  await userEvent.click(await section.findByRole('button', { name: 'Approve withdrawal' }))
  await section.findByRole('heading', { name: /Withdrawal: 4 × Planks · approved/ })

  setSeat(player)
  const collect = await section.findByRole('button', { name: 'Collect approved withdrawal' })
  await userEvent.type(quantity, '{Backspace}3')
  await section.findByRole('button', { name: 'Request withdrawal' })
  await userEvent.type(quantity, '{Backspace}4')
  await userEvent.click(collect)
  await section.findByRole('heading', { name: /Withdrawal: 4 × Planks · fulfilled/ })
  const carried = (await readCampaign()).holdings.filter(({ kind, custody }) => kind === 'item' && !custody)
  expect(carried).toMatchObject([{ name: 'Planks', quantity: 4 }])
})

test('from afar, the DM moves goods only with an override', async () => {
  const section = await open({ isAway: true })
  await userEvent.click(section.getByRole('button', { name: /^Storage/ }))
  await userEvent.selectOptions(section.getByLabelText('Storage action'), 'withdraw')
  expect(isDisabled('Withdraw items')).toBe(true)
  await userEvent.click(section.getByLabelText('Record a DM location override for this movement'))
  await userEvent.click(section.getByRole('button', { name: 'Withdraw items' }))
  await section.findByText('Weight 12.5 / 100')
})

test('a bought property gets the template that its listing promised, with its attachments', async () => {
  const listing = { id: 'l', name: 'Old mill', kind: 'property', copper: 5, quantity: 0, notes: '' } as const
  const deed = {
    id: 'd',
    transactionId: 't',
    listingId: 'l',
    propertyName: 'Old mill',
    location: '',
    buyerId: 'ana',
    buyerName: 'Ana',
    ownerId: 'ana',
    ownerName: 'Ana',
    purchasedAt: 1,
    campaignDay: 1,
    unitCopper: 5,
    totalCopper: 5,
    purchasedQuantity: 1,
  }
  const section = await open({
    sites: [],
    property: { deed },
    listings: [{ ...listing, estateTemplateKey: 'mill', estateAttachments: ['barn'] }],
  })
  await userEvent.click(section.getByRole('button', { name: 'Set up operations' }))
  await section.findByText(/Operations enabled/)
  expect((await operations()).sites).toMatchObject([
    { templateKey: 'mill', completedTemplates: ['barn'], capacityWeight: 100 },
  ])
})

test('a refusal leaves the settings as they were typed', async () => {
  const section = await open({ sites: [{ ...site, capacityWeight: null }] })
  await userEvent.click(section.getByRole('button', { name: 'Property settings & permissions' }))
  await userEvent.type(section.getByLabelText('Operating notes'), 'Mind the wheel.')
  await userEvent.click(section.getByLabelText('Unlimited storage weight'))
  await userEvent.click(section.getByRole('button', { name: 'Save' }))
  await section.findByText('Review unknown weights or remove excess goods before limiting storage.')
  expect(draftSubjects()).toEqual(['property operation'])
  await userEvent.click(section.getByLabelText('Unlimited storage weight'))
  await userEvent.click(section.getByRole('button', { name: 'Save' }))
  await section.findByText('Property settings recorded.')
  expect((await operations()).sites).toMatchObject([{ capacityWeight: null, notes: 'Mind the wheel.' }])
  expect(draftSubjects()).toEqual([])
})

test('between sessions, players only look', async () => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  const section = await open()
  setRoomLink({ joined: true, viewOnly: true, mine: true, live: true, who: '' })
  await userEvent.click(section.getByRole('button', { name: /^Storage/ }))
  await section.findByText('Leave the historical view to make changes.')
  expect(section.getByRole<HTMLFieldSetElement>('group', { name: 'Move stored goods' }).disabled).toBe(true)
})
