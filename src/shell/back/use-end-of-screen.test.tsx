/*
 * Renders frames that call `useEndOfScreen` in real routers with an in-memory history and watches
 * a mocked `close`. One test takes the frame away while the address stays, the other swaps frames
 * through a navigation whose loader is held open by hand.
 */
import {
  createMemoryHistory,
  createRootRoute,
  createRoute,
  createRouter,
  Outlet,
  RouterProvider,
  useLocation,
} from '@tanstack/react-router'
import { act, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { useEndOfScreen } from './use-end-of-screen.ts'

test('what is open when its frame leaves for the gate closes, though somebody came from another screen', async () => {
  const close = vi.fn()
  const Frame = () => {
    useEndOfScreen(close)
    return useLocation().pathname
  }
  let shut = () => {}
  const Gate = () => {
    const [isShut, setShut] = useState(false)
    // Handed out at each render, so that the test can take the frame away from outside the tree.
    shut = () => setShut(true)
    return isShut ? 'Sign in' : <Frame />
  }
  const root = createRootRoute({ component: Gate })
  const routes = ['/', '/next'].map((path) => createRoute({ getParentRoute: () => root, path }))
  const router = createRouter({ routeTree: root.addChildren(routes), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />)
  await screen.findByText('/')
  await act(() => router.navigate({ to: '/next' } as never))
  await screen.findByText('/next')
  // The move from / to /next has called `close` already, as the frame stayed mounted meanwhile.
  // Left uncleared, that call would satisfy the assertion by itself.
  close.mockClear()
  act(shut)
  expect(close).toHaveBeenCalled()
})

test('what is opened while the next screen loads stays when that comes, and closes when somebody goes back', async () => {
  const close = vi.fn()
  const Frame = ({ words }: { words: string }) => {
    useEndOfScreen(close)
    return words
  }
  const root = createRootRoute({ component: Outlet })
  let arrive = () => {}
  const routes = [
    createRoute({ getParentRoute: () => root, path: '/', component: () => <Frame words="Here" /> }),
    createRoute({
      getParentRoute: () => root,
      path: '/next',
      // Pending until `arrive` is called: the address is /next by then, while the frame of / still
      // stands.
      loader: () => new Promise<void>((done) => (arrive = done)),
      component: () => <Frame words="There" />,
    }),
  ]
  const router = createRouter({ routeTree: root.addChildren(routes), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />)
  await screen.findByText('Here')
  await act(async () => void router.navigate({ to: '/next' } as never))
  // From here on, the old frame's unmounting must not close anything: it has noted /next, but the
  // router's resolved location is still /.
  close.mockClear()
  arrive()
  await screen.findByText('There')
  expect(close).not.toHaveBeenCalled()
  act(() => router.history.back())
  await screen.findByText('Here')
  expect(close).toHaveBeenCalled()
})
