/*
 * Gives the shapes in which the monitoring records are exchanged, and the schemas that check what
 * a page sends about them. Links, comparisons and freshness are parts of an entry, while a daily
 * report gathers entries, tasks and log coverage for one day. The interfaces hold at compile time
 * only; the schemas further down run on real input, trim most of its text and carry the sentences
 * that refuse it. The list of task states serves both sides, and the time zone rule of the
 * settings is used again for reports.
 */
import { z } from '#model/base/schema.ts'
import { counter } from '#model/records/fields.ts'
import type { MonitorColor } from './monitor-snapshot.ts'

/** What is written down about the service: entries of logs, development tasks and the reports of each day. */

export interface MonitorLink {
  label: string
  url: string
}

export interface MeasurementComparison {
  key: string
  label: string
  previous: number | null
  current: number | null
  change: number | null
  /** Null where the earlier value is 0 or missing. */
  percent: number | null
  kind: string
  unit: string
  windowMs?: number
  reason?: string
}

/** How old the reading of a source was when an entry was collected. */
export interface SourceFreshness {
  state?: string
  checkedAt?: number
  errorCode?: string
}

export interface MonitoringEntry {
  id: string
  /** Later entries have greater ones. */
  sequence: number
  /** The id of its log. */
  source: string
  observedAt: number
  collectedAt: number
  outcome?: string
  summary: string
  evidence: MonitorLink[]
  sources?: Record<string, SourceFreshness>
  comparisons?: MeasurementComparison[]
}

/**
 * Shared by both kinds of span in a log: the one in `retired` adds a reason, those in
 * `retirements` add who ended them and when, but have no reason.
 */
interface Retirement {
  retiredAt: number
  retiredBy: { name: string }
}

export interface MonitorLog {
  id: string
  name: string
  description: string
  /** A scheduled outside source, or explicit events. */
  mode: 'external' | 'event'
  /** 0 for events. */
  expectedMs: number
  lastSuccessAt?: number
  /** Maintained in the server’s code: it can’t be retired. */
  builtin: boolean
  revision: number
  retired?: Retirement & { reason: string }
  /** Earlier spans. */
  retirements: (Retirement & { reinstatedAt: number; reinstatedBy: { name: string } })[]
}

/**
 * Both `TaskState` and the check in `taskEventInput` come from this list, so a new state is added
 * here alone. Without `as const` the type would widen to any string.
 */
const taskStates = [
  'queued',
  'active',
  'testing',
  'deploying',
  'paused',
  'blocked',
  'completed',
  'failed',
  'idle',
] as const
export type TaskState = (typeof taskStates)[number]

/**
 * `timings` has keys for five of the nine states: queued, completed, failed and idle have none, so
 * a `TaskState` must be narrowed before it is used as a key there.
 */
export interface DevelopmentTask {
  id: string
  revision: number
  title: string
  objective: string
  phase: string
  state: TaskState
  progress: string
  blocker: string
  nextAction: string
  /** Whether it is still current. */
  active: boolean
  startedAt: number
  completedAt?: number
  progressAt?: number
  heartbeatAt?: number
  /** Recorded time by kind, in milliseconds. */
  timings: Record<'active' | 'testing' | 'deploying' | 'paused' | 'blocked', number>
  unobservedMs: number
  links: MonitorLink[]
}

export interface TaskWarning {
  message: string
  blocker: string
  nextAction: string
}

export interface DevelopmentStatus {
  label: string
  task?: DevelopmentTask
  warning?: TaskWarning
}

export interface DeviceReport {
  id: string
  version: string
  snapshotId: number
  lastReportedAt: number
  delivery: string
}

export interface UnresolvedObservation {
  component: string
  color: MonitorColor
  coverageLimit: boolean
  state: string
  symptom: string
  action: string
  latestCheckAt: number
  entryId: string
}

export interface LogCoverage {
  id: string
  name: string
  /** How many that day. */
  entries: number
  /** Empty when nothing is missing. */
  gap: string
  mode: MonitorLog['mode']
  lastObservationAt?: number
  /**
   * The end is optional here, unlike in a log's `retirements`, so that one list can also hold a
   * span that hasn't ended.
   */
  retiredSpans: { retiredAt: number; reinstatedAt?: number }[]
}

export interface RetiredSpan {
  id: string
  name: string
  retiredAt: number
  retiredBy?: { name: string }
  reason?: string
  reinstatedAt?: number
  reinstatedBy?: { name: string }
}

export interface ReportedTask {
  /**
   * `blocker` and `nextAction` aren't picked, so a report carries them only inside `warning`. One
   * total stands in for the separate `timings`.
   */
  task: Pick<
    DevelopmentTask,
    'id' | 'title' | 'state' | 'phase' | 'progress' | 'objective' | 'progressAt' | 'heartbeatAt' | 'links'
  > & { totalElapsedMs: number }
  warning?: TaskWarning
}

export interface DailyMonitorReport {
  id: string
  /** A calendar day of its time zone, such as 2026-12-24. */
  day: string
  timezone: string
  summary: string
  generatedAt: number
  /** It is out of date, and the server no longer tries to make it anew. */
  refreshStopped?: { at: number; attempts: number; error: string }
  summarized?: { note: string; sections: Record<string, { shown: number; total: number }> }
  recommendations: string[]
  gaps: string[]
  unresolved?: UnresolvedObservation[]
  cloudflareUsage?: { available: number; readings: number; latest?: { observedAt: number }; lines: string[] }
  trends?: {
    scheduledAt: number
    collectedAt?: number
    recovered?: boolean
    comparisons: MeasurementComparison[]
  }[]
  development?: ReportedTask[]
  retiredLogs?: RetiredSpan[]
  coverage?: LogCoverage[]
  evidence?: MonitoringEntry[]
  correlations?: { entry: string; related: string[]; statement: string }[]
}

/**
 * In milliseconds, 604,800,000. It caps the thresholds and also a log's `expectedMs`.
 */
const week = 7 * 24 * 60 * 60_000
const threshold = z.int().min(60_000, 'A threshold is at least one minute.').max(week, 'A threshold is at most a week.')

/**
 * The hour needs two digits: 07:30 passes, 7:30 and 24:00 don't. The three thresholds share one
 * rule, with both ends included.
 */
export const monitorSettingsInput = z.object({
  timezone: z
    .string()
    .trim()
    .min(1, 'Enter a report time zone.')
    .max(100)
    .refine(isTimeZone, 'This time zone is unknown. Use a name such as Europe/Berlin.'),
  reportTime: z.string().regex(/^(?:[01]\d|2[0-3]):[0-5]\d$/, 'Enter the report time as hours and minutes.'),
  heartbeatMs: threshold,
  progressMs: threshold,
  deviceFreshMs: threshold,
})
export type MonitorSettings = z.output<typeof monitorSettingsInput>

/**
 * True for a named zone that this runtime knows. Europe/Berlin passes; +02:00 fails either way,
 * because the constructor throws or because the pattern finds the sign.
 */
function isTimeZone(name: string): boolean {
  try {
    // The formatter isn't kept: building it is the test, since an unknown zone throws a
    // RangeError.
    new Intl.DateTimeFormat('en', { timeZone: name })
    // An offset such as +02:00 is no place, and knows nothing of clocks that change.
    return !/^[+-]/.test(name)
  } catch {
    return false
  }
}

const eventId = z.string().min(1).max(150)
/**
 * Milliseconds since 1970, up to the last moment that a JavaScript `Date` can hold; one more would
 * give an invalid date.
 */
const time = z.int().min(0).max(8_640_000_000_000_000)

/**
 * `builtin` and the retirements can't be set this way, because `z.object` drops keys that it
 * doesn't name. The ID isn't trimmed, so a space before it is refused.
 */
export const monitorLogInput = z.object({
  id: z
    .string()
    .max(100)
    .regex(
      /^[a-z][a-z0-9-]*$/,
      'A log’s ID is a lower-case letter, followed by lower-case letters, digits and hyphens.',
    ),
  name: z.string().trim().min(1, 'Enter a name.').max(160),
  description: z.string().trim().min(1, 'Enter the purpose and source.').max(1000),
  mode: z.enum(['external', 'event']),
  expectedMs: z.int().min(0).max(week),
})

/**
 * The reason must be sent but may be empty, also after trimming.
 */
export const retirementInput = z.object({
  id: z.string().max(100),
  revision: counter,
  eventId,
  reason: z.string().trim().max(500),
})

/**
 * Phase, progress, blocker and next action may be empty texts, but none may be left out.
 * `expectedUntil` must be sent too, as null when there is no such time.
 */
export const taskEventInput = z.object({
  id: z.string().trim().min(1, 'Enter a task identifier.').max(120),
  revision: counter,
  eventId,
  title: z.string().trim().min(1, 'Enter a title.').max(160),
  objective: z.string().trim().min(1, 'Enter an objective.').max(600),
  phase: z.string().trim().max(160),
  state: z.enum(taskStates),
  progress: z.string().trim().max(1000),
  blocker: z.string().trim().max(600),
  nextAction: z.string().trim().max(600),
  expectedUntil: time.nullable(),
})

export const logEntryInput = z.object({
  source: z.string().max(100),
  id: z.string().trim().min(1, 'Enter an entry ID.').max(150),
  summary: z.string().trim().min(1, 'Enter an explanation.').max(4000),
  observedAt: time,
  /** Attests that the source was checked. */
  coverage: z.boolean(),
  outcome: z.string().trim().min(1).max(60),
})

/**
 * Checks the shape, not the calendar. Single digits such as 2026-1-5 are refused.
 */
export const day = z.string().regex(/^\d{4}-\d{2}-\d{2}$/, 'Name a day such as 2026-12-24.')

/**
 * Either a day with its time zone, or nothing at all. The second choice has to be strict: a plain
 * object would drop unknown keys, so a day without a zone, or a misspelt one, would pass as the
 * empty request.
 */
export const reportInput = z.union([
  z.object({ day, timezone: monitorSettingsInput.shape.timezone }),
  z.strictObject({}),
])

/**
 * `before` may come as text: "120" becomes 120, while an empty text becomes 0 and is refused. Left
 * out, it stays undefined.
 */
export const historyInput = z.object({
  q: z.string().trim().max(500).default(''),
  source: z.string().trim().max(100).default(''),
  /** What the page before ended with. */
  before: z.coerce.number().int().min(1).optional(),
})

/**
 * Limits the length and nothing else; an empty or unknown token gets past this check.
 */
const widgetToken = z.string().max(200)

/**
 * `action` decides which token field counts: optional when creating, required when revoking.
 */
export const widgetSessionInput = z.discriminatedUnion('action', [
  z.object({ action: z.literal('create'), previousToken: widgetToken.optional() }),
  z.object({ action: z.literal('revoke'), token: widgetToken }),
])
