import { createMemoryHistory, RouterProvider } from '@tanstack/react-router'
import { renderToString } from 'react-dom/server'
import { createAppRouter } from './router.tsx'

/**
 * The website's first page as it is before anything happens on it: the build puts it into the page that the server gives
 * (`tools/landing-page.ts`), and there the application takes it over, so both have to draw the same.
 */
export async function landingMarkup(): Promise<string> {
  const router = createAppRouter(createMemoryHistory({ initialEntries: ['/welcome'] }))
  await router.load()
  const markup = renderToString(<RouterProvider router={router} />)
  // What belongs into the page's head has its place there already.
  return markup.replace(/^(?:<link[^>]*>|<title>[^<]*<\/title>|<meta[^>]*>)*/, '')
}
