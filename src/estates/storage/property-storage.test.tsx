/*
 * Works the storage panel of a mill as a user would. The tests cover which lot is moved after the
 * proposed one is gone, what is said about a property without a location, and whose purse receives
 * a withdrawal. Those that move goods read the campaign back afterwards, so they judge what was
 * saved and not just what the page says.
 */
import { act, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test } from 'vitest'
import { showNewest } from '#ledger/snapshot.ts'
import { holding } from '#model/testing/campaign.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { openMill } from '../testing/open-mill.tsx'
import { PropertyStorage } from './property-storage.tsx'

beforeEach(emptyDevice)

test('when somebody takes the goods first, the next in the list aren’t stored in their place', async () => {
  // Ids are the names in lower case. The test relies on Amber being the lot that the form proposes
  // at first.
  const goods = ['Amber', 'Bread', 'Cheese'].map((name) => holding({ id: name.toLowerCase(), name }))
  await openMill(PropertyStorage, {}, undefined, (table) => ({ ...table, holdings: [...table.holdings, ...goods] }))
  const slip = within(await screen.findByRole('form', { name: 'Move stored goods' }))
  // This goes straight to the saved campaign, past the page. showNewest then brings it to the
  // screen, and act lets React finish before the button is pressed.
  await changeCampaign((table) => ({ ...table, holdings: table.holdings.filter(({ id }) => id !== 'amber') }))
  await act(showNewest)
  const deposit = slip.getByRole('button', { name: 'Deposit items' })
  await userEvent.click(deposit)
  await slip.findByText(/^Choose available physical items/)
  // Any custody counts, whatever its kind, so the exact comparison also fails if a second lot was
  // stored along with the right one.
  const stored = async () => (await readCampaign()).holdings.flatMap(({ id, custody }) => (custody ? id : []))
  expect(await stored()).toEqual([])

  await userEvent.click(slip.getByLabelText('Item lot'))
  await userEvent.click(await screen.findByRole('option', { name: /^Bread/ }))
  await userEvent.click(deposit)
  await slip.findByText('Move stored goods recorded.')
  expect(await stored()).toEqual(['bread'])

  // Nor when it was stored, and somebody presses again to be sure.
  await unhurried()
  // Bread went in whole, which emptied the choice. Cheese is still at hand, and must not be taken
  // for it.
  await userEvent.click(deposit)
  await slip.findByText(/^Choose available physical items/)
  expect(await stored()).toEqual(['bread'])
})

test('nobody is sent to a property that is nowhere', async () => {
  // Without a locationId on any holding the mill is nowhere. The awaited sentence is the one for
  // players; the DM's wording ends differently.
  await openMill(PropertyStorage, {}, ['ana'], (table) => ({
    ...table,
    holdings: table.holdings.map(({ locationId: _, ...each }) => each),
  }))
  await screen.findByText(/Ask the DM to set one\.$/)
  // queryByText gives null where getByText would throw. The wait above comes first, so the absence
  // is checked on a finished page.
  expect(screen.queryByText('Travel here to move goods.')).toBeNull()
})

test('what several people store comes out for whom it belongs to', async () => {
  const ale = holding({ id: 'ale', name: 'Ale', purseId: 'ben', custody: { kind: 'property', propertyId: 'mill' } })
  await openMill(PropertyStorage, {}, undefined, (table) => ({ ...table, holdings: [...table.holdings, ale] }))
  const slip = within(await screen.findByRole('form', { name: 'Move stored goods' }))
  await userEvent.selectOptions(slip.getByLabelText('Storage action'), 'Withdraw stored items')
  // The purse field is left alone, so the withdrawal goes to whichever purse the form falls back
  // on.
  await userEvent.click(slip.getByRole('button', { name: 'Withdraw items' }))
  await slip.findByText('Move stored goods recorded.')
  expect((await readCampaign()).holdings.find(({ id }) => id === 'ale')).toMatchObject({ purseId: 'ben' })
})
