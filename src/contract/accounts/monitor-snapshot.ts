import type { DevelopmentStatus, DeviceReport, MonitoringEntry, MonitorSettings } from './monitor-journal.ts'

/** What the owner’s monitor shows of the service at one moment. */

interface HealthCheck {
  name: string
  /** Anything but `healthy` means that it failed. */
  status: 'healthy' | 'failed'
  durationMs: number
}

export interface ServiceTotals {
  accounts: number
  active5m: number
  active24h: number
  sharedCampaigns: number
  savedMemberships: number
  cloudBackups: number
  characterProfiles: number
  pushDevices: number
  moderation24h: number
  pushConfigured: boolean
}

export interface ServiceHealth {
  status: 'healthy' | 'attention'
  checkedAt: number
  durationMs: number
  checks: HealthCheck[]
  /** Null when the database didn’t answer. */
  stats: ServiceTotals | null
  version?: { id: string; createdAt?: number }
}

export interface GameAnalyticsSnapshot {
  version: 1
  scope: 'current-shared-campaigns'
  asOf: number
  sharedCampaigns: number
  metrics: Record<string, number>
}

/** What somebody else measures, as it was last read. Without data, nothing is shown as zero. */
interface ProviderReading<Data> {
  state: 'ready' | 'not-connected' | 'unavailable'
  errorCode?: string
  checkedAt?: number
  data?: Data | null
}

export type MonitorSeverity = 'critical' | 'warning' | 'info'
export type MonitorColor = 'red' | 'yellow' | 'green'

export interface MonitorDiagnostic {
  component: string
  severity?: MonitorSeverity
  color: MonitorColor
  /** `warning`: a recent problem that isn’t current. */
  state: string
  required: boolean
  /** Nobody measures this component. */
  coverageLimit: boolean
  confirmedFailure: boolean
  symptom: string
  brief?: string
  impact?: string
  action?: string
  firstOccurredAt?: number
  latestCheckAt?: number
  lastSuccessAt?: number
  lastAt?: number
  durationMs?: number
  errorCode?: string
  confirmedCause?: string
  suspectedCause?: string
  /** A later disconnection hasn’t cleared an earlier confirmed failure. */
  retainedFailure?: boolean
}

export interface ResolvedDiagnosticItem {
  component: string
  severity?: MonitorSeverity
  symptom?: string
  brief?: string
  impact?: string
  resolution: 'recovered' | 'retired'
  startedAt: number
  resolvedAt: number
  durationMs: number
}

interface UsageShare {
  value: number
  percent: number | null
}

export interface UsageMetric {
  key: string
  label: string
  level: 'ok' | 'attention' | 'over'
  state: 'ready' | 'unavailable'
  errorCode?: string
  unit: 'bytes' | 'ms' | 'count'
  /** Of what is measured in bytes. */
  current?: UsageShare
  allowance?: number
  /** Of everything else. */
  day?: UsageShare
  week?: UsageShare
  month?: UsageShare
  monthlyAllowance?: number
}

export interface PlanUsage {
  metrics: UsageMetric[]
  windows?: {
    month?: {
      label?: string
      elapsedPercent?: number
      renewalDay?: number
      basis?: 'billing-cycle' | 'month'
    }
  }
  allowancesVerifiedOn: string
}

interface DevelopmentRun {
  id: number | string
  name: string
  url: string
  branch: string
  commit?: string
  status: string
}

export interface DevelopmentEvent {
  id: string
  state: 'ok' | 'active' | 'attention' | 'fail'
  url: string
  text: string
  title?: string
  kind: string
  at: number
}

interface DevelopmentActivity {
  active: DevelopmentRun[]
  openPulls: { number: number; title: string; url: string; draft: boolean }[]
  latestDeployment?: {
    url: string
    commit: string
    conclusion?: string | null
    status: string
    unaudited?: boolean
  } | null
  events?: DevelopmentEvent[]
  scannedRuns?: number
}

/** Half hours, oldest first; null where nobody measured. */
export interface TrafficSeries {
  state: 'ready' | 'unavailable'
  errorCode?: string
  halfHour?: {
    requests: (number | null)[]
    errors: (number | null)[]
    measured: number
    expected: number
  }
}

export interface ResolvedDiagnostics {
  state: 'ready' | 'unavailable'
  errorCode?: string
  items?: ResolvedDiagnosticItem[]
  total?: number
  /** False when not all were looked through. */
  complete?: boolean
}

export interface OwnerMonitorSnapshot {
  /** From 2 on, there is a monitoring journal. */
  schemaVersion: number
  /** Later snapshots have greater ones. */
  snapshotId: number
  checkedAt: number
  account: { name: string; email: string }
  overall?: {
    status: 'healthy' | 'attention' | 'failure' | 'unverified'
    color: MonitorColor
    label: string
    reason: string
  }
  health: ServiceHealth
  analytics: ProviderReading<GameAnalyticsSnapshot>
  traffic: ProviderReading<{ requests: number; errors: number }>
  usage?: ProviderReading<PlanUsage>
  series?: TrafficSeries
  recentlyResolved?: ResolvedDiagnostics
  diagnostics?: MonitorDiagnostic[]
  development: ProviderReading<DevelopmentActivity>
  /** The sources that the website was built from. */
  release: { data: { commit: string } | null }
  developmentStatus?: DevelopmentStatus
  settings?: MonitorSettings
  /** The latest scheduled collection. */
  monitoring?: { outcome: string; summary: string; scheduledAt: number; collectedAt: number }
  recentEntries?: MonitoringEntry[]
  dailyReport?: { summary: string; timezone: string; generatedAt: number }
  devices?: DeviceReport[]
}
