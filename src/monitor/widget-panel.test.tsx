import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { registerDraft } from '#shell/drafts/open-drafts.ts'
import { openPanel } from '#account/testing/open-panel.tsx'
import { OwnerWidgetOpenListener } from './owner-widget-open-listener.tsx'
import { OwnerWidgetPanel } from './widget-panel.tsx'

/** The phone's side, as far as the page can tell. */
function phoneWithWidget() {
  // Shared by all the plugin's methods: connect and disconnect change it, and status reports it.
  // The one main widget has the id 4, which the appearance button and the configure call repeat.
  const state = { connected: false, installed: 1, pinSupported: true, mainWidgets: [4], companions: [] as number[] }
  const calls: [name: string, options?: unknown][] = []
  const answers: Record<string, unknown> = { sessionToken: { token: 'old' }, pin: { requested: false } }
  const call = (name: string) => async (options?: unknown) => {
    // A call without options is logged as its name alone, so the expected list can tell
    // ['sessionToken'] from ['disconnect', {}].
    calls.push(options === undefined ? [name] : [name, options])
    if (name === 'connect') state.connected = true
    if (name === 'disconnect') state.connected = false
    // Looked up at the time of the call, so a test can change an answer after rendering. Names
    // without an answer give an empty object.
    return answers[name] ?? {}
  }
  // Each of these becomes a logged method. status is written separately below and leaves no trace
  // in calls, so the expected list doesn't depend on how often the panel asks for it.
  const names = 'sessionToken connect disconnect pin refreshRegistration configure refresh consumeOpenRequest'
  const OwnerWidget = {
    ...Object.fromEntries(names.split(' ').map((name) => [name, call(name)])),
    // Gives a copy, so a later connect doesn't change a status the page already holds.
    status: async () => ({ ...state, disconnectReason: 'The owner changed' }),
  }
  globalThis.Capacitor = { isPluginAvailable: () => true, Plugins: { OwnerWidget } } as never
  return { calls, answers }
}

beforeEach(() => {
  // Cleared first, so nothing an earlier test stored is left; then the account token is set,
  // without which the panel refuses to connect.
  localStorage.clear()
  localStorage.setItem('coinreckon.account.token.v1', 'mine')
})
afterEach(() => {
  // Without this the next test would still find a phone, and the one about a plain browser needs
  // none.
  globalThis.Capacitor = undefined
})

const panel = <OwnerWidgetPanel name="Noor" email="noor@example.com" />
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))

test('a browser is told what it takes', async () => {
  // No phone is set up here, so the panel can offer only its advice and no buttons.
  await openPanel(panel, () => ({}))
  screen.getByText('Install the Android update with Field monitor support to use these controls.')
  expect(screen.queryByRole('button')).toBeNull()
})

test('the widget gets a session of its own, which ends on both sides', async () => {
  const { calls } = phoneWithWidget()
  // The server gives a token for 'create' alone; the later 'revoke' gets an empty answer.
  const asked = await openPanel(panel, ({ body }) => (body['action'] === 'create' ? { token: 'new' } : {}))
  await screen.findByText('Not connected · 1 on home screen')
  screen.getByText(/^Last disconnected: The owner changed\. Tap Connect widget/)
  // Nothing is connected yet, so there is nothing to refresh.
  expect(screen.getByRole('button', { name: 'Refresh widget' })).toHaveProperty('disabled', true)
  await press('Connect widget')
  await screen.findByText(/^Owner access verified\./)
  await press('Field monitor 4 appearance')
  await press('Add 4×1 companion')
  await screen.findByText('Add Coinreckoner 4×1 companion from your launcher’s Widgets menu.')
  await press('Disconnect widget')
  await screen.findByText('Widget disconnected and private readings cleared.')
  expect(asked.map(({ body }) => body)).toEqual([
    { action: 'create', previousToken: 'old' },
    { action: 'revoke', token: 'old' },
  ])
  // The order matters: the phone's token is read before connect replaces it, and again before
  // disconnect, while there is still one to revoke.
  expect(calls).toEqual([
    ['sessionToken'],
    ['connect', { token: 'new' }],
    ['configure', { widgetId: 4 }],
    ['pin', { kind: 'companion' }],
    ['sessionToken'],
    ['disconnect', {}],
  ])
})

test('without an account there is no session to give', async () => {
  phoneWithWidget()
  // Takes away the account token that the set-up stored, but leaves the phone in place.
  localStorage.clear()
  await openPanel(panel, () => ({}))
  await press('Connect widget')
  await screen.findByText('Sign in to your owner account first.')
})

test('a press on the widget leads to its place, unless a draft would be lost', async () => {
  const { answers } = phoneWithWidget()
  const heard = vi.fn()
  window.addEventListener('coinreckon-monitor-destination', heard)
  // An open draft makes the router ask before it leaves the page.
  const release = registerDraft({ subject: 'letter', side: undefined })
  // Set before rendering, so the listener finds a waiting request when it starts, without any
  // event.
  answers['consumeOpenRequest'] = { open: true, destination: 'monitor-diagnostics-critical' }
  const routeTree = createRootRoute({ component: OwnerWidgetOpenListener })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  await router.load()
  render(<RouterProvider router={router as never} />)
  // The answer is no, so the page has to stay where it was.
  await answerQuestion('Discard unsaved changes?', false)
  expect(router.latestLocation.pathname).toBe('/')
  // With the draft released, the same request goes through without a question.
  release()
  act(() => void window.dispatchEvent(new Event('coinreckon-open-owner-widget')))
  // Exactly once: the refused attempt before must not have announced a destination.
  await waitFor(() => expect(heard).toHaveBeenCalledTimes(1))
  expect(router.latestLocation.href).toBe('/account#monitor-diagnostics-critical')
  // A request that names no destination leads to the widget's own section of the account page.
  answers['consumeOpenRequest'] = { open: true }
  act(() => void window.dispatchEvent(new Event('coinreckon-open-owner-widget')))
  await waitFor(() => expect(router.latestLocation.href).toBe('/account#home-screen-widget'))
})
