/*
 * Drives the editor with a router and a stored campaign, to show that a half-typed listing
 * survives a detour into making a template. The first detour is abandoned and must leave no
 * template behind; the second is saved, and its key must reach the stored listing.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import { campaign } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { ListingEditor } from './listing-editor.tsx'

beforeEach(emptyDevice)

const user = userEvent.setup()
const onSaved = vi.fn<() => void>()

const Page = () => (
  <>
    <ListingEditor listing={undefined} onSaved={onSaved} onState={() => {}} />
    <ThemedPromptHost />
  </>
)

test('a listing waits while a template is made for it, and takes only one that was saved', async () => {
  // The campaign is stored and followed before anything is rendered, because the editor shows
  // nothing without a market.
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign())
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: Page })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />, {
    wrapper: PreferencesProvider,
  })
  await user.type(await screen.findByLabelText('Listing name'), 'The Crooked Mill')
  await user.type(screen.getByLabelText('Listing asking price'), '5 gp')
  // Looked up anew at each use: the listing form is unmounted while a template is made, so an
  // element found earlier would be a detached one.
  const template = () => screen.findByRole('combobox', { name: 'Property operations template' })
  const makeOne = async () => {
    await user.click(await template())
    await user.click(screen.getByRole('option', { name: /^Logging camp/ }))
  }
  await makeOne()
  await user.click(await screen.findByRole('button', { name: 'Return to listing without saving template' }))
  await user.click(await screen.findByRole('button', { name: 'Discard changes' }))
  expect(await template()).toHaveProperty('value', 'No operations template')
  // The focus comes back to the field from which the template was begun, not to the top of the
  // form.
  await waitFor(async () => expect(document.activeElement).toBe(await template()))

  await makeOne()
  const form = within(await screen.findByRole('form', { name: 'Save property template' }))
  await user.click(form.getByRole('button', { name: 'Save' }))
  await screen.findByText('Logging camp or sawmill template saved. Review and save the property listing next.')
  await user.click(screen.getByRole('button', { name: 'Save property listing' }))
  await waitFor(() => expect(onSaved).toHaveBeenCalled())
  // The option was picked by its label, but the listing holds the key of the saved template.
  expect(getSnapshot().table?.listings).toMatchObject([{ name: 'The Crooked Mill', estateTemplateKey: 'sawmill' }])
})
