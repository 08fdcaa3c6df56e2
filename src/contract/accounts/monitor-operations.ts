import { z } from '#model/base/schema.ts'
import { answers, type Operations, reads, takes } from '../operation.ts'
import {
  type DailyMonitorReport,
  day,
  historyInput,
  logEntryInput,
  type MonitoringEntry,
  type MonitorLog,
  monitorLogInput,
  type MonitorSettings,
  monitorSettingsInput,
  reportInput,
  retirementInput,
  taskEventInput,
  widgetSessionInput,
} from './monitor-journal.ts'
import type { OwnerMonitorSnapshot, ServiceHealth } from './monitor-snapshot.ts'

type Done = Record<string, never>

/** How the service is, and what is written down about it. */
export const monitorOperations = {
  'GET monitor': answers<ServiceHealth>(),
  'GET owner/monitor': reads(z.object({ include: z.string().optional() })).answers<OwnerMonitorSnapshot>(),
  /** The session that a phone’s widget keeps for itself: it opens the snapshot and nothing else. */
  'POST owner/monitor/widget-session': takes(widgetSessionInput).answers<{ token?: string }>(),
  'GET owner/monitor/history': reads(historyInput).answers<{ entries: MonitoringEntry[]; next?: number }>(),
  'GET owner/monitor/registry': answers<{ logs: MonitorLog[]; settings: MonitorSettings }>(),
  'POST owner/monitor/registry': takes(monitorLogInput).answers<Done>(),
  'POST owner/monitor/registry/retire': takes(retirementInput).answers<Done>(),
  'POST owner/monitor/registry/reinstate': takes(retirementInput).answers<Done>(),
  'POST owner/monitor/settings': takes(monitorSettingsInput).answers<MonitorSettings>(),
  'POST owner/monitor/task': takes(taskEventInput).answers<Done>(),
  'POST owner/monitor/entry': takes(logEntryInput).answers<Done>(),
  'GET owner/monitor/reports': reads(z.object({ before: day.optional() })).answers<{ reports: DailyMonitorReport[] }>(),
  /** The report of the day before, or that of a given day, made anew. */
  'POST owner/monitor/report': takes(reportInput).answers<DailyMonitorReport>(),
} satisfies Operations
