import type { MonitorColor, OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'

/** What the monitor answers with: one word, its colour and a line. */
export interface FieldStatus {
  word: string
  color: MonitorColor
  headline: string
}

interface Moment {
  snapshot: OwnerMonitorSnapshot | undefined
  /** The last try brought nothing. */
  hasFailed: boolean
  isStale: boolean
}

const words = {
  healthy: 'HEALTHY',
  attention: 'ATTENTION',
  failure: 'FAILURE',
  unverified: 'UNVERIFIED',
} as const

function fieldStatusWord({ snapshot, hasFailed, isStale }: Moment): string {
  if (!snapshot) return hasFailed ? 'UNAVAILABLE' : 'CHECKING'
  if (isStale) return 'STALE'
  const { status, color } = snapshot.overall ?? {}
  if (status && Object.hasOwn(words, status)) return words[status]
  if (color === 'red') return 'FAILURE'
  return color === 'green' ? 'HEALTHY' : 'UNVERIFIED'
}

export function fieldStatus(moment: Moment): FieldStatus {
  const color = moment.snapshot?.overall?.color ?? 'yellow'
  return {
    word: fieldStatusWord(moment),
    // A failure stays one while nobody can say that it is over.
    color: moment.isStale && color !== 'red' ? 'yellow' : color,
    headline: headlineOf(moment),
  }
}

function headlineOf({ snapshot, hasFailed, isStale }: Moment): string {
  if (!snapshot) return hasFailed ? 'Status unavailable' : 'Checking services…'
  if (isStale) return 'Snapshot is stale'
  if (snapshot.overall) return snapshot.overall.label
  return snapshot.health.status === 'healthy' ? 'Services responding' : 'Service needs attention'
}

/** What is shown after an answer: answers may overtake each other, and the task's records come from another place. */
export function mergeSnapshots(
  shown: OwnerMonitorSnapshot | undefined,
  next: OwnerMonitorSnapshot,
): OwnerMonitorSnapshot {
  if (!shown) return next
  if (shown.snapshotId && next.snapshotId && shown.snapshotId > next.snapshotId) return shown
  const [before, after] = [shown.developmentStatus?.task, next.developmentStatus?.task]
  const isOlderTask = before?.id === after?.id && (before?.revision ?? 0) > (after?.revision ?? 0)
  return isOlderTask ? { ...next, developmentStatus: shown.developmentStatus } : next
}
