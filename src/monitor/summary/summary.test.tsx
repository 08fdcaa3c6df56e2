/*
 * Tests the summary as the owner reads it, through roles, names and text, and the chart's geometry
 * directly through sparklinePoints. Most tests draw a full snapshot at a fixed time and replace
 * only the fields they are about. One test stands in for the browser's clipboard to drive the copy
 * button through both of its outcomes.
 */
import { screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import type { OwnerMonitorSnapshot } from '#contract/accounts/monitor-snapshot.ts'
import { openPanel } from '#account/testing/open-panel.tsx'
import { diagnostic, fullSnapshot } from '../testing/full-snapshot.ts'
import { FieldMonitorSummary } from './field-monitor-summary.tsx'
import { sparklinePoints } from './traffic-sparkline.tsx'

/**
 * Months count from 0 here, so 11 is December. A fixed time keeps spans and shares the same on
 * every run.
 */
const now = Date.UTC(2026, 11, 24)

/**
 * The given fields are spread last, so an explicit undefined also removes a field from the full
 * snapshot; the test of missing data relies on that.
 */
const open = (fields: Partial<OwnerMonitorSnapshot> = {}) =>
  openPanel(<FieldMonitorSummary data={{ ...fullSnapshot(now), ...fields }} now={now} />, () => ({}))
/**
 * Finds a part by its heading, so this also checks that the heading names the region.
 */
const part = (name: string) => screen.getByRole('region', { name })

test('the most pressing and longest problems come first, and the rest is counted', async () => {
  // The minutes are out of order on purpose, so the expected order can only come from sorting.
  const critical = [3, 9, 1, 7, 5, 2, 8].map((minutes) =>
    diagnostic(`C${minutes}`, { color: 'red', durationMs: minutes * 60_000, firstOccurredAt: now }),
  )
  // A duration of 1e9 ms is over 11 days, longer than any critical one, and the warnings are
  // passed first. They still have to come last, since severity outranks duration.
  const warnings = ['W1', 'W2'].map((name) => diagnostic(name, { color: 'yellow', durationMs: 1e9 }))
  await open({ diagnostics: [...warnings, ...critical] })
  const links = within(screen.getByRole('navigation')).getAllByRole('link')
  expect(links.map((link) => link.textContent)).toEqual(['7 critical', '2 warning', '0 info'])
  expect(links[1]?.getAttribute('href')).toBe('/account#monitor-diagnostics-warning')
  const listed = within(part('Needs attention')).getAllByRole('listitem')
  // Five of the seven critical problems fit. C2, C1 and both warnings are left, which makes the '4
  // more' below.
  expect(listed.map((item) => /C\d/.exec(item.textContent)?.[0])).toEqual(['C9', 'C8', 'C7', 'C5', 'C3'])
  expect(part('Needs attention').textContent).toContain('4 more in Diagnostics.')
})

test('what nobody measured is said, and never a nought', async () => {
  await open({ diagnostics: [], series: undefined, recentlyResolved: undefined, usage: undefined })
  expect(part('Needs attention').textContent).toContain('Nothing needs attention.')
  screen.getByText('Traffic chart needs a server update.')
  screen.getByText('Recovery times need a server update.')
  screen.getByText('Plan usage unavailable; details below.')
})

test('a day with gaps, five problems that ended, and allowances within their cycle', async () => {
  await open()
  screen.getByRole('img', { name: /requests and \d+ errors in 45 of 48 half-hour readings\.$/ })
  expect(part('Recently resolved').textContent).toContain(
    '3 more resolved in the last 24 hours. The scan was bounded, so the list may be incomplete.',
  )
  const meter = screen.getByRole('meter', { name: 'Database rows written 84% used' })
  // The mark stands at the elapsed share of the cycle, apart from the 84% used.
  expect(meter.querySelector('b')?.style.left).toBe('45%')
  // Storage isn't read against the billing cycle, so its meter has no mark.
  expect(screen.getByRole('meter', { name: /storage/ }).querySelector('b')).toBeNull()
  expect(part('Plan usage').textContent).toContain('CPU timeUnavailable (STALE_READING)')
})

test('a refused clipboard is gone around, and told only when nothing was copied', async () => {
  await open()
  // The refusal pushes the button onto its other way of copying, through a copy event.
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('Not allowed'))
  const copied: string[] = []
  const clipboardData = { setData: (_: string, text: string) => copied.push(text) }
  // Reports success only while exactly one text has been copied. The first press makes the length
  // 1 and succeeds; the second makes it 2, so the same call reports failure and the blocked
  // message follows.
  const copyOnce = () =>
    document.dispatchEvent(Object.assign(new Event('copy'), { clipboardData })) && copied.length === 1
  Object.assign(document, { execCommand: copyOnce })
  // hidden lets the query find the button while its problem is still folded.
  const copy = () =>
    userEvent.click(screen.getByRole('button', { name: 'Copy diagnostics: Website files', hidden: true }))
  await copy()
  await screen.findByText('Copied a summary without emails, tokens or join codes.')
  expect(copied).toEqual([expect.stringMatching(/^Coinreckoner Field monitor · CRIT · Website files\n/)])
  await copy()
  await screen.findByText('Copy was blocked by the browser. Select the text above instead.')
})

test('a chart leaves its gaps empty, and noughts lie on its lower edge', () => {
  // Five values over 240 lie 60 apart. The greatest, 4, lands at 40 − 38 = 2, and 1 at 40 − 9.5 =
  // 30.5. The two gaps in a row leave no empty run behind.
  expect(sparklinePoints([1, 4, null, null, 2], 240, 40)).toEqual({
    runs: ['0,30.5 60,2', '240,21'],
    max: 4,
    measured: 3,
  })
  // With nothing but noughts the scale falls back to 1, so the points lie at 40 instead of
  // becoming NaN.
  expect(sparklinePoints([0, 0], 240, 40).runs).toEqual(['0,40 240,40'])
  expect(sparklinePoints([null], 240, 40)).toEqual({ runs: [], max: undefined, measured: 0 })
})
