/*
 * Exercises the supply and rental forms of a mill against a real stored campaign: the tests type
 * and click as a user would, then check both the screen and what was saved. `openMill` mounts a
 * component with the given operations state. Several tests also change the campaign behind the
 * screen with `changeCampaign`, and `showNewest` then brings the rendered ledger up to date. What
 * is saved and what is shown can therefore differ until that call.
 */
import { act, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test } from 'vitest'
import { showNewest } from '#ledger/snapshot.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { PropertySupplier, Shipment } from '#model/records/estates/estate-post.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { shop, stockLine } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PropertyArrears } from '../operations/property-arrears.tsx'
import { openMill } from '../testing/open-mill.tsx'
import { MaterialsAndDeliveries } from './materials-and-deliveries.tsx'
import { RentalAgreementForm } from './rental-agreement-form.tsx'

// Each test starts from an emptied device, so no campaign or draft carries over from the one
// before.
beforeEach(emptyDevice)

const materials = [{ key: 'wood', name: 'Wood', unit: 'beam' }]
/**
 * Refers to the mill, to the stock line `beam` and to the material `wood` above, so the forms can
 * resolve its names.
 */
const supplier: PropertySupplier = {
  id: 'yard',
  propertyId: 'mill',
  stockId: 'beam',
  materialKey: 'wood',
  deliveryDays: 3,
  deliveryCopper: 25,
  weight: 0,
}

test('an empty house reads as what its kind would bring', async () => {
  // Opened from a player's seat, which gives the sentence instead of the form.
  await openMill(RentalAgreementForm, {}, ['ana'])
  // No rental is stored, so these are the template's terms: 850 and 120 copper per 14 days, not
  // the plain zeros and 30 days.
  await screen.findByText(/^No tenant · Vacant · Rental paused\. Rent 8 gp, 5 sp, upkeep 1 gp, 2 sp per 14 days\./)
})

test('a tenant who is named pays from then on, or the agreement says why not', async () => {
  await openMill(RentalAgreementForm, {})
  const agreement = within(await screen.findByRole('form', { name: 'Rental agreement' }))
  // The suggested rent is above zero, so the reason for the pause shows before anything is typed.
  agreement.getByText(/: nobody lives there\.$/)
  await userEvent.type(agreement.getByLabelText('Tenant / household'), 'The Fenns')
  // Naming a tenant also ticked residence and schedules, so the pause is lifted in the draft,
  // before the save.
  agreement.getByText('The Fenns pays 8 gp, 5 sp every 14 days.')
  await userEvent.click(agreement.getByRole('button', { name: 'Save' }))
  await agreement.findByText('Rental agreement recorded.')
  const { rules } = parseFinance((await readCampaign()).journal.finance)
  // One agreement yields two finance rules, rent first. 8 gp and 5 sp are 850 copper.
  expect(rules).toMatchObject([{ estateOperation: 'rent', active: true, copper: 850 }, { estateOperation: 'upkeep' }])
  // Puts arrears on both rules in storage alone. The open form does not know of them yet.
  await changeCampaign(({ journal, ...table }) => {
    const finance = { ...parseFinance(journal.finance), rules: rules.map((rule) => ({ ...rule, arrears: 5 })) }
    return { ...table, journal: { ...journal, finance } }
  })
  // Wrapped in `act` because the new snapshot makes mounted components render again.
  await act(showNewest)
  await agreement.findByText(/: wages or upkeep are owed\.$/)
})

test('only what is on its way or stuck can be sent again or fetched', async () => {
  const statuses = ['delivered', 'cancelled', 'blocked', 'in-transit'] as const
  // No holding has the id `gone`, so the records have to manage without their goods, and no review
  // form adds buttons to the count.
  const shipments = statuses.map((status): Shipment => ({
    id: status,
    propertyId: 'mill',
    ownerId: 'ana',
    holdingId: 'gone',
    sentDay: 9,
    dueDay: 14,
    status,
    message: '',
  }))
  await openMill(MaterialsAndDeliveries, { shipments })
  const [first, ...rest] = await screen.findAllByRole('article')
  // The shipment in transit comes first although it is last in the array. Due on day 14 with 2
  // days to go, it puts the campaign at day 12.
  within(first as HTMLElement).getByText('Arrives in 2 days')
  // The counts are sorted so that the order of the other three does not matter: none for delivered
  // and cancelled, two for blocked.
  expect(rest.map((record) => within(record).queryAllByRole('button').length).toSorted()).toEqual([0, 0, 2])
})

test('a delivery is paid by the owner, and terms that somebody else changed are not written over', async () => {
  await openMill(MaterialsAndDeliveries, { materials, suppliers: [supplier] })
  const purchase = within(await screen.findByRole('form', { name: 'Buy materials with delivery' }))
  // The field starts at 1, so it is emptied first. Otherwise the 3 would be typed next to that
  // digit.
  await userEvent.clear(purchase.getByLabelText('Materials to purchase'))
  await userEvent.type(purchase.getByLabelText('Materials to purchase'), '3')
  // 1525 copper in all: 1500 for three beams and the fee of 25.
  purchase.getByText('Ana pays 15 gp, 2 sp, 5 cp.')
  await userEvent.click(purchase.getByRole('button', { name: 'Purchase & dispatch' }))
  await purchase.findByText('Buy materials with delivery recorded.')
  expect((await readCampaign()).ledger.at(-1)).toMatchObject({ purseId: 'ana', copper: -1525 })

  // The editing form is inside a fold, which has to be opened first.
  await userEvent.click(screen.getByRole('button', { name: 'Edit supplier: Beam' }))
  const terms = within(screen.getByRole('form', { name: 'Edit reviewed supplier terms' }))
  const fee = terms.getByLabelText('Delivery fee (copper per shipment)')
  await userEvent.clear(fee)
  await userEvent.type(fee, '2 gp 55 cp')
  // Somebody else sets the fee to 9 in storage, while the draft still has 25 as its base.
  await changeCampaign((table) => ({
    ...table,
    journal: {
      ...table.journal,
      propertyOperations: {
        ...readPropertyOperations(table.journal.propertyOperations),
        suppliers: [{ ...supplier, deliveryCopper: 9 }],
      },
    },
  }))
  await userEvent.click(terms.getByRole('button', { name: 'Save' }))
  await terms.findByText('Supplier terms changed. Reload before saving.')
  // The refused save keeps what was typed. 2 gp 55 cp are 255 copper, shown in the usual coins.
  expect(fee).toHaveProperty('value', '2 gp, 5 sp, 5 cp')

  // Removal sends the supplier as rendered, so the screen must hold the fee of 9 before the click.
  await act(showNewest)
  await userEvent.click(screen.getByRole('button', { name: 'Remove supplier' }))
  // Polls the storage, as the removal is not necessarily written when the click returns.
  await waitFor(async () => expect((await readCampaign()).journal.propertyOperations?.suppliers).toEqual([]))
})

test('suppliers are chosen from shops that deliver to the property', async () => {
  // Adds a second shop in another place with one item of its own, so that there is something to
  // leave out.
  const withFarShop = (table: CampaignTable) => ({
    ...table,
    shops: [...table.shops, shop({ id: 'far', name: 'Far yard', locationId: 'elsewhere' })],
    stock: [...table.stock, stockLine({ id: 'plank', shopId: 'far', name: 'Plank' })],
  })
  await openMill(MaterialsAndDeliveries, { materials }, undefined, withFarShop)
  const terms = within(await screen.findByRole('form', { name: 'Approve a material supplier' }))
  await userEvent.click(terms.getByRole('combobox', { name: /^Supplier stock/ }))
  // Waiting for the beam proves that the list is open. Without it, a missing plank would prove
  // nothing.
  await screen.findByRole('option', { name: /Beam/ })
  expect(screen.queryByRole('option', { name: /Plank/ })).toBeNull()
})

test('what a property owes can be paid in part', async () => {
  const wage = {
    id: 'estate-wage-tom',
    name: 'Tom: miller',
    purseId: 'ana',
    holdingId: 'mill',
    kind: 'expense',
  } as const
  // The debt of 90 is more than one wage of 20, so it can be paid in part and still leave
  // something owing.
  const rule = {
    ...wage,
    estateOperation: 'wage',
    copper: 20,
    periodDays: 7,
    active: true,
    carryDays: 0,
    arrears: 90,
  } as const
  // Replaces all finance rules, so that the mill owes this one wage and nothing else.
  const owing = (table: CampaignTable) => ({
    ...table,
    journal: { ...table.journal, finance: { ...parseFinance(table.journal.finance), rules: [rule] } },
  })
  await openMill(() => <PropertyArrears propertyId="mill" />, {}, undefined, owing)
  const slip = within(await screen.findByRole('form', { name: 'Settle arrears: Tom: miller' }))
  const field = slip.getByLabelText('Amount to pay (copper)')
  await userEvent.clear(field)
  await userEvent.type(field, '30')
  // The button names the amount typed: 30 copper are 3 sp.
  await userEvent.click(slip.getByRole('button', { name: 'Pay 3 sp' }))
  // 90 less 30 leaves 60, and the slip offers that rest as the next payment.
  await slip.findByRole('button', { name: 'Pay 6 sp' })
  expect(parseFinance((await readCampaign()).journal.finance).rules).toMatchObject([{ arrears: 60 }])
})
