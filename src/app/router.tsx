import { createRouter } from '@tanstack/react-router'
import { routeTree } from './route-tree.gen.ts'
import { RouteLoadingScreen } from './route-loading-screen.tsx'
import { RouterErrorPage } from './router-error-page.tsx'

export function createAppRouter() {
  return createRouter({
    routeTree,
    scrollRestoration: true,
    defaultErrorComponent: RouterErrorPage,
    defaultPendingComponent: RouteLoadingScreen,
    defaultPendingMs: 180,
    defaultPendingMinMs: 200,
  })
}

declare module '@tanstack/react-router' {
  interface Register {
    router: ReturnType<typeof createAppRouter>
  }
}
