import { createRouter, type RouterHistory } from '@tanstack/react-router'
import { routeTree } from './route-tree.gen.ts'
import { parseSearch, stringifySearch } from './route-search.ts'
import { RouteLoadingScreen } from './route-loading-screen.tsx'
import { RouterErrorPage } from './router-error-page.tsx'

/** The page's router. The split view's second one takes over most of its options. */
export function createAppRouter(history?: RouterHistory) {
  return createRouter({
    history,
    routeTree,
    parseSearch,
    stringifySearch,
    // As in `pages`: what has no page there would miss what stands around its screen.
    caseSensitive: true,
    defaultErrorComponent: RouterErrorPage,
    defaultPendingComponent: RouteLoadingScreen,
    defaultPreload: 'intent',
    defaultPendingMs: 180,
    defaultPendingMinMs: 200,
    // Whoever scrolled on a page that the server drew stays there when the scripts take it over.
    scrollRestoration: !history && (() => window.scrollY === 0 || !('drawn' in document.documentElement.dataset)),
    scrollToTopSelectors: ['[data-split-scroll="primary"]'],
  })
}

declare module '@tanstack/react-router' {
  interface Register {
    router: ReturnType<typeof createAppRouter>
  }
}
