import { createRootRoute, HeadContent, Outlet, rootRouteId } from '@tanstack/react-router'
import { notFoundHead, pageHeadAt } from '#contract/page-heads.ts'
import styles from '../../ui/styles.css?url'
import { NotFoundPage } from '../not-found-page.tsx'

export const Route = createRootRoute({
  head: ({ matches }) => {
    const { title, description, robots } = headOf(matches)
    return {
      meta: [
        { charSet: 'utf-8' },
        { name: 'viewport', content: 'width=device-width, initial-scale=1, viewport-fit=cover' },
        { title },
        { name: 'description', content: description },
        ...(robots ? [{ name: 'robots', content: robots }] : []),
        { name: 'theme-color', content: '#10182c' },
      ],
      links: [
        { rel: 'icon', href: '/favicon.svg', type: 'image/svg+xml' },
        { rel: 'stylesheet', href: styles },
      ],
    }
  },
  notFoundComponent: NotFoundPage,
  component: RootDocument,
})

/** Where only this route matched, no page has the address. */
function headOf(matches: readonly { routeId: string; pathname: string }[]) {
  const page = matches.at(-1)
  return (page && page.routeId !== rootRouteId && pageHeadAt(page.pathname)) || notFoundHead
}

function RootDocument() {
  return (
    <html lang="en">
      <head>
        <HeadContent />
      </head>
      <body>
        <Outlet />
      </body>
    </html>
  )
}
