/*
 * Checks the plain text that is copied of a current problem and of a resolved one: the order of
 * its lines, what is left out when a value is missing, and what is blotted out before anybody can
 * paste it.
 */
import { expect, test } from 'vitest'
import { diagnosticCopyText, resolvedCopyText } from './diagnostic-text.ts'
import { diagnostic } from './testing/full-snapshot.ts'

/**
 * Months count from 0 here, so 11 is December.
 */
const noon = Date.UTC(2026, 11, 19, 12)

test('what is copied of a problem keeps its error code, and nothing secret', () => {
  // 3,900,000 ms are 65 minutes, hence '1h 5m' below. The times that aren't given must read
  // 'unavailable'.
  const problem = diagnostic('Requests', {
    color: 'red',
    state: '',
    symptom: 'ann@example.org could not open room K7MQ2P',
    latestCheckAt: noon,
    durationMs: 3_900_000,
    errorCode: 'STALE_READING',
    suspectedCause: 'token=abc',
  })
  expect(diagnosticCopyText(problem, noon).split('\n')).toEqual([
    'Coinreckoner Field monitor · CRIT · Requests',
    'State: red',
    'Symptom: [email removed] could not open room [code removed]',
    'First occurrence: unavailable · latest check: 2026-12-19T12:00:00.000Z · last success: unavailable',
    'Duration: 1h 5m',
    'Error code: STALE_READING',
    'Suspected cause: token=[removed]',
    'Copied 2026-12-19T12:00:00.000Z',
  ])
  // A code that looks like a room's is still removed.
  expect(diagnosticCopyText({ ...problem, errorCode: 'K7MQ2P' }, noon)).toContain('Error code: [code removed]')
  // 29 seconds are 0.48 of a minute and round down to 0m. `[^]*` also runs across line breaks.
  expect(diagnosticCopyText(diagnostic('Disk', { durationMs: 29_000 }))).toMatch(/ · OK · Disk\n[^]*Duration: 0m\n/)
})

test('what is copied of a problem that is over', () => {
  const item = {
    component: 'Disk',
    resolution: 'recovered',
    startedAt: noon,
    resolvedAt: noon,
    durationMs: 60_000,
  } as const
  // 60,000 ms make one minute.
  const times = 'Started: 2026-12-19T12:00:00.000Z · resolved: 2026-12-19T12:00:00.000Z · lasted 1m'
  expect(resolvedCopyText({ ...item, severity: 'warning' }, noon).split('\n')).toEqual([
    'Coinreckoner Field monitor · resolved WARN · Disk',
    times,
    'Resolution: recovered',
    'Copied 2026-12-19T12:00:00.000Z',
  ])
  // Without a severity the heading has no tag, and without a symptom the detail takes its place.
  expect(resolvedCopyText({ ...item, brief: 'Full' }, noon)).toContain(`resolved · Disk\nDetail: Full\n${times}`)
})
