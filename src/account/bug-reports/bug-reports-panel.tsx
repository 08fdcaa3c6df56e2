import { useState } from 'react'
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import { BugReportForm } from './bug-report-form.tsx'
import { BugReportInbox } from './bug-report-inbox.tsx'
import '../account-part.css'
import './bug-reports.css'

interface BugReportsPanelProps {
  /** Both absent for a guest. */
  userId?: string
  role?: AccountRole
  /** Where questions go that are no bug reports; the site may have none. */
  supportAddress?: string
}

/** What doesn't work, told to those who can mend it, and what they answered. */
export function BugReportsPanel({ userId, role, supportAddress }: BugReportsPanelProps) {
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

function MemberReports({ isAdmin }: { isAdmin: boolean }) {
  const [sent, setSent] = useState(0)
  return (
    <div className="grid gap-6">
      <BugReportForm onSent={() => setSent((count) => count + 1)} />
      <BugReportInbox admin={isAdmin} refresh={sent} />
    </div>
  )
}
