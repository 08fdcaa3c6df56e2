/*
 * Fills the device's storage with campaigns in different states, renders the readiness section in
 * a small router, and checks what it tells about them. Then it publishes room states and follows
 * the status text of the current campaign.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { MigrationReadiness } from './migration-readiness.tsx'

/**
 * One stored text per campaign id. "main" has a pending change like "one" but isn't expected in
 * the list, since the active campaign is left out; "sent" has nothing pending and "seatless" has
 * no token. "torn" is broken JSON and "unlisted" lacks the pending list, so both can't be counted.
 */
const kept = {
  main: '{"token":"t","pending":[{}]}',
  sent: '{"token":"t","pending":[]}',
  one: '{"token":"t","pending":[{}]}',
  two: '{"token":"t","pending":[{},{}]}',
  torn: '{"token":',
  unlisted: '{"token":"t"}',
  seatless: '{"pending":[{}]}',
  foreign: '{"token":"t","pending":[{}]}',
}

beforeEach(emptyDevice)

test('whoever goes over to another address hears what other campaigns haven’t sent', async () => {
  const campaigns = Object.keys(kept).map((id) => ({ id, name: `The ${id} one`, db: `velto-${id}` }))
  localStorage.setItem('velto.campaigns.v1', JSON.stringify(campaigns))
  // This entry gives the campaign to another owner, so its name must not show in the list, only
  // its count.
  localStorage.setItem('velto.owner.foreign', 'somebody else')
  for (const [id, text] of Object.entries(kept)) localStorage.setItem(`velto.cloud.v2.${id}`, text)
  // Storage and room state outlive the rendered component, so both are put back even if an
  // expectation fails.
  onTestFinished(() => {
    localStorage.clear()
    act(publishNoRoom)
  })
  const router = createRouter({
    routeTree: createRootRoute({ component: MigrationReadiness }),
    history: createMemoryHistory(),
  })
  await router.load()
  render(<RouterProvider router={router as never} />)
  await userEvent.click(screen.getByRole('button', { name: /^Moving to the new website address/ }))

  const list = screen.getByRole('list', { name: 'Other campaigns with unfinished work' })
  expect(Array.from(list.children, ({ textContent }) => textContent)).toEqual([
    'The one one: 1 pending change',
    'The two one: 2 pending changes',
    'The torn one: open this campaign to check its pending work',
    'The unlisted one: open this campaign to check its pending work',
    'A campaign of another account: 1 pending change',
  ])
  // They are read from the device, and come last.
  await screen.findByText(/^0 private library documents on this device/)
  // Nobody promises anything for addresses that there never were.
  expect(screen.queryByText(/at least 12 months/)).toBeNull()

  // A function, because the text has to be read anew after each published state.
  const status = () => screen.getByRole('status').textContent
  expect(status()).toMatch(/^This campaign is on this device/)
  act(() => publishRoomState({ joined: true, status: 'pending', pending: 3 }))
  expect(status()).toMatch(/^3 pending changes: finish/)
  // Leaves out joined, yet expects the text for a joined room: a published state is laid over the
  // last one.
  act(() => publishRoomState({ status: 'synced', pending: 0 }))
  expect(status()).toMatch(/^This session has synchronized/)
})
