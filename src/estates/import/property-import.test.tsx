/*
 * Walks one import through the real form and a stored campaign: a faulty file, a missing owner, a
 * campaign that changes after the review, a commit, and then a grown version of the same file. The
 * steps build on one another, since the last part needs the holdings and places that the first
 * commit left behind.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { propertyDocument } from '#model/testing/random/import-commands.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { PropertyImport } from './property-import.tsx'

beforeEach(emptyDevice)

const user = userEvent.setup()

test('a file stays until it fits the campaign as it was reviewed, and is gone once it is in', async () => {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ purses: [purse()] }))
  // The function that comes back is run when the test ends, so following the campaign doesn't
  // outlast it.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: PropertyImport })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  await user.click(await screen.findByRole('button', { name: /^Reviewed property import/ }))
  await user.click(screen.getByRole('button', { name: 'Paste or inspect import JSON' }))
  const field = screen.getByLabelText<HTMLTextAreaElement>('Property import JSON')
  const good = JSON.stringify(propertyDocument(), undefined, 1)
  // A string pattern replaces the first match only, which is why the fault is expected at property
  // 0. The indent of 1 above puts the fields on lines of their own and leaves the space after the
  // colon that this pattern needs.
  const bad = good.replace('"valueCopper": 5000', '"valueCopper": "much"')
  const line = bad.slice(0, bad.indexOf('much')).split('\n').length

  // Sets the whole text in one event. Typing it with user-event would read the braces and brackets
  // of JSON as key names.
  fireEvent.change(field, { target: { value: bad } })
  const fault = await screen.findByRole('alert')
  expect(fault.textContent).toBe(`Line ${line}: "properties.0.valueCopper" must be a number.`)
  expect(field.value).toBe(bad)

  fireEvent.change(field, { target: { value: good } })
  const review = await screen.findByRole('button', { name: 'Review import preview' })
  await user.click(review)
  await screen.findByText('Map “The miller” to an existing character account.')
  const chooseOwner = async () => {
    await user.click(await screen.findByRole('combobox', { name: 'The miller' }))
    await user.click(screen.getByRole('option', { name: 'Ana' }))
  }
  await chooseOwner()
  await user.click(review)
  screen.getByText('Barn: inactive owned holding; attached to old-mill')

  // A place that has nothing to do with the import is enough to make the preview stale, because
  // the campaign no longer matches the one reviewed.
  const place = { id: 'ford', kind: 'region', parentId: null, name: 'Ford', description: '' } as const
  await act(() => ledgerActions.command({ kind: 'market-location', locationId: 'ford', before: null, after: place }))
  const commit = () => user.click(screen.getByRole('button', { name: 'Import reviewed configurations' }))
  await commit()
  await screen.findByText('The campaign changed. Review a fresh property import preview.')
  expect(field.value).toBe(good)
  // The refused commit kept the text and the owner, so a new review is enough here.
  await user.click(review)
  await commit()
  await screen.findByText('Commit reviewed property import recorded.')
  expect(field.value).toBe('')
  expect(getSnapshot().table?.holdings).toMatchObject([{ name: 'Old mill', purseId: 'ana' }])

  // The same file with one more mill brings that one only, to the same place.
  const { properties, ...rest } = propertyDocument()
  // Copies the last property under a new key and name, so whatever else it refers to stays the
  // same.
  const third = properties.slice(-1).map((mill) => ({ ...mill, key: 'third', name: 'Third mill' }))
  const postalDefaults = { feeCopper: 7, deliveryDays: 3 }
  const grown = JSON.stringify({ ...rest, postalDefaults, properties: [...properties, ...third] })
  fireEvent.change(field, { target: { value: grown } })
  // The accepted import discarded the draft, and the choice of owner went with it.
  await chooseOwner()
  await user.click(screen.getByRole('button', { name: 'Review import preview' }))
  screen.getByText('There already: Old mill and New mill.')
  screen.getByText('Postage becomes 7 cp, 3 days.')
  await commit()
  await screen.findByText('Commit reviewed property import recorded.')
  // Old mill, New mill and Coast each appear once, so the second import doubled nothing. Sorting
  // keeps the order of storage out of the comparison.
  const { holdings, listings, journal } = getSnapshot().table ?? {}
  expect(
    [holdings, listings, journal?.market?.locations].map((list) => list?.map(({ name }) => name).toSorted()),
  ).toEqual([['Old mill'], ['New mill', 'Third mill'], ['Coast', 'Ford']])
})
