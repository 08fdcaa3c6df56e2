/*
 * Draws the account page for a visitor without a session: the sign-in card, an aside that tells
 * what an account is good for and leads guests to `/share`, and the bug reports below. The props
 * pass straight on to the card, and `returning` alone is read here as well, to decide whether the
 * reports are drawn.
 */
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { PagePart } from './page-part.tsx'
import { SignInCard, type SignInCardProps } from './sign-in-card.tsx'

/**
 * The dynamic import keeps the panel's code out of this module's static imports, and a page with
 * `returning` set doesn't render it at all.
 */
const BugReportsPanel = lazyPart(async () => (await import('./bug-reports/bug-reports-panel.tsx')).BugReportsPanel, '')

/** What the page has for somebody who isn't signed in. */
export function SignedOut(props: SignInCardProps) {
  return (
    <div className="account-enter">
      <SignInCard {...props} />
      <aside className="account-aside">
        <NavigationEmblem icon="users" size={64} />
        <h2 className="heading">
          Same party.
          <br />
          Less getting set up.
        </h2>
        <p>
          Save your place in shared campaigns. Keep private cloud backups. Reuse character profiles without carrying
          money between worlds.
        </p>
        <p className="hint">Signing in does not upload any campaign automatically. Your PDFs stay on your device.</p>
        <ArrowLink href="/share">Join a session as guest</ArrowLink>
      </aside>
      {/* The member's own reports are still in the page. */}
      {props.returning === undefined && (
        <section id="account-support" className="account-help">
          <PagePart>
            <BugReportsPanel />
          </PagePart>
        </section>
      )}
    </div>
  )
}
