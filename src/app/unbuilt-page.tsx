import { useLocation } from '@tanstack/react-router'
import { AppLink } from '#shell/links/app-link.tsx'
import { homePath } from '#shell/links/app-paths.ts'
import { pageTitle } from '#shell/links/page-title.ts'

/** Holds the place of a page of the website that is still to come. */
export function UnbuiltPage() {
  const href = useLocation({ select: (location) => location.href })
  return (
    <main className="mx-auto grid max-w-2xl justify-items-start gap-4 px-4 py-8">
      <h1 className="title">{pageTitle(href, true)}</h1>
      <p>This page isn’t there yet.</p>
      <AppLink href={homePath} className="link">
        Home
      </AppLink>
    </main>
  )
}
