import type { MonitorLog } from '#contract/accounts/monitor-journal.ts'
import type { MonitorSeverity } from '#contract/accounts/monitor-snapshot.ts'
import type { Flag } from '../database/schema.ts'

/** Tables of the server’s database. */
export interface MonitorTables {
  /** Numbers that only grow, also across servers. */
  monitorCounter: { name: 'snapshot' | 'entry' | 'roomsCountedAt'; value: number }
  /** What all servers answered in one minute. Without a row, none ran. */
  monitorMinute: { startsAt: number; requests: number; errors: number }
  /** When a component last was as it should be. */
  monitorCheck: { component: string; succeededAt: number }
  monitorProblem: {
    id: string
    component: string
    severity: MonitorSeverity
    symptom: string
    impact: string
    action: string
    startedAt: number
    /** Null while it lasts. */
    resolvedAt: number | null
  }
  monitorEntry: {
    sequence: number
    id: string
    source: string
    observedAt: number
    collectedAt: number
    outcome: string
    /** Attests that the source was checked. */
    coverage: Flag
    summary: string
    /** In small letters, as searches compare it: the embedded database knows those of English only. */
    plainSummary: string
    /** What else belongs to it, as JSON. */
    details: string
  }
  /** Logs that the owner registered; the others stand in the code. */
  monitorLog: Pick<MonitorLog, 'id' | 'name' | 'description' | 'mode' | 'expectedMs' | 'revision'> & {
    createdAt: number
  }
  monitorRetirement: {
    logId: string
    retiredAt: number
    retiredBy: string | null
    reason: string
    reinstatedAt: number | null
    reinstatedBy: string | null
  }
  /** A single row, as JSON. */
  monitorSettings: { place: number; settings: string }
  /** A development task as each event left it, as JSON. */
  monitorTaskEvent: {
    sequence: number
    taskId: string
    revision: number
    eventId: string
    /** The hash of what the event came with: sent again, it is no other event. */
    sent: string
    at: number
    expectedUntil: number | null
    task: string
  }
  monitorReport: {
    day: string
    timezone: string
    startsAt: number
    endsAt: number
    /** The last entry that it may know, and the last one that concerns it. */
    sequence: number
    latestSequence: number
    /** How often making it anew failed, and when and why last. */
    failures: number
    failedAt: number
    failure: string
    report: string
  }
  /** What opens the snapshot for a phone’s widget, by the hash of its token. */
  widgetSession: { hash: string; userId: string; expiresAt: number }
}
