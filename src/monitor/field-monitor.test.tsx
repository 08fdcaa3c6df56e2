/*
 * Runs the whole monitor and the server's card against a made-up account service, with time in the
 * tests' hands. `answer` is what the service says next; a test replaces it, or `fetch` itself, and
 * then presses a button or lets time pass. The status word is what the tests wait for, as it sums
 * up whether the snapshot is good, old, missing or still on its way.
 */
import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { OwnerMonitorSnapshot, ServiceHealth } from '#contract/accounts/monitor-snapshot.ts'
import { openPanel } from '#account/testing/open-panel.tsx'
import { FieldMonitor } from './field-monitor.tsx'
import { ServerMonitorCard } from './server-monitor-card.tsx'
import { fullSnapshot } from './testing/full-snapshot.ts'

/**
 * Called anew for each request, so a test can change the service's mind halfway, or make it throw.
 */
let answer: () => unknown

beforeEach(() => {
  localStorage.clear()
  // Time also runs on by itself, or waitFor and findBy would wait for timers that stand still.
  vi.useFakeTimers({ shouldAdvanceTime: true })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  globalThis.Capacitor = undefined
})

/**
 * Pointer and keyboard delays run on the fake clock as well.
 */
const user = () => userEvent.setup({ advanceTimers: vi.advanceTimersByTime })
/**
 * The async form lets promises settle between timers, so requests that start meanwhile can finish.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const word = () => screen.getByTestId('field-status-word').textContent
const setHidden = (isHidden: boolean) =>
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(isHidden ? 'hidden' : 'visible')
/**
 * Visibility has to change before the event: whoever listens reads the property then.
 */
const comeBack = () => {
  setHidden(false)
  document.dispatchEvent(new Event('visibilitychange'))
}

function openMonitor(fields: Partial<OwnerMonitorSnapshot> = {}) {
  // The snapshot is made when asked for, not here, so that its times fit the clock at that moment.
  answer = () => ({ ...fullSnapshot(Date.now()), ...fields })
  return openPanel(<FieldMonitor />, () => answer())
}

test('it reads each minute while somebody looks, and says when that no longer works', async () => {
  const asked = await openMonitor()
  await waitFor(() => expect(word()).toBe('ATTENTION'))
  expect(asked).toMatchObject([{ operation: 'owner/monitor', query: { include: 'widget-data' } }])
  setHidden(true)
  // Three minutes would have brought three requests. While hidden there are none, and the snapshot
  // grows older than the two minutes for which it counts as fresh.
  await pass(180_000)
  expect([asked.length, word()]).toEqual([1, 'STALE'])
  act(comeBack)
  await waitFor(() => expect(word()).toBe('ATTENTION'))

  answer = () => {
    throw new Error('The owner’s monitor is resting.')
  }
  // A little over the one-minute interval, so exactly one automatic request falls due and fails.
  // The last good reading is then 62 seconds old, hence '1 min ago' below.
  await pass(62_000)
  expect(word()).toBe('UNAVAILABLE')
  expect(screen.getByRole('alert').textContent).toBe(
    'Last refresh failed: The owner’s monitor is resting. Last good reading 1 min ago.',
  )
  // With the failure the snapshot leaves the page, and the owner's address with it.
  expect(screen.queryByText('noor@example.com', { exact: false })).toBeNull()
  answer = () => fullSnapshot(Date.now())
  await user().click(screen.getByRole('button', { name: 'Retry' }))
  await waitFor(() => expect(word()).toBe('ATTENTION'))
})

test('the widget gets every good snapshot, and no figures are shown when one is inexact', async () => {
  // A widget that refuses must not spoil the reading: the word below still becomes ATTENTION.
  const sync = vi.fn(() => Promise.reject(new Error('No widget')))
  globalThis.Capacitor = { isPluginAvailable: () => true, Plugins: { OwnerWidget: { sync } } } as never
  localStorage.setItem('coinreckon.account.token.v1', 'mine')
  await openMonitor()
  await waitFor(() => expect(word()).toBe('ATTENTION'))
  expect(sync.mock.calls).toEqual([[{ expectedToken: 'mine', snapshot: expect.objectContaining({ snapshotId: 41 }) }]])
  const { analytics } = fullSnapshot(0)
  // The version is what makes these analytics unsupported. The reading must fail before the widget
  // is told, so sync stays at its one call.
  answer = () => ({ ...fullSnapshot(Date.now()), analytics: { ...analytics, data: { ...analytics.data, version: 2 } } })
  await user().click(screen.getByRole('button', { name: 'Refresh overview' }))
  await screen.findByText(
    /^Last refresh failed: This analytics snapshot is unavailable or uses an unsupported format\. L/,
  )
  expect(sync).toHaveBeenCalledTimes(1)
})

test('what is being written outlives a lost connection and a session, but not the owner’s role', async () => {
  await openMonitor()
  await user().click(await screen.findByRole('link', { name: 'Development task' }))
  // Looks by label, which also finds a hidden field. Null therefore means that the field is gone,
  // not merely out of sight.
  const objective = () => screen.queryByLabelText<HTMLTextAreaElement>('Plain-English objective')
  await user().type(objective() as HTMLElement, ' And more.')
  const press = () => user().click(screen.getByRole('button', { name: 'Refresh overview' }))
  const signIn = () => {
    act(() => void window.dispatchEvent(new Event('coinreckon-account-changed')))
  }
  // Each step answers with one status and waits for the word that belongs to it.
  const refreshed = async (status: number, refresh: () => unknown = press) => {
    vi.stubGlobal('fetch', async () => Response.json(status === 200 ? answer() : { error: 'No.' }, { status }))
    await refresh()
    await waitFor(() => expect(word()).toBe(status === 200 ? 'ATTENTION' : 'UNAVAILABLE'))
  }
  // A server error is mended by asking again, an ended session by signing in, which sends the
  // account event.
  for (const [status, comeBack] of [
    [500, press],
    [401, signIn],
  ] as const) {
    await refreshed(status)
    // A search by role skips hidden elements: the journal is out of sight here, though what was
    // typed is still in it.
    expect(screen.queryByRole('region', { name: 'Monitoring journal' })).toBeNull()
    await refreshed(200, comeBack)
    expect(objective()?.value).toBe('Players see what their torches reach. And more.')
  }
  // 403 says that this account isn't the owner, and so the draft goes too.
  await refreshed(403)
  expect(objective()).toBeNull()
})

test('another account never sees the figures of the one before', async () => {
  const asked = await openMonitor()
  await waitFor(() => expect(word()).toBe('ATTENTION'))
  // A request that is never answered holds the page in the moment between two accounts. It goes to
  // this stub, so `asked` stays at one.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  act(() => void window.dispatchEvent(new Event('coinreckon-account-changed')))
  expect([asked.length, word()]).toEqual([1, 'CHECKING'])
})

test('every reading has its place, and one without data is no nought', async () => {
  await openMonitor()
  const text = (id: string) => document.getElementById(id)?.textContent
  await waitFor(() => expect(text('field-game-analytics')).toContain('Checked 7 min ago · stale'))
  // A label and its value stand in separate elements, so textContent runs them together.
  expect(text('field-usage')).toContain('CPU timeUnavailable (STALE_READING); not counted as zero.')
  expect(text('field-usage')).toContain('Now2 GB (40% of 5 GB included)')
  expect(text('field-usage')).toContain('(the 2nd of each month)')
  expect(text('field-development')).toContain('Latest website deployment 82ed8d9timed out · live, unaudited')
  expect(text('field-activity')).toBe('Recent GitHub activity')
  const none = { state: 'not-connected', data: null } as const
  const { health } = fullSnapshot(0)
  // Takes away one source after another within a single snapshot; each part has to say so by
  // itself. Schema version 1 has no journal.
  answer = () => ({
    ...fullSnapshot(Date.now()),
    health: { ...health, stats: null },
    traffic: none,
    development: none,
    schemaVersion: 1,
  })
  await user().click(screen.getByRole('button', { name: 'Refresh overview' }))
  await waitFor(() => expect(text('field-app-stats')).toContain('Cloud backups—'))
  expect(text('field-traffic')).toContain('Not connected')
  expect(text('field-development')).toContain('Not connected · Development activity cannot be confirmed.')
  expect(screen.queryByRole('region', { name: 'Monitoring journal' })).toBeNull()
})

test('the server’s card asks only while it is open, gives up after 12 seconds and tries again', async () => {
  const { health } = fullSnapshot(Date.now())
  const asked = await openPanel(<ServerMonitorCard />, () => health satisfies ServiceHealth)
  // Nothing may be asked before the card is opened.
  expect(asked).toEqual([])
  await user().click(screen.getByRole('button', { name: 'Open server monitor' }))
  await screen.findByText('Service checks passed')
  screen.getByText('Check failed')
  await user().click(screen.getByRole('checkbox'))
  // The click on the checkbox brings one more request. After that neither a minute nor a return to
  // the page brings another, so the result goes stale.
  await waitFor(() => expect(asked).toHaveLength(2))
  await pass(62_000)
  screen.getByText('Snapshot is stale — refresh to check current health')
  expect(screen.getAllByText('Stale result')).toHaveLength(2)
  act(comeBack)
  expect(asked).toHaveLength(2)

  // Like a real fetch that gets no answer: it ends only when its signal is aborted, and then with
  // the signal's reason.
  const hang = vi.fn(
    (_: string, { signal }: RequestInit) =>
      new Promise<never>((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason as Error))),
  )
  vi.stubGlobal('fetch', hang)
  await user().click(screen.getByRole('checkbox'))
  // Time enough for the request to be given up; the older figures must go as well.
  await pass(12_000)
  screen.getByText(/^Monitoring is unavailable\./)
  expect(screen.queryByText('Total accounts')).toBeNull()
  // 12 and 18 seconds make 30 since the click, by which time the second attempt is under way.
  await pass(18_000)
  expect(hang).toHaveBeenCalledTimes(2)
  await user().click(screen.getByRole('button', { name: 'Close server monitor' }))
  // Closing the card must also end the attempt that is still waiting.
  expect(hang.mock.lastCall?.[1].signal?.aborted).toBe(true)
})
