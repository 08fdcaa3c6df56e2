/*
 * Runs the pin button and its hook against a real test server, with `fetch` led straight into the
 * server's app. The first test follows one account through pinning, unpinning and a refused save.
 * The others cover a signed-out visitor and answers that hold no pins. A new server and a new
 * account are set up before each test.
 */
import { act, render, renderHook, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { unhurried } from '#platform/testing/unhurried.ts'
import { toast } from '#platform/toasts.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { accountRequest, clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { normalizeDeskPins } from './desk-pins.ts'
import { PinToDeskButton } from './pin-to-desk-button.tsx'
import { useDeskPins } from './use-desk-pins.ts'

let server: TestServer

beforeEach(async () => {
  server = await startTestServer()
  // This has to stand before the sign-up below, which already goes through `fetch`.
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => server.app.request(address, init))
  await accountRequest('auth/sign-up/email', {
    email: 'ann@example.org',
    password: 'correct horse battery',
    name: 'Ann',
  })
})
afterEach(async () => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  clearAccountSessionCache()
  localStorage.clear()
  await server.close()
})

test('a feature joins the default pins, leaves them, and never overwrites another device’s choice', async () => {
  const told = vi.spyOn(toast, 'success')
  const refused = vi.spyOn(toast, 'error')
  render(<PinToDeskButton feature="bank" />)
  // Finding the button by its name also waits until the pins are loaded, as nothing is drawn
  // before that.
  const press = async (name: string) => {
    await unhurried()
    await userEvent.click(await screen.findByRole('button', { name }))
  }

  await press('Pin to Desk')
  await screen.findByRole('button', { name: 'Pinned to Desk', pressed: true })
  expect(told).toHaveBeenLastCalledWith('Bank pinned to the Desk; it replaced Roll dice.')
  await press('Pinned to Desk')
  await screen.findByRole('button', { name: 'Pin to Desk', pressed: false })
  expect(told).toHaveBeenLastCalledWith('Bank unpinned from the Desk.')

  const elsewhere = normalizeDeskPins([{ destination: 'quests' }], 'dm')
  // Two saves have gone through by now, so this one names revision 2. It goes past the button's
  // hook and sends no window event, so the button still holds the older revision and its next
  // press is refused.
  await accountRequest('shortcuts', { role: 'dm', revision: 2, items: elsewhere })
  await press('Pin to Desk')
  await waitFor(() => expect(refused).toHaveBeenCalledWith(expect.stringContaining('changed on another device')))
  // The refusal makes the button read the pins again. A press may come before that answer, so
  // pressing is repeated until bank stands ahead of the other device's quests.
  await waitFor(async () => {
    await press('Pin to Desk')
    expect((await accountRequest('shortcuts?role=dm')).items.slice(0, 2)).toMatchObject([
      { destination: 'bank' },
      { destination: 'quests' },
    ])
  })
})

test('nobody signed in, nothing to pin to', async () => {
  await accountRequest('auth/sign-out', {})
  const { container } = render(<PinToDeskButton feature="bank" />)
  // The button waits for the same answer.
  await act(async () => {
    await accountRequest('auth/get-session')
  })
  // The button is also empty while its pins are loading, so without the wait above this would hold
  // for anybody.
  expect(container.textContent).toBe('')
})

test('whatever else answers in place of the pins is no list of them', async () => {
  for (const answer of [null, {}, { items: 'none', revision: 1 }]) {
    // Only the shortcuts are answered falsely. The session still comes from the server, or the
    // hook would stop at "nobody signed in" and never read the answer.
    vi.stubGlobal('fetch', async (address: string, init: RequestInit) =>
      address.includes('shortcuts') ? Response.json(answer) : server.app.request(address, init),
    )
    const { result, unmount } = renderHook(useDeskPins)
    await waitFor(() => expect(result.current).toMatchObject({ items: [], fault: 'Shortcuts unavailable.' }))
    unmount()
  }
})
