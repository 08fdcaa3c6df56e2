/*
 * Mounts the website's frame in an in-memory router and checks its menus, its footer's release
 * line and its product pictures. Network answers come from a stubbed fetch that hands out prepared
 * responses in order, so a test can also count how often the release was asked for. The loaded
 * release outlives a single render, which is why the tests pass it from page to page and a hook
 * after each test makes it forgotten.
 */
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { ProductShot } from './product-shot.tsx'
import { productShotAlts, type ProductShotName } from './product-shots.ts'
import { loadReleaseIdentity } from './release-identity.ts'
import { SiteFrame } from './site-frame.tsx'

const commit = '0123456789abcdef0123456789abcdef01234567'
const answer = (text: string, status = 200) => new Response(text, { status })
/**
 * Each request takes the next answer off the queue; once it is empty, a request gets an empty 500.
 * The mock is returned so that a test can count the requests.
 */
const serve = (...answers: Response[]) => {
  const asked = vi.fn(async () => answers.shift() ?? answer('', 500))
  vi.stubGlobal('fetch', asked)
  return asked
}

/** What one test learned of the release, the next one mustn't know: a failure forgets it. */
afterEach(async () => {
  serve(answer('', 404))
  // The 404 makes this forced load fail, and the catch keeps that wanted failure from failing the
  // test that just ended.
  await loadReleaseIdentity(true).catch(() => {})
})

/**
 * The path '$' matches whatever address is given, so the page stays the same and only the location
 * differs. The router renders asynchronously, hence the wait for the text. Unmounting is left to
 * the caller, who may open a second page within one test.
 */
async function open(path: string) {
  const root = createRootRoute()
  const page = createRoute({ getParentRoute: () => root, path: '$', component: () => <SiteFrame>Page</SiteFrame> })
  const history = createMemoryHistory({ initialEntries: [path] })
  const router = createRouter({ routeTree: root.addChildren([page]), history })
  const { unmount } = render(<RouterProvider router={router as never} />)
  await screen.findByText('Page')
  return { router, unmount }
}

const names = (links: readonly HTMLElement[]) => links.map(({ textContent }) => textContent)
const marked = () => names(screen.getAllByRole('link').filter((link) => link.hasAttribute('aria-current')))

// Names come twice because header and footer both link to the page. A closing slash or a query
// doesn't matter, but a deeper path does: /community/someone marks nothing, not even the link to
// /community.
test.each([
  ['/features/', ['Features', 'Features']],
  ['/welcome', ['Home', 'Home']],
  ['/account?tab=characters', ['My account', 'My account']],
  ['/community/someone', []],
])('menus mark the page that is open: %s', async (path, expected) => {
  serve()
  await open(path)
  expect(marked()).toEqual(expected)
})

test('the menu closes with Escape, with a link, and on another page', async () => {
  serve()
  const { router } = await open('/community/a')
  const user = userEvent.setup()
  // Looked up afresh each time, since a change of path replaces the whole header and an element
  // kept from before would be stale.
  const button = () => screen.getByRole('button', { name: 'Menu' })
  const isOpen = () => button().getAttribute('aria-expanded') === 'true'
  await user.click(button())
  expect(isOpen()).toBe(true)
  await user.keyboard('{Escape}')
  expect(isOpen()).toBe(false)

  await user.click(button())
  const menu = within(screen.getByRole('navigation', { name: 'Website' }))
  await user.click(menu.getByRole('link', { name: 'Help' }))
  expect(isOpen()).toBe(false)

  await user.click(button())
  // No link is clicked here, so only the new path can close the menu.
  await act(() => router.navigate({ to: '/community/b' as never }))
  await waitFor(() => expect(isOpen()).toBe(false))
})

test('the footer tells which builds are offered, and asks again on the next page after a failure', async () => {
  // The first answer has status 200 but is a page and no JSON, so it counts as a failure. The
  // second page asks again and shows the commit's first seven characters; the third uses what is
  // remembered, which leaves two requests for three pages.
  const asked = serve(answer('<!doctype html>'), answer(JSON.stringify({ commit })))
  const { unmount } = await open('/help')
  await screen.findByText('Web release unavailable · Android 1.19.0 (code 27)')
  unmount()
  const second = await open('/help')
  await screen.findByText('Web 0123456 · Android 1.19.0 (code 27)')
  second.unmount()
  await open('/help')
  await screen.findByText('Web 0123456 · Android 1.19.0 (code 27)')
  expect(asked).toHaveBeenCalledTimes(2)
})

test('the failure of an older request forgets no newer answer', async () => {
  let fail = () => {}
  vi.stubGlobal('fetch', () => new Promise((_done, refuse) => (fail = () => refuse(new Error('gone')))))
  // The older request has to start before serve replaces fetch, or it would take the good answer
  // and fail would still do nothing.
  const older = loadReleaseIdentity(true)
  const asked = serve(answer(JSON.stringify({ commit })))
  const newer = loadReleaseIdentity(true)
  fail()
  await expect(older).rejects.toThrow('gone')
  // Compares the promises themselves. The older rejection has been awaited by now, so whatever it
  // clears is cleared before this check.
  expect(loadReleaseIdentity()).toBe(newer)
  expect(asked).toHaveBeenCalledTimes(1)
})

test('every picture has a narrow one for phones, but for the phone’s own', () => {
  const shots = Object.keys(productShotAlts) as ProductShotName[]
  const { container } = render(shots.map((name) => <ProductShot key={name} name={name} />))
  const pictures = [...container.querySelectorAll('picture')]
  const withoutNarrow = pictures.filter((picture) => !picture.querySelector('source[srcset$="-phone.webp"]'))
  expect(withoutNarrow.map((picture) => picture.querySelector('img')?.getAttribute('src'))).toEqual([
    '/product/phone-home.webp',
  ])
})
