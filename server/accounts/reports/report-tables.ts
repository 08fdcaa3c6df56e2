import type { BugArea, BugPriority, BugStatus } from '#contract/bug-reports.ts'

/** Tables of the server’s database. */
export interface ReportTables {
  /** What somebody reported as broken. It stays, without a name, when its account is deleted. */
  bugReport: {
    id: string
    userId: string | null
    /** Tells a repeated request of an account from a new report. */
    requestKey: string
    createdAt: number
    updatedAt: number
    /** Counts every update by an administrator. */
    revision: number
    status: BugStatus
    priority: BugPriority
    area: BugArea
    title: string
    description: string
    steps: string
    expected: string
    /** As JSON. */
    diagnostics: string
    response: string
  }
  /** A report as each update left it. */
  bugReportUpdate: {
    reportId: string
    revision: number
    createdAt: number
    status: BugStatus
    priority: BugPriority
    response: string
  }
}
