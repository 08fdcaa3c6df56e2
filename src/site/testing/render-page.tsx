/*
 * Mounts one component in an in-memory router, under a route that matches whatever address the
 * test gives.
 */
import {
  type RouteComponent,
  createMemoryHistory,
  createRootRoute,
  createRoute,
  createRouter,
  RouterProvider,
} from '@tanstack/react-router'
import { render, screen } from '@testing-library/react'

/** Shows a page of the website at an address. */
export async function renderPage(component: RouteComponent, address: string) {
  const root = createRootRoute()
  const page = createRoute({ getParentRoute: () => root, path: '$', component })
  const history = createMemoryHistory({ initialEntries: [address] })
  const router = createRouter({ routeTree: root.addChildren([page]), history })
  render(<RouterProvider router={router as never} />)
  // The router renders asynchronously, so this waits for the page's main heading; a page without
  // exactly one makes the call fail.
  await screen.findByRole('heading', { level: 1 })
  return router
}
