import { useLocation } from '@tanstack/react-router'
import { pageTitle } from '#shell/links/page-title.ts'
import { PageHero } from '../site/page-hero.tsx'
import { SiteFrame } from '../site/site-frame.tsx'

/** Holds the place of a page of the website that is still to come. */
export function UnbuiltPage() {
  const href = useLocation({ select: (location) => location.href })
  return (
    <SiteFrame>
      <PageHero kicker="Coinreckoner" title={pageTitle(href, true)}>
        <p className="site-lead">This page isn’t there yet.</p>
      </PageHero>
    </SiteFrame>
  )
}
