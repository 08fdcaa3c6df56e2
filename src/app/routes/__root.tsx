import { createRootRoute, lazyRouteComponent, Outlet, rootRouteId } from '@tanstack/react-router'
import { notFoundHead, pageHeadAt } from '#contract/pages.ts'
import { Suspense } from 'react'
import { keepBesideParam } from '#shell/panes/beside-param.ts'
import { usePaneSide } from '#shell/panes/pane-side.ts'
import { androidRelease } from '#site/site-settings.ts'
import { RootDocument } from '../root-document.tsx'

export const Route = createRootRoute({
  head: ({ matches }) => {
    const { title, description, robots } = headOf(matches)
    // What is the same on every page stands in index.html.
    return {
      meta: [
        { title },
        { name: 'description', content: description },
        ...(robots ? [{ name: 'robots', content: robots }] : []),
      ],
    }
  },
  notFoundComponent: lazyRouteComponent(() => import('#site/not-found-page.tsx'), 'NotFoundPage'),
  search: { middlewares: [keepBesideParam] },
  component: RootPage,
})

/** Whoever has a second pane has loaded it; the website does without. */
const PreviewGuard = lazyRouteComponent(() => import('#shell/preview/preview-guard.tsx'), 'PreviewGuard')

/** The second pane stands inside the page that the first one has. */
function RootPage() {
  if (usePaneSide() !== 'secondary') return <RootDocument />
  return (
    <Suspense>
      <PreviewGuard>
        <Outlet />
      </PreviewGuard>
    </Suspense>
  )
}

/** Where only this route matched, no page has the address. */
function headOf(matches: readonly { routeId: string; pathname: string }[]) {
  const page = matches.at(-1)
  return (page && page.routeId !== rootRouteId && pageHeadAt(page.pathname, Boolean(androidRelease))) || notFoundHead
}
