/*
 * Joins the report form to the inbox through one counter: each sent report raises it, and the
 * inbox receives it as `refresh`.
 */
import { useState } from 'react'
import { BugReportForm } from './bug-report-form.tsx'
import { BugReportInbox } from './bug-report-inbox.tsx'
import './bug-reports.css'

export function MemberReports({ isAdmin }: { isAdmin: boolean }) {
  const [sent, setSent] = useState(0)
  return (
    <div className="grid gap-6">
      <BugReportForm onSent={() => setSent((count) => count + 1)} />
      <BugReportInbox admin={isAdmin} refresh={sent} />
    </div>
  )
}
