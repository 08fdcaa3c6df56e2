/*
 * Tells the visitor that an address leads nowhere, and offers a link to the home page.
 */
import { AppLink } from '#shell/links/app-link.tsx'
import { homePath } from '#shell/links/app-paths.ts'

export function NotFoundPage() {
  return (
    <main className="mx-auto grid max-w-2xl gap-4 px-4 py-8">
      <h1 className="title">Page not found</h1>
      <p>Nothing in Coinreckoner has this address.</p>
      <AppLink href={homePath} className="link">
        Home
      </AppLink>
    </main>
  )
}
