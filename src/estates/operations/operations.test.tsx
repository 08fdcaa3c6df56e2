/*
 * Plays through the operations of one property, the mill, against a stored campaign. `open` sets
 * the scene, mounts the owned property and returns queries bound to its operations section. The
 * tests then click and type as a user does, and check what the section tells, what `operations`
 * reads back from the store, or both. Because forms record asynchronously, a test waits for the
 * told outcome before it reads the store.
 */
import { fireEvent, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertyRental } from '#model/records/estates/property-rental.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { holding } from '#model/testing/campaign.ts'
import { shipTemplate } from '#model/testing/ship.ts'
import { draftSubjects } from '#shell/drafts/open-drafts.ts'
import { ReviewCardContext } from '#shell/review/review-cards.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { OwnedProperty } from '../owned/owned-property.tsx'
import { WithdrawalReview } from '../review/withdrawal-review.tsx'
import { openMill } from '../testing/open-mill.tsx'

beforeEach(emptyDevice)
// One test below sets a view-only link, under which the property forms are held; it must not reach
// the next test.
afterEach(() => setRoomLink())

/**
 * The mill as most scenes start from it: enabled, with a weight limit and with approval needed for
 * withdrawals. Tests spread it and change a single field, or pass no sites at all to begin before
 * the setup.
 */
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
const custody = { kind: 'property', propertyId: 'mill' } as const
/**
 * Six planks at 2.5 make the stored weight of 15 that the tests start from; each plank taken out
 * lowers it by 2.5.
 */
const planks = holding({ id: 'planks', name: 'Planks', quantity: 6, weight: 2.5, custody })

interface Scene {
  sites?: PropertySite[]
  templates?: PropertyTemplate[]
  rentals?: PropertyRental[]
  purseIds?: string[]
  change?: (table: CampaignTable) => CampaignTable
}

/**
 * `scene` is spread after the default site, so a test's own `sites` replaces it, even with an
 * empty list. `change` gets the table with the planks already in it.
 */
async function open({ purseIds, change = (table) => table, ...scene }: Scene = {}) {
  const Section = ({ holding: mill }: { holding: Holding }) => (
    <ReviewCardContext value={WithdrawalReview}>
      <OwnedProperty holding={mill} isOnMap />
    </ReviewCardContext>
  )
  await openMill(Section, { sites: [site], ...scene }, purseIds, (table) =>
    change({ ...table, holdings: [...table.holdings, planks] }),
  )
  // The section renders nothing until the ledger has been read, so this waits for it. Its name is
  // made from the holding's name.
  return within(await screen.findByRole('region', { name: 'Mill operations' }))
}

const operations = async () => readPropertyOperations((await readCampaign()).journal.propertyOperations)
/**
 * Searches the whole screen, not just the section, and throws if several buttons share the name.
 */
const isDisabled = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name }).disabled

test('a player asks for stored goods, and collects just what the DM approved', async () => {
  const player = { ...defaultSeat, role: 'player', purseIds: ['ana'] } as const
  const section = await open({ purseIds: ['ana'] })
  await userEvent.click(section.getByRole('tab', { name: /^Storage/ }))
  expect(section.getByText(/Weight 15 \/ 100/)).toBeTruthy()
  await userEvent.selectOptions(section.getByLabelText('Storage action'), 'withdraw')
  const quantity = section.getByLabelText('Item quantity')
  await userEvent.clear(quantity)
  await userEvent.type(quantity, '4')
  await userEvent.click(section.getByRole('button', { name: 'Request withdrawal' }))
  await section.findByText('Move stored goods recorded.')
  // The request alone moves nothing: all six planks are still stored.
  expect((await readCampaign()).holdings.find(({ id }) => id === 'planks')?.quantity).toBe(6)

  // The same mounted section now serves the DM, so it has to follow a change of seat.
  setSeat(defaultSeat)
  const { withdrawals } = await operations()
  expect(withdrawals).toMatchObject([{ quantity: 4, status: 'pending' }])
  // Not by the mouse: cards take two clicks in a row for a double one.
  fireEvent.click(await section.findByRole('button', { name: 'Approve withdrawal' }))
  await section.findByRole('heading', { name: /Withdrawal: 4 × Planks · approved/ })

  setSeat(player)
  const collect = await section.findByRole('button', { name: 'Collect approved withdrawal' })
  // Three is not the approved four, so the button goes back to asking for a withdrawal. With four
  // typed again it collects, and `collect` must still be the button on the page for the click to
  // count.
  await userEvent.type(quantity, '{Backspace}3')
  await section.findByRole('button', { name: 'Request withdrawal' })
  await userEvent.type(quantity, '{Backspace}4')
  await userEvent.click(collect)
  await section.findByRole('heading', { name: /Withdrawal: 4 × Planks · fulfilled/ })
  // What was carried off has no custody any more, while the two planks left behind keep theirs.
  // Matching against an array also fixes its length, so a second carried record would fail.
  const carried = (await readCampaign()).holdings.filter(({ kind, ...item }) => kind === 'item' && !item.custody)
  expect(carried).toMatchObject([{ name: 'Planks', quantity: 4 }])
})

test('from afar, the DM moves goods only with an override', async () => {
  const section = await open({
    change: (table) => {
      // Without a current location the party is not at the mill, which makes this a movement from
      // afar.
      const market = { ...readMarket(table.journal.market), currentLocationId: null }
      return { ...table, journal: { ...table.journal, market } }
    },
  })
  await userEvent.click(section.getByRole('tab', { name: /^Storage/ }))
  await userEvent.selectOptions(section.getByLabelText('Storage action'), 'withdraw')
  expect(isDisabled('Withdraw items')).toBe(true)
  await userEvent.click(section.getByLabelText('Record a DM location override for this movement'))
  await userEvent.click(section.getByRole('button', { name: 'Withdraw items' }))
  // One plank went, as no quantity was typed: 15 - 2.5 = 12.5.
  await section.findByText('Weight 12.5 / 100')
})

test('where the DM has made a forge of a house, goods can be taken out and the tenancy ends', async () => {
  // It has the key that the site already points to, but offers crafting only, neither storage nor
  // rental. The Storage tab is still there because goods are left, and the Rent tab because a
  // tenancy is active.
  const forge: PropertyTemplate = { key: 'mill', name: 'Forge', propertyType: 'workshop', capabilities: ['crafting'] }
  const terms = { incomeCopper: 90, upkeepCopper: 20, periodDays: 28, notes: '' }
  const tenancy = { propertyId: 'mill', tenant: 'Hild', occupied: true, active: true, ...terms }
  const section = await open({ templates: [forge], rentals: [tenancy] })
  await userEvent.click(section.getByRole('tab', { name: /^Storage/ }))
  await userEvent.selectOptions(section.getByLabelText('Storage action'), 'withdraw')
  await userEvent.click(section.getByRole('button', { name: 'Withdraw items' }))
  await section.findByText('Weight 12.5 / 100')

  await userEvent.click(section.getByRole('tab', { name: /^Rent/ }))
  // The tenancy starts out active, so this click unticks the box.
  await userEvent.click(section.getByLabelText('Activate rental schedules'))
  await userEvent.click(section.getByRole('button', { name: 'Save' }))
  // `toEqual` compares the whole record: ending the tenancy may change `active` and nothing else,
  // not even `occupied`.
  await waitFor(async () => expect((await operations()).rentals).toEqual([{ ...tenancy, active: false }]))
})

test('a bought property is set up as its listing promised', async () => {
  const listing = { id: 'l', name: 'Mill', kind: 'property', copper: 5, quantity: 0, notes: '' } as const
  // `listingId` ties the deed to the listing below, which carries the template key and the
  // attachments.
  const deed = {
    id: 'd',
    transactionId: 't',
    listingId: 'l',
    propertyName: 'Mill',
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
    change: (table) => ({
      ...table,
      holdings: table.holdings.map((each) => (each.id === 'mill' ? { ...each, deed } : each)),
      listings: [{ ...listing, estateTemplateKey: 'mill', estateAttachments: ['mill'] }],
    }),
  })
  await userEvent.click(section.getByRole('button', { name: 'Set up operations' }))
  await section.findByText(/Operations enabled/)
  // The finished template can only come from the listing's attachments, since the scene starts
  // without a site.
  expect((await operations()).sites).toMatchObject([{ templateKey: 'mill', completedTemplates: ['mill'] }])
})

test('a house without a saved template is run as a preset says, once the DM looked at that', async () => {
  const section = await open({ sites: [] })
  await userEvent.click(section.getByRole('tab', { name: /^Deed/ }))
  // `getByRole` throws when it finds nothing, so the bare call is a check in itself.
  section.getByRole('button', { name: /^Configure this property as a ship/ })
  expect(isDisabled('Save')).toBe(true)
  await userEvent.click(section.getByRole('combobox', { name: 'Property template' }))
  await userEvent.click(await screen.findByRole('option', { name: /^Cottage or house/ }))
  // Two forms now have a button called “Save”, so the search is narrowed to the one that saves the
  // template.
  await userEvent.click(
    within(section.getByRole('form', { name: 'Save property template' })).getByRole('button', { name: 'Save' }),
  )
  const told = await section.findByText(/^Cottage or house template saved\./)
  // Saving takes that form away, so the focus has to land on the block that tells the outcome.
  expect(told.closest('[tabindex]')).toBe(document.activeElement)
  await userEvent.click(section.getByRole('button', { name: 'Save' }))
  await section.findByText(/Operations enabled/)
  expect((await operations()).sites).toMatchObject([{ templateKey: 'house', enabled: true }])
  // The scene brings no tenancy, so the tab shows that the preset itself allows renting.
  section.getByRole('tab', { name: /^Rent/ })
})

test('a house whose operations are not enabled opens at their settings for the DM', async () => {
  const section = await open({ sites: [{ ...site, enabled: false }] })
  // No tab is clicked here: the settings must be open from the start.
  section.getByText('Awaiting DM setup')
  await userEvent.click(section.getByLabelText("Enable this property's operations"))
  await userEvent.click(section.getByRole('button', { name: 'Save' }))
  await section.findByText(/Operations enabled/)
  expect((await operations()).sites).toMatchObject([{ enabled: true }])
})

test('a prize that the DM runs as a ship has its hold and crew', async () => {
  const section = await open({ sites: [], templates: [shipTemplate] })
  await userEvent.click(section.getByRole('tab', { name: /^Deed/ }))
  await userEvent.click(section.getByRole('combobox', { name: 'Property template' }))
  await userEvent.click(await screen.findByRole('option', { name: /^Ship/ }))
  await userEvent.click(section.getByRole('button', { name: 'Save' }))
  await section.findByRole('tab', { name: /^Crew/ })
  // No capacity was typed, so the 10,000 has to come with the ship's setup.
  expect((await operations()).sites).toMatchObject([{ templateKey: 'ship', enabled: true, capacityWeight: 10_000 }])
  section.getByLabelText('Operating notes')
})

test('a refusal leaves the settings as they were typed', async () => {
  // Null stands for unlimited weight, so the first click on that box below asks for a limit, which
  // is refused.
  const section = await open({ sites: [{ ...site, capacityWeight: null }] })
  await userEvent.click(section.getByRole('tab', { name: /^Deed/ }))
  await userEvent.type(section.getByLabelText('Operating notes'), 'Mind the wheel.')
  await userEvent.click(section.getByLabelText('Unlimited storage weight'))
  await userEvent.click(section.getByRole('button', { name: 'Save' }))
  await section.findByText('Review unknown weights or remove excess goods before limiting storage.')
  // The draft is settled only once a command is recorded, so after the refusal it is still open,
  // notes included.
  expect(draftSubjects()).toEqual(['property operation'])
  await userEvent.click(section.getByLabelText('Unlimited storage weight'))
  await userEvent.click(section.getByRole('button', { name: 'Save' }))
  await section.findByText('Property settings recorded.')
  expect((await operations()).sites).toMatchObject([{ capacityWeight: null, notes: 'Mind the wheel.' }])
  // Now that the settings are recorded, no draft is left behind.
  expect(draftSubjects()).toEqual([])
})

test('between sessions, players only look', async () => {
  const section = await open({ purseIds: ['ana'] })
  // Set after the section is open, so the form has to react to the change. `viewOnly` is the flag
  // that holds it.
  setRoomLink({ joined: true, viewOnly: true, mine: true, live: true, who: '' })
  await userEvent.click(section.getByRole('tab', { name: /^Storage/ }))
  await section.findByText('Leave the historical view to make changes.')
  // Disabling the fieldset disables the controls inside it as well.
  expect(section.getByRole<HTMLFieldSetElement>('group', { name: 'Move stored goods' }).disabled).toBe(true)
})
