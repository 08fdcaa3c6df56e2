/*
 * Table-driven checks of the monitor's status word, the severity of a diagnostic, the merging of
 * two snapshots and the tab that a hash opens. One full snapshot, built for a fixed time, is the
 * base for the status and merging cases. Their variants are shallow copies of it, so no case
 * changes what another one sees.
 */
import { expect, test } from 'vitest'
import type { OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { fieldStatus, mergeSnapshots } from './field-status.ts'
import { monitorTabFromHash } from './journal/monitor-tab.ts'
import { diagnosticSeverity } from './severity.ts'
import { diagnostic, fullSnapshot } from './testing/full-snapshot.ts'

/**
 * Months count from zero here, so 11 is December.
 */
const now = Date.UTC(2026, 11, 24)
const snapshot = fullSnapshot(now)
/**
 * Replaces the verdict and leaves `health` alone. That is what `judged(undefined)` falls back on:
 * without a verdict the word is UNVERIFIED in yellow, and the headline comes from `health.status`.
 */
const judged = (overall: OwnerMonitorSnapshot['overall']) => ({ ...snapshot, overall })
const red = { status: 'failure', color: 'red', label: 'The database does not answer', reason: '' } as const

test.each([
  ['nothing yet', undefined, {}, ['CHECKING', 'yellow', 'Checking services…']],
  ['a failed refresh', undefined, { hasFailed: true }, ['UNAVAILABLE', 'yellow', 'Status unavailable']],
  ['a warning', snapshot, {}, ['ATTENTION', 'yellow', 'One allowance is nearly used up']],
  ['a failure', judged(red), {}, ['FAILURE', 'red', 'The database does not answer']],
  ['an old failure', judged(red), { isStale: true }, ['STALE', 'red', 'Snapshot is stale']],
  [
    'an old good state',
    judged({ ...red, status: 'healthy', color: 'green' }),
    { isStale: true },
    ['STALE', 'yellow', 'Snapshot is stale'],
  ],
  ['an older server', judged(undefined), {}, ['UNVERIFIED', 'yellow', 'Services responding']],
])('%s is told in one word', (_, shown, moment, [word, color, headline]) => {
  // `moment` is spread last, so a row names just the flags that differ from false.
  expect(fieldStatus({ snapshot: shown, hasFailed: false, isStale: false, ...moment })).toEqual({
    word,
    color,
    headline,
  })
})

test.each([
  [{ severity: 'info', color: 'red' }, 'info'],
  [{ color: 'green', confirmedFailure: true }, undefined],
  [{ color: 'yellow', confirmedFailure: true, required: false }, 'critical'],
  [{ color: 'yellow', required: false }, 'info'],
  [{ color: 'yellow', coverageLimit: true }, 'info'],
  [{ color: 'yellow' }, 'warning'],
] as const)('%j is %s', (fields, severity) => {
  // The rows fix the precedence: a stated severity beats the colour, green beats a confirmed
  // failure, and a confirmed failure beats `required: false`.
  expect(diagnosticSeverity(diagnostic('Disk', fields))).toBe(severity)
})

test('an answer that was overtaken changes nothing, nor does an older record of the same task', () => {
  const later = { ...snapshot, snapshotId: 42 }
  expect(mergeSnapshots(later, snapshot)).toBe(later)
  expect(mergeSnapshots(snapshot, later)).toBe(later)
  const task = snapshot.developmentStatus?.task
  // Revision 3 has to lie below the fixture's own, or this record would not count as the older
  // one.
  const older = { ...later, developmentStatus: { label: 'Before', task: task && { ...task, revision: 3 } } }
  expect(mergeSnapshots(snapshot, older)).toEqual({ ...older, developmentStatus: snapshot.developmentStatus })
  // Revisions are compared within one task id. Under the id `x` even revision 1 is taken as it
  // comes.
  const other = { ...later, developmentStatus: { label: 'Other', task: task && { ...task, id: 'x', revision: 1 } } }
  expect(mergeSnapshots(snapshot, other)).toBe(other)
})

test.each([
  ['#monitor-diagnostics-warning', { tab: 'diagnostics', severity: 'warning' }],
  ['#monitor-diagnostics', { tab: 'diagnostics' }],
  ['monitor-registry', { tab: 'registry' }],
  ['#history', { tab: 'history' }],
  ['#field-monitor', {}],
  ['#monitor-diagnostics-constructor', {}],
  ['#monitor-constructor', {}],
])('%s opens %j', (hash, place) => expect(monitorTabFromHash(hash)).toEqual(place))
