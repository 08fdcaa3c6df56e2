import { type AnyRouter, createMemoryHistory, createRouter } from '@tanstack/react-router'

/** The second pane's own router: the same screens, on a history that the page's address doesn't show. */
export function createPaneRouter(main: AnyRouter, href: string): AnyRouter {
  const page = window as { __TSR_ROUTER__?: unknown }
  const known = page.__TSR_ROUTER__
  const { routeTree, parseSearch, stringifySearch } = main.options
  const { defaultErrorComponent, defaultPendingComponent, defaultPendingMs, defaultPendingMinMs } = main.options
  const pane = createRouter({
    routeTree,
    parseSearch,
    stringifySearch,
    defaultErrorComponent,
    defaultPendingComponent,
    defaultPendingMs,
    defaultPendingMinMs,
    history: createMemoryHistory({ initialEntries: [href] }),
    scrollToTopSelectors: ['[data-split-scroll="secondary"]'],
  })
  // The development tools find the page's router there.
  page.__TSR_ROUTER__ = known
  return pane
}
