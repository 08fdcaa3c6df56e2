/*
 * Tests the first page at two levels: the parsing and formatting of the spending total by direct
 * calls, and the page's behaviour by rendering WelcomePage in a router that lives in memory. The
 * rendering tests go through `open`, which replaces `fetch` with prepared answers. Stubs that
 * affect the first render, such as `matchMedia` or a refused `play`, have to be set before `open`,
 * because the video's effect runs while it waits.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { formatSpentGold, parseSiteSpending } from './site-spending.ts'
import { WelcomePage } from './welcome-page.tsx'

const play = vi.fn<() => Promise<void>>()

beforeEach(() => {
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(play)
  // The reset clears counted calls and any unused one-time rejection from the test before. It has
  // to come first, since it would also wipe the resolved promise set after it.
  play.mockReset().mockResolvedValue()
  vi.stubGlobal('IntersectionObserver', undefined)
  // PromoVideo asks whether the name exists in `window`, and a property holding undefined still
  // exists. Deleting it sends the component down the branch that starts the video at once.
  Reflect.deleteProperty(window, 'IntersectionObserver')
})

afterEach(() => void vi.restoreAllMocks())

/** Opens the page with what the server answers to each operation; it fails for all others. */
async function open(answers: Record<string, unknown> = {}) {
  vi.stubGlobal('fetch', async (address: string) => {
    // An address ending in '/api/account/site-analytics' gives the key 'site-analytics'.
    const answer = answers[String(address).split('/api/account/')[1] ?? '']
    return answer === undefined ? new Response('<!doctype html>', { status: 500 }) : Response.json(answer)
  })
  const router = createRouter({
    routeTree: createRootRoute({ component: WelcomePage }),
    history: createMemoryHistory({ initialEntries: ['/welcome'] }),
  })
  render(<RouterProvider router={router as never} />)
  // The router renders asynchronously, so the tests wait for the main heading. The lazily loaded
  // story may come later still, which is why its parts are looked up with `findBy` queries.
  await screen.findByRole('heading', { level: 1 })
}

test.each([
  [1_000_000, '10,000'],
  [1_234_560, '12,345.6'],
  [1_234_505, '12,345.05'],
  [1_234_567, '12,345.67'],
])('%i copper are %s gp', (copper, gold) => expect(formatSpentGold(copper)).toBe(gold))

test.each([
  [null],
  [[]],
  [{ metrics: [] }],
  [{ metrics: { spentCopper: '1000000' } }],
  [{ metrics: { spentCopper: 0.5 } }],
  [{ metrics: { spentCopper: -1 } }],
])('%j is no total', (answer) => expect(() => parseSiteSpending(answer)).toThrow('Invalid total'))

// The largest case is one millisecond beyond what a Date can hold, yet still a safe integer, so
// only the check for an invalid date rejects it. A bad time or an unknown scope becomes null and
// leaves the total usable.
test.each([[0], [-1], [1.5], [8_640_000_000_000_001], ['1']])('%j is no time of a count', (asOf) =>
  expect(parseSiteSpending({ metrics: { spentCopper: 1 }, asOf, scope: 'all' })).toEqual({
    spentCopper: 1,
    asOf: null,
    scope: null,
  }),
)

test('the owner’s announcement and a sum worth telling are shown', async () => {
  // Months count from zero here, so 11 is December, as the `dateTime` check below expects.
  const asOf = Date.UTC(2026, 11, 21, 19, 30)
  await open({
    'site-announcement': { announcement: { title: 'A pause', message: 'On Sunday.\nThen on.' } },
    'site-analytics': { metrics: { spentCopper: 1_000_000 }, asOf, scope: 'current-shared-campaigns' },
  })
  const announcement = await screen.findByRole('complementary', { name: 'Site announcement' })
  expect(announcement.textContent).toBe('From the ownerA pauseOn Sunday.\nThen on.')
  expect((await screen.findByText('10,000 gp')).parentElement?.textContent).toBe('10,000 gp spent')
  expect(document.querySelector('time')?.dateTime).toBe('2026-12-21T19:30:00.000Z')
})

test('without an announcement, and with a small sum, neither is mentioned', async () => {
  await open({ 'site-announcement': { announcement: null }, 'site-analytics': { metrics: { spentCopper: 999_999 } } })
  // Nothing will appear that could be waited for, so a short pause lets both answers arrive before
  // their absence is checked. The sum is one copper below the threshold.
  await act(() => new Promise((done) => setTimeout(done, 20)))
  expect(screen.queryByText('From the owner')).toBeNull()
  expect(screen.queryByText('The treasury')).toBeNull()
})

test('the video starts by itself, and stops when somebody wants it to', async () => {
  await open()
  expect(play).toHaveBeenCalledTimes(1)
  const video = document.querySelector('video') as HTMLVideoElement
  expect(video.muted).toBe(true)
  // The mocked `play` fires no event, so the test fires it to make the component believe that the
  // video runs. `paused` is then faked as false, or the press would take the branch that plays.
  fireEvent.play(video)
  vi.spyOn(video, 'paused', 'get').mockReturnValue(false)
  const pause = vi.spyOn(video, 'pause').mockImplementation(() => fireEvent.pause(video))
  fireEvent.click(screen.getByRole('button', { name: 'Pause the video' }))
  expect(pause).toHaveBeenCalled()
  expect(screen.getByRole('button', { name: 'Play the video' }).textContent).toBe('')
})

test.each(['(prefers-reduced-motion: reduce)', '(width < 43.75rem)'])('with %s the video waits', async (blocking) => {
  // Only the query under test matches, so each condition has to hold the video back by itself.
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: query === blocking }))
  await open()
  expect(play).not.toHaveBeenCalled()
  fireEvent.click(screen.getByText('Play the video'))
  expect(play).toHaveBeenCalledTimes(1)
})

test('where the browser lets no video start, a press does', async () => {
  // The single rejection meets the automatic start, whose handler then brings up the large start
  // button.
  play.mockRejectedValueOnce(new Error('NotAllowedError'))
  await open()
  await waitFor(() => screen.getByText('Play the video'))
})

test('the Android app that is offered is the one that the changelog tells of', async () => {
  await open()
  // The version is written out here and in the two checks below, so a new Android release means
  // updating them together.
  expect(screen.getByRole('link', { name: /^New Android 1\.19\.0 is here/ }).getAttribute('href')).toBe(
    '/updates#android-1.19.0',
  )
  expect(screen.getByRole('heading', { name: 'Version 1.19.0' })).toBeTruthy()
})
