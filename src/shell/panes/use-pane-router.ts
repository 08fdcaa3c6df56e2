import { type AnyRouter, createMemoryHistory, createRouter, useRouter } from '@tanstack/react-router'
import { useCallback, useEffect, useRef, useState } from 'react'
import { confirmPaneClose } from '../drafts/context-guard.ts'
import { navigateTo } from '../links/navigate-to.ts'
import { writeBeside } from './beside-param.ts'
import { isPanePath, normalizeBesideHref } from './pane-paths.ts'

interface PaneRouter {
  pane: AnyRouter | null
  /** Where the second pane is now. */
  secondaryHref: string | null
  /** Lets the pane go to a path without asking: the user has agreed to lose what is there. */
  agreeTo: (path: string) => void
}

/**
 * The second pane's router, while there is a second pane. The page's address and the pane follow each other: the Back
 * button moves the pane, and links inside the pane show in the address.
 */
export function usePaneRouter(beside: string | null, dm: boolean, remember: (path: string) => void): PaneRouter {
  const main: AnyRouter = useRouter()
  const [pane, setPane] = useState<AnyRouter | null>(null)
  const [secondaryHref, setSecondaryHref] = useState<string | null>(null)
  const agreed = useRef<string | null>(null)

  if ((beside === null) !== (pane === null)) {
    setPane(beside === null ? null : createPaneRouter(main, beside))
    setSecondaryHref(beside)
  }

  useEffect(() => {
    if (!pane || beside === null || normalizeBesideHref(pane.latestLocation.href, dm) === beside) return
    const isAgreed = agreed.current === beside
    agreed.current = null
    const follow = async () => {
      if (isAgreed || (await confirmPaneClose('secondary')))
        navigateTo(pane, beside, { replace: true, ignoreBlocker: true })
      else writeBeside(main, normalizeBesideHref(pane.latestLocation.href, dm) ?? undefined)
    }
    void follow()
  }, [main, pane, beside, dm])

  useEffect(() => {
    if (!pane) return undefined
    let accepted: string = pane.latestLocation.href
    const mirror = () => {
      const { href, pathname } = pane.latestLocation
      if (!isPanePath(pathname)) {
        navigateTo(main, href)
        navigateTo(pane, accepted, { replace: true, ignoreBlocker: true })
        return
      }
      accepted = href
      setSecondaryHref(href)
      const path = normalizeBesideHref(href, dm)
      if (path === null) return
      writeBeside(main, path)
      remember(path)
    }
    return pane.subscribe('onResolved', mirror)
  }, [main, pane, dm, remember])

  const agreeTo = useCallback((path: string) => {
    agreed.current = path
  }, [])
  return { pane, secondaryHref, agreeTo }
}

/** The second pane's own router: the same screens, on a history that the page's address doesn't show. */
function createPaneRouter(main: AnyRouter, href: string): AnyRouter {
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
