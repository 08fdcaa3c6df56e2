/*
 * Sums up one round of component checks in two ways, without reading or keeping anything:
 * overallOf gives a status with its colour, label and reason, and healthOf a shorter record of a
 * few named components.
 */
import type { OwnerMonitorSnapshot, ServiceHealth } from '#contract/accounts/monitor-snapshot.ts'
import type { Checked } from './components.ts'

type Overall = NonNullable<OwnerMonitorSnapshot['overall']>

/** The service as a whole: as its worst required component is now. */
export function overallOf({ components }: Checked): Overall {
  const troubled = components.filter(({ required, fault }) => required && fault)
  // A critical fault outweighs milder ones: with one of each, the status is red and the label
  // names only the critical component, while the reason tells of both.
  const failing = troubled.filter(({ fault }) => fault?.severity === 'critical')
  const reason = troubled.map(({ name, fault }) => `${name}: ${fault?.symptom}`).join(' ')
  const names = (some: typeof troubled) => some.map(({ name }) => name).join(', ')
  if (failing.length > 0) return { status: 'failure', color: 'red', label: `Failing: ${names(failing)}`, reason }
  if (troubled.length > 0)
    return { status: 'attention', color: 'yellow', label: `Needs attention: ${names(troubled)}`, reason }
  return {
    status: 'healthy',
    color: 'green',
    label: 'All services work',
    reason: 'Every required component passed its latest check.',
  }
}

/**
 * Compared letter by letter with the components’ names. At least one has to be found, as Math.max
 * of nothing is -Infinity.
 */
const shownChecks = ['Database', 'Website files']

/** The same for whoever administers accounts. */
export function healthOf({ components, totals }: Checked, checkedAt: number): ServiceHealth {
  const shown = components.filter(({ name }) => shownChecks.includes(name))
  return {
    status: shown.some(({ fault }) => fault) ? 'attention' : 'healthy',
    checkedAt,
    durationMs: Math.max(...shown.map(({ durationMs }) => durationMs)),
    checks: shown.map(({ name, fault, durationMs }) => ({ name, status: fault ? 'failed' : 'healthy', durationMs })),
    stats: totals,
  }
}
