/*
 * Names the journal's tabs and reads from an address which of them to open and, for diagnostics,
 * which severity to show.
 */
import type { MonitorSeverity } from '#contract/accounts/monitor-snapshot.ts'
import { isSeverity } from '../severity.ts'

export const monitorTabs = {
  history: 'Monitoring logs',
  reports: 'Daily reports',
  task: 'Development task',
  diagnostics: 'Diagnostics',
  registry: 'Log registry & settings',
} as const
export type MonitorTab = keyof typeof monitorTabs

interface MonitorPlace {
  tab?: MonitorTab
  /** The only diagnostics that show. */
  severity?: MonitorSeverity
}

/** Where in the journal an address leads, if it does. */
export function monitorTabFromHash(hash: string): MonitorPlace {
  const name = hash.replace(/^#/, '').replace(/^monitor-/, '')
  // Without a match `severity` is undefined and the name itself must be a tab.
  const [, severity] = /^diagnostics-(.+)$/.exec(name) ?? []
  if (isSeverity(severity)) return { tab: 'diagnostics', severity }
  return isTab(name) ? { tab: name } : {}
}

/**
 * Own keys only, so `#toString` opens nothing.
 */
const isTab = (name: string): name is MonitorTab => Object.hasOwn(monitorTabs, name)
