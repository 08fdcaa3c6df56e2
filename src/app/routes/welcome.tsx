import { createFileRoute } from '@tanstack/react-router'
import { WelcomePage } from '../../site/landing/welcome-page.tsx'

export const Route = createFileRoute('/welcome')({
  head: async () => {
    const { siteStructuredData } = await import('../../site/structured-data.ts')
    return { scripts: [{ type: 'application/ld+json', children: JSON.stringify(siteStructuredData()) }] }
  },
  component: WelcomePage,
})
