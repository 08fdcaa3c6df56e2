/*
 * Checks which tab an address opens and when a later navigation may change it. A small component
 * shows the current tab as the text of a button, whose click switches to the room, and openHub
 * mounts it behind an in-memory router.
 */
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { parseSearch, stringifySearch } from '#app/route-search.ts'
import { useHubTab } from './use-hub-tab.ts'

function Hub() {
  const [tab, setTab] = useHubTab()
  return <button onClick={() => setTab('room')}>{tab}</button>
}

async function openHub(address: string) {
  const rootRoute = createRootRoute()
  const share = createRoute({ getParentRoute: () => rootRoute, path: '/share', component: Hub })
  const history = createMemoryHistory({ initialEntries: [address] })
  // The app's own search parser and serializer are used, so that the addresses are read the way
  // the app reads them.
  const router = createRouter({ routeTree: rootRoute.addChildren([share]), history, parseSearch, stringifySearch })
  await router.load()
  render(<RouterProvider router={router as never} />)
  return (href: string) => act(() => router.navigate({ href }))
}
const shown = () => screen.getByRole('button').textContent

// An invitation outranks the named tab, and chat=1 does too. Another chat value or an unknown tab
// falls back to the room.
test.each([
  ['/share', 'room'],
  ['/share?tab=notifications', 'notifications'],
  ['/share?tab=notifications&join=K7MQ2P', 'room'],
  ['/share?chat=1&tab=notifications', 'chat'],
  ['/share?chat=2', 'room'],
  ['/share?tab=cellar', 'room'],
])('%s opens %s', async (address, tab) => {
  await openHub(address)
  expect(shown()).toBe(tab)
})

test('a link opens its tab each time, and nothing else takes the user away from another one', async () => {
  const follow = await openHub('/share?chat=1')
  await userEvent.click(screen.getByRole('button'))
  // Compared with the opening address only beside is new, so the room tab that the user picked
  // stays.
  await follow('/share?chat=1&beside=%2Fparty')
  expect(shown()).toBe('room')
  // Following the identical address once more counts as opening the link again, which brings the
  // chat back.
  await follow('/share?chat=1&beside=%2Fparty')
  expect(shown()).toBe('chat')
})
