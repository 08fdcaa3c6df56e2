/*
 * Draws the foot of the website: its name and motto, a way to reach support, links to the pages,
 * and a line about the builds on offer. A contact or outside link that the site settings do not
 * give is left out together with its markup. The line takes the state of the web build from
 * `useReleaseIdentity` and the Android version from the settings.
 */
import { AppLink } from '#shell/links/app-link.tsx'
import { type ReleaseIdentityState, useReleaseIdentity } from './release-identity.ts'
import { BrandLink, SiteLink } from './site-links.tsx'
import { accountPage, firstPage, openAppLabel, siteNavigation } from './site-navigation.ts'
import { androidRelease, socialPage, supportAddress } from './site-settings.ts'

export interface SiteFooterProps {
  /** A sheet of paper, or dark like the board. */
  tone: 'paper' | 'ink'
}

export function SiteFooter({ tone }: SiteFooterProps) {
  // “ink” reaches the stylesheet as “dark”, so a rule for `data-tone` has to use that word.
  return (
    <footer className="site-foot" data-tone={tone === 'paper' ? 'paper' : 'dark'}>
      <div className="site-foot-brand">
        <BrandLink>
          <strong>Coinreckoner</strong>
        </BrandLink>
        <p className="site-motto">Keep the books. Tell the story.</p>
        <p className="small">
          A companion for your tabletop adventures. DMs need an account. Players can join as guests with a current
          session invitation.
        </p>
        {supportAddress && (
          <p className="small">
            <span className="hint">Contact &amp; support</span>{' '}
            <a href={`mailto:${supportAddress}`}>{supportAddress}</a>
          </p>
        )}
      </div>
      <nav aria-label="Website footer">
        <ul>
          {[firstPage, ...siteNavigation, accountPage].map((page) => (
            <li key={page.path}>
              <SiteLink page={page} />
            </li>
          ))}
          <li>
            <AppLink href="/">{openAppLabel}</AppLink>
          </li>
          {androidRelease && <OutsideLink href={androidRelease.historyUrl}>GitHub releases</OutsideLink>}
          {socialPage && <OutsideLink href={socialPage}>Instagram</OutsideLink>}
        </ul>
      </nav>
      <ReleaseLine />
    </footer>
  )
}

/**
 * Brings its own list item, so it belongs directly inside a list.
 */
function OutsideLink({ href, children }: { href: string; children: string }) {
  return (
    <li>
      <a href={href}>
        {children} <span className="arrow arrow--out">↗</span>
      </a>
    </li>
  )
}

/** Which builds are offered. The downloads page has the rest about them. */
function ReleaseLine() {
  const { state } = useReleaseIdentity()
  const details = '/downloads#release-details'
  // Holds no text where the settings name no Android release; `??` below then puts an empty string
  // there, so that “undefined” is not printed.
  const android = androidRelease && ` · Android ${androidRelease.version} (code ${androidRelease.versionCode})`
  const line = `Web ${buildText(state)}${android ?? ''}`
  return (
    <p className="site-release small">
      <AppLink href={details}>{line}</AppLink>
      <AppLink href={details}>Release details and verification</AppLink>
    </p>
  )
}

function buildText(state: ReleaseIdentityState): string {
  if (state.status === 'loading') return 'checking…'
  // `identity` is read only once the state is ready; whatever is neither loading nor ready ends as
  // unavailable.
  return state.status === 'ready' ? state.identity.commit.slice(0, 7) : 'release unavailable'
}
