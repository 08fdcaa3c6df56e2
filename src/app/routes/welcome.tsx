import { createFileRoute } from '@tanstack/react-router'
import { WelcomePage } from '#site/landing/welcome-page.tsx'
import { siteStructuredData } from '#site/structured-data.ts'

export const Route = createFileRoute('/welcome')({
  // Small enough to be there from the start: the page would wait for it.
  head: () => ({ scripts: [{ type: 'application/ld+json', children: JSON.stringify(siteStructuredData()) }] }),
  component: WelcomePage,
})
