/*
 * Shows the section on bug reports: an introduction for everybody, and below it either the
 * member's reports or, without a user id, a line that asks to sign in. The reports sit in a module
 * of their own behind a dynamic import.
 */
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import { supportAddress } from '#site/site-settings.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import '../account-part.css'

/** Guests have no use for it. */
const MemberReports = lazyPart(async () => (await import('./member-reports.tsx')).MemberReports, 'Loading reports…')

interface BugReportsPanelProps {
  /** Both absent for a guest. */
  userId?: string
  /**
   * Only owner and admin count as administrators here; a moderator gets the same view as a member.
   */
  role?: AccountRole
}

/** What doesn't work, told to those who can mend it, and what they answered. */
export function BugReportsPanel({ userId, role }: BugReportsPanelProps) {
  // A member's tabs lead there by themselves.
  useAddressed(userId === undefined ? 'bug-reports' : undefined)
  // The user id is the key of the reports, so another account mounts them afresh and nothing typed
  // or chosen under the former one stays in their state.
  return (
    <section id="bug-reports" className="account-part">
      <div className="account-part-words">
        <div>
          <p className="caps hint">HELP IMPROVE COINRECKONER</p>
          <h2 className="heading">Bug reports</h2>
        </div>
        <p className="small hint">
          Tell us what went wrong. Reports are private to you, the owner and administrators. Check here for responses;
          email notifications are not sent.
        </p>
        {supportAddress && (
          <p className="small hint">
            Can’t sign in, or want to ask a question instead? Email{' '}
            <a href={`mailto:${supportAddress}`} className="underline wrap-anywhere">
              {supportAddress}
            </a>
            .
          </p>
        )}
      </div>
      {userId === undefined ? (
        <p>Sign in above to report a bug and track its progress.</p>
      ) : (
        <MemberReports key={userId} isAdmin={role === 'owner' || role === 'admin'} />
      )}
    </section>
  )
}
