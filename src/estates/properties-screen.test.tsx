/*
 * Drives the whole properties screen through a router with its history in memory and a campaign
 * stored on the device. `open` stores the campaign, follows it and renders the screen at an
 * address; the tests then click, type or push further addresses. They look at which property is
 * open, which unsaved words survive and when a question is asked, and one reads the stored
 * campaign back.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { PropertiesScreen } from './properties-screen.tsx'

beforeEach(emptyDevice)

const houses = ['Inn', 'Mill', 'Tower'].map((name) => holding({ id: name.toLowerCase(), name, kind: 'property' }))

/**
 * The prompt host has to be on the page too, since the tests answer questions such as 'Keep
 * editing'.
 */
const Page = () => (
  <>
    <PropertiesScreen />
    <ThemedPromptHost />
  </>
)

/**
 * The campaign is stored before anything is rendered, because the screen picks its first list from
 * what is owned at that moment. Passing `changes` replaces the default as a whole, so a test that
 * gives purses must name its holdings too. The history is returned so that a test can follow
 * further links.
 */
async function open(address: string, changes: Partial<CampaignTable> = { holdings: houses }) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ purses: [purse({ copper: 9 })], ...changes }))
  onTestFinished(followCampaign())
  const history = createMemoryHistory({ initialEntries: [address] })
  const router = createRouter({ routeTree: createRootRoute({ component: Page }), history })
  render(<RouterProvider router={router as never} />)
  return history
}

/**
 * Rejects when no such article turns up in time, so awaiting it is already the check.
 */
const isOpen = (name: string) => screen.findByRole('article', { name })

test('a link leads to its property, and none takes the place of another with unsaved words', async () => {
  const history = await open('/#property-mill')
  await isOpen('Mill')
  await userEvent.type(screen.getByLabelText('Description & notes'), 'Warm beds')
  // Choosing another property would replace the one being edited, so it has to ask first; staying
  // leaves the Mill open.
  await userEvent.click(screen.getByRole('button', { name: /^Tower/ }))
  await userEvent.click(await screen.findByRole('button', { name: 'Keep editing' }))
  await isOpen('Mill')
  // The search still names the Mill while the hash asks for the Inn. Once the words are discarded,
  // the hash has to win.
  act(() => history.push('/?property=mill#property-inn'))
  await userEvent.click(await screen.findByRole('button', { name: 'Discard changes' }))
  await isOpen('Inn')
  expect(screen.queryByRole('article', { name: 'Mill' })).toBeNull()
})

test('what is typed in another list stays there without a question while a property is chosen', async () => {
  const history = await open('/?list=workshop')
  await userEvent.click(await screen.findByRole('combobox', { name: 'Property / building preset' }))
  await userEvent.click(screen.getByRole('option', { name: 'Inn' }))
  const name = await screen.findByLabelText<HTMLInputElement>('Template name')
  await userEvent.type(name, ' by the sea')
  // The workshop's panel is only hidden, not taken off the page, so nothing is lost and the Tower
  // opens without a question.
  act(() => history.push('/?list=owned&property=tower'))
  await isOpen('Tower')
  // An input that was removed would still hold its value. If it is no longer connected, the
  // expression is false and the match fails.
  expect(name.isConnected && name.value).toMatch(/ by the sea$/)

  // Whoever leaves is asked about it, and sees it when they stay.
  act(() => history.push('/market'))
  await userEvent.click(await screen.findByRole('button', { name: 'Keep editing' }))
  // Staying must also lead back to the workshop: the input may have no hidden element around it.
  await waitFor(() => expect(name.closest('[hidden]')).toBeNull())
})

test('whoever owns nothing sees what is for sale, even by a mistyped address, and then what they bought', async () => {
  const farm = { id: 'farm', name: 'Farm', kind: 'property', copper: 5, quantity: 1, notes: '' } as const
  // 'sold' is not one of the lists, so the screen falls back to its first one, which is the sale
  // list for somebody without property.
  const history = await open('/?list=sold', { holdings: [], listings: [farm] })
  await screen.findByRole('region', { name: 'Property listings' })
  // The purse from `open` holds 9 copper and the farm costs 5, so the purchase can be paid.
  await act(() =>
    ledgerActions.command({ kind: 'listing', listingId: 'farm', purseId: 'ana', quantity: 1, before: farm }),
  )
  // Buying alone does not open the farm. Only the move to the owned list makes the screen look for
  // what is new.
  expect(screen.queryByRole('article', { name: 'Farm' })).toBeNull()
  act(() => history.push('/#owned-properties'))
  await isOpen('Farm')
})

test('a refusal to give a property tells of the DM handover, which a plain house has as well', async () => {
  await open('/?property=mill', { holdings: houses, purses: [purse(), purse({ id: 'ben', name: 'Ben' })] })
  await isOpen('Mill')
  await userEvent.click(screen.getByRole('tab', { name: /^Deed/ }))
  await userEvent.click(await screen.findByText('DM handover'))
  const form = within(await screen.findByRole('form', { name: 'Record an operational property handover' }))
  await userEvent.type(form.getByRole('textbox', { name: /^Handover terms/ }), 'A wager')
  await userEvent.click(form.getByRole('button', { name: 'Save' }))
  // The save finishes some time after the click, so the stored campaign is read again until it
  // shows the new holder. The test never picks a recipient: Ben, the only other purse, must
  // already be chosen.
  await waitFor(async () => expect(findById((await readCampaign()).holdings, 'mill')?.purseId).toBe('ben'))
})

test('shares of one mine are told apart by who holds them', async () => {
  // The shares have the same name and differ only in id and purse.
  const share = (purseId: string) => holding({ id: `${purseId}-share`, purseId, name: 'Mine', kind: 'property' })
  const holdings = [share('ana'), share('ben'), ...houses]
  await open('/?list=owned', { holdings, purses: [purse(), purse({ id: 'ben', name: 'Ben' })] })
  await screen.findByRole('button', { name: /^Mine Ana · / })
  screen.getByRole('button', { name: /^Mine Ben · / })
  // No other property is called Inn, so its button does without the holder's name.
  expect(screen.queryByRole('button', { name: /^Inn Ana/ })).toBeNull()
})
