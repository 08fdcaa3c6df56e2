import { AppLink } from '#shell/links/app-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { PageHero } from './page-hero.tsx'
import { SiteFrame } from './site-frame.tsx'
import { openAppLabel } from './site-navigation.ts'

/** Stands where no page has the address. */
export function NotFoundPage() {
  const ways = [
    { href: '/welcome', label: 'Home' },
    { href: '/help', label: 'Help' },
    { href: '/', label: openAppLabel },
  ]
  return (
    <SiteFrame>
      <PageHero kicker="Page not found" title="This page wandered off">
        <p className="site-lead">The link may be old or mistyped.</p>
        <nav aria-label="Where to go next" className="site-actions">
          {ways.map(({ href, label }, index) => (
            <AppLink key={href} href={href} className={buttonClass(index === 0 ? 'primary' : 'secondary')}>
              {label}
            </AppLink>
          ))}
        </nav>
      </PageHero>
    </SiteFrame>
  )
}
