/*
 * Pins the exact wording of the monitor's figures, spans, ages and usage explanations, mostly at
 * the edges where a unit, a precision or a message changes.
 */
import { expect, test } from 'vitest'
import { usageUnavailableText } from './plan-usage.tsx'
import { formatElapsed, formatShare, formatUsageAmount, monitorMinutesAgo, ordinal } from './monitor-text.ts'

// Unknown shares must stay apart from a true zero, and tiny ones must not round down to it. A
// share over 100 isn't capped.
test.each([
  [undefined, '—'],
  [NaN, '—'],
  [0, '0%'],
  [0.004, '<0.01%'],
  [0.5, '0.50%'],
  [5.24, '5.2%'],
  [99.6, '100%'],
  [130, '130%'],
])('%s of an allowance reads %s', (percent, text) => expect(formatShare(percent)).toBe(text))

// Whole gigabytes lose their decimals, others keep two. 1234.5 shows that milliseconds are rounded
// before they are grouped.
test.each([
  [undefined, 'bytes', '—'],
  [2_000_000_000, 'bytes', '2 GB'],
  [1_500_000_000, 'bytes', '1.50 GB'],
  [2_500_000, 'bytes', '2.5 MB'],
  [999_000, 'bytes', '999 kB'],
  [1234.5, 'ms', '1,235 ms'],
  [1_000_000, 'count', '1,000,000'],
] as const)('%s %s read %s', (value, unit, text) => expect(formatUsageAmount(value, unit)).toBe(text))

test('days, spans and ages', () => {
  const days = [1, 2, 3, 4, 11, 12, 13, 21, 22, 31]
  expect(days.map(ordinal).join(' ')).toBe('1st 2nd 3rd 4th 11th 12th 13th 21st 22nd 31st')
  // 93,789,999 ms are 93,789 whole seconds: 26 hours take 93,600, and the other 189 make 3m 9s.
  // Hours aren't turned into days.
  expect([93_789_999, -5].map(formatElapsed)).toEqual(['26h 3m 9s', '0h 0m 0s'])
  // A server's clock may be ahead of this one.
  expect([0, 59_999, 120_000, -90_000].map((ago) => monitorMinutesAgo(0, ago))).toEqual([
    'just now',
    'just now',
    '2 min ago',
    'just now',
  ])
})

// The code 'NOT_COLLECTED' has a sentence of its own; 'E5' stands for codes without one, which are
// quoted in brackets.
test.each([
  [undefined, 'Not provided by this server version.'],
  [{ state: 'not-connected' }, 'Not connected · a read-only Cloudflare analytics connection is needed.'],
  [
    { state: 'unavailable', errorCode: 'NOT_COLLECTED' },
    'Unavailable · the first hourly reading has not been collected yet.',
  ],
  [{ state: 'unavailable', errorCode: 'E5' }, 'Unavailable · Cloudflare did not return a usage reading (E5).'],
  [{ state: 'unavailable' }, 'Unavailable · Cloudflare did not return a usage reading.'],
] as const)('usage of %j is explained', (usage, text) => expect(usageUnavailableText(usage)).toBe(text))
