/*
 * Opens the letter forms on a small campaign with one mill and checks them from the outside,
 * through labels, messages and what ends up in storage. The shared letter and supplier are
 * starting points that tests spread and alter, so a change to them reaches several tests. Each
 * test begins with an emptied device, but two mounts within one test share it, and the test of the
 * kept draft relies on that.
 */
import { cleanup, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test } from 'vitest'
import type { EstateLetter, PropertySupplier } from '#model/records/estates/estate-post.ts'
import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import { corner, fair } from '#model/testing/fair.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { openMill, tamsin } from '../testing/open-mill.tsx'
import { MapPostalService } from './map-postal-service.tsx'
import { PostalRulesForm } from './postal-rules-form.tsx'
import { PropertyLetters } from './property-letters.tsx'

beforeEach(emptyDevice)

/**
 * Waits for the form and limits queries to it, because the letter form and the standing order form
 * can show the same controls and messages.
 */
const form = async (name: string) => within(await screen.findByRole('form', { name }))
/**
 * Reads the stored campaign, so these checks prove that a command was recorded and not just that
 * the screen changed.
 */
const operations = async () => (await readCampaign()).journal.propertyOperations

/**
 * Sent by Ana and still on its way, so it can be cancelled as it stands. Variants change the id
 * along with the field under test.
 */
const letter: EstateLetter = {
  id: 'of-ana',
  propertyId: 'mill',
  senderId: 'ana',
  ownerId: 'ana',
  managerId: 'tamsin',
  originId: 'city',
  sentDay: 11,
  dueDay: 13,
  feeCopper: 0,
  budgetCopper: 0,
  order: { kind: 'message', text: 'Mind the weir.' },
  status: 'in-transit',
  receipt: '',
}
const supplier: PropertySupplier = {
  id: 'yard',
  propertyId: 'mill',
  stockId: 'beam',
  materialKey: 'wood',
  deliveryDays: 3,
  deliveryCopper: 25,
  weight: 40,
}

test('nobody writes to a manager who has stopped working', async () => {
  // The manager exists but is paused. Both forms must treat that like having no manager at all.
  await openMill(PropertyLetters, { staff: [{ ...tamsin, status: 'paused' }] })
  const letters = await form('Send a property letter')
  expect(letters.getByRole('combobox', { name: 'Property manager' })).toHaveProperty(
    'value',
    'Hire and authorize a manager first',
  )
  for (const name of ['Send a property letter', 'Authorize a standing manager order'])
    expect(screen.getByRole('group', { name })).toHaveProperty('disabled', true)
})

test('players call back their own letters, and only while they can still be stopped', async () => {
  // Of these four, Ben's isn't the player's own and the delivered one is past stopping. That
  // leaves the first and the blocked one, hence two buttons.
  const letters = [
    letter,
    { ...letter, id: 'of-ben', senderId: 'ben' },
    { ...letter, id: 'stopped', status: 'blocked' as const },
    { ...letter, id: 'there', status: 'delivered' as const },
  ]
  await openMill(PropertyLetters, { staff: [tamsin], letters }, ['ana'])
  expect(await screen.findAllByRole('button', { name: 'Cancel letter' })).toHaveLength(2)
  await userEvent.click(screen.getAllByRole('button', { name: 'Cancel letter' })[0] as HTMLElement)
  // The first button belongs to the first stored letter. The wait is needed because the command is
  // written after the click returns.
  await waitFor(async () => expect((await operations())?.letters[0]?.status).toBe('cancelled'))
})

test('an order prepared as a letter can be made a standing one, and begins the next day', async () => {
  await openMill(PropertyLetters, { staff: [tamsin], suppliers: [supplier] })
  const letters = await form('Send a property letter')
  const instruct = (kind: string) => userEvent.selectOptions(letters.getByLabelText('Manager instruction'), kind)
  const quantity = () => letters.getByLabelText('Supply quantity')
  await instruct('supply')
  await userEvent.clear(quantity())
  await userEvent.type(quantity(), '7')
  // Going to another kind and back starts the order afresh, so the 7 typed above gives way to the
  // 1 that a supply order begins with.
  await instruct('message')
  await instruct('supply')
  expect(quantity()).toHaveProperty('value', '1')
  expect(letters.queryByRole('option', { name: /^Trade stored commodities/ })).toBeNull()

  const standing = await form('Authorize a standing manager order')
  // Nothing is filled in on this form. The supply order it saves is the one prepared in the letter
  // form.
  await userEvent.click(standing.getByRole('button', { name: 'Save' }))
  await screen.findByText('On campaign day 13, every 30 days · Awaiting approved campaign downtime.')
  // Strips what an order doesn't repeat. The stock, the material, 3 days and 25 copper for
  // delivery remain, and the strict comparison would catch a leaked id or weight.
  const { id: _, weight: __, propertyId: ___, ...terms } = supplier
  expect((await operations())?.standingOrders[0]?.order).toEqual({ kind: 'supply', quantity: 1, ...terms })
})

test('a manager is told to trade only where the property stands', async () => {
  const { tradeEconomy } = fair().journal
  // The exchange in the vale comes second on purpose: if the form simply took the first one, the
  // Corn Exchange would be selected.
  const exchanges = [corner, { ...corner, id: 'vale-hall', name: 'Vale Hall', locationId: 'vale' }]
  await openMill(PropertyLetters, { staff: [tamsin] }, undefined, (table) => ({
    ...table,
    journal: { ...table.journal, ...(tradeEconomy && { tradeEconomy: { ...tradeEconomy, exchanges } }) },
  }))
  const letters = await form('Send a property letter')
  await userEvent.selectOptions(letters.getByLabelText('Manager instruction'), 'market')
  const exchange = letters.getByRole('combobox', { name: 'Property exchange' })
  expect(exchange).toHaveProperty('value', 'Vale Hall')
  // The list has to be open before the missing option proves anything, since a closed one shows no
  // options.
  await userEvent.click(exchange)
  expect(screen.queryByRole('option', { name: 'Corn Exchange' })).toBeNull()
})

test('an order that is brought back still says what it may cost', async () => {
  // The contract's cap matches the 900 typed below, so neither the duty nor the cap stands in the
  // way of this order.
  const buyer: EstateStaff = { ...tamsin, duties: ['supplies'], budgetCopper: 900 }
  await openMill(PropertyLetters, { staff: [buyer], suppliers: [supplier] })
  const letters = await form('Send a property letter')
  const budget = () => letters.getByLabelText('Maximum order spend (copper)')
  await userEvent.selectOptions(letters.getByLabelText('Manager instruction'), 'supply')
  await screen.findAllByText('With a limit of 0 cp, the manager can’t buy anything.')
  // The price is 525 copper, at 100 to the gold piece and 10 to the silver. It is shown even while
  // the limit is still 0.
  await letters.findByText('Ana pays 5 gp, 2 sp, 5 cp.')
  await userEvent.clear(budget())
  await userEvent.type(budget(), '900')
  expect(screen.queryByText('With a limit of 0 cp, the manager can’t buy anything.')).toBeNull()
  // Unmounting throws away the component's state, so the budget found after the second opening
  // must come from the kept draft. The 900 copper typed before is written back as 9 gp.
  cleanup()
  await openMill(PropertyLetters, { staff: [buyer], suppliers: [supplier] })
  const again = await form('Send a property letter')
  await waitFor(() => expect(again.getByLabelText('Maximum order spend (copper)')).toHaveProperty('value', '9 gp'))
})

test('a manager who may not run the place alone is no use to write to', async () => {
  // Puts one need for automation staff on every template: at least one steward. Everything else
  // about the mill stays as it was, so the role alone decides between the two openings.
  const need = { role: 'steward', minimum: 1, wageCopper: 0, periodDays: 7, purpose: 'automation' as const }
  const open = (role: string) =>
    openMill(PropertyLetters, { staff: [{ ...tamsin, role, duties: ['reports'] }] }, undefined, (table) => {
      const { propertyOperations } = table.journal
      if (!propertyOperations) return table
      const templates = propertyOperations.templates.map((template) => ({ ...template, staff: [need] }))
      return { ...table, journal: { ...table.journal, propertyOperations: { ...propertyOperations, templates } } }
    })
  await open('manager')
  await screen.findAllByText(/^Every order is refused until the staff for automation/)
  cleanup()
  // The need says "steward" in lower case, so this also checks that capitals in a role don't
  // matter.
  await open('Steward')
  await waitFor(() => expect(screen.queryAllByText(/^Every order is refused/)).toEqual([]))
})

test('what a contract rules out is said before postage is paid', async () => {
  // The manager as first given lacks the duty for reports, and the form says so before anything is
  // filled in.
  await openMill(PropertyLetters, { staff: [tamsin], suppliers: [supplier] })
  await screen.findAllByText(/^Tamsin can’t do this: the contract lacks the duty “reports”/)
  cleanup()
  // With the duty granted, the next obstacle shows: the contract's own cap of 0. The limit typed
  // below rules out the order's own limit as the cause.
  await openMill(PropertyLetters, { staff: [{ ...tamsin, duties: ['supplies'] }], suppliers: [supplier] })
  const letters = await form('Send a property letter')
  await userEvent.selectOptions(letters.getByLabelText('Manager instruction'), 'supply')
  await userEvent.type(letters.getByLabelText('Maximum order spend (copper)'), '9')
  await screen.findAllByText(/^Tamsin can’t buy anything: the contract’s cap is 0 cp/)
})

test('a post office that opens again takes no letters from towns', async () => {
  // The office starts with towns allowed, so the false expected at the end can only come from
  // closing and reopening it.
  await openMill(PostalRulesForm, {
    postal: { feeCopper: 5, deliveryDays: 2, offices: [{ shopId: 'shop', allowTown: true }] },
  })
  await userEvent.click(await screen.findByRole('button', { name: /^City post offices/ }))
  const office = () => screen.getByRole('checkbox', { name: 'Post office: The Full Sack' })
  await userEvent.click(office())
  await unhurried()
  await userEvent.click(office())
  await userEvent.click(screen.getByRole('button', { name: 'Save' }))
  await screen.findByText('Postal rules recorded.')
  expect((await operations())?.postal.offices).toEqual([{ shopId: 'shop', allowTown: false }])
})

test('at a post office, an owner writes to their property', async () => {
  await openMill(MapPostalService, { staff: [tamsin] }, ['ana'])
  await userEvent.click(await screen.findByRole('combobox', { name: 'Property correspondence' }))
  // The form waits for a property to be chosen, even though Ana's mill is on offer.
  expect(screen.queryByRole('form')).toBeNull()
  await userEvent.click(screen.getByRole('option', { name: 'Mill' }))
  await form('Send a property letter')
})
