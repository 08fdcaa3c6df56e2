import { createRouter } from '@tanstack/react-router'
import { routeTree } from './route-tree.gen.ts'
import { RouteLoadingScreen } from './route-loading-screen.tsx'
import { RouterErrorPage } from './router-error-page.tsx'
import { parseSearch, stringifySearch } from './search-texts.ts'

/** What every router of the page has in common, the split view's second one included. */
export const routerOptions = {
  routeTree,
  parseSearch,
  stringifySearch,
  defaultErrorComponent: RouterErrorPage,
  defaultPendingComponent: RouteLoadingScreen,
  defaultPreload: 'intent' as const,
  defaultPendingMs: 180,
  defaultPendingMinMs: 200,
}

export function createAppRouter() {
  return createRouter({
    ...routerOptions,
    scrollRestoration: true,
    scrollToTopSelectors: ['[data-split-scroll="primary"]'],
  })
}

declare module '@tanstack/react-router' {
  interface Register {
    router: ReturnType<typeof createAppRouter>
  }
}
