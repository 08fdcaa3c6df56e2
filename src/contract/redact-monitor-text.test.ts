/*
 * Runs a table of texts through `redactMonitorText` and compares each whole result, so what must
 * stay is checked too.
 */
import { expect, test } from 'vitest'
import { redactMonitorText } from './redact-monitor-text.ts'

// The second row depends on the order of rules: `Bearer` goes first, then `authorization` takes
// the word left.
test.each([
  ['Ask ann.lee@example.org about it', 'Ask [email removed] about it'],
  ['authorization: Bearer abc.def', 'authorization=[removed] [removed]'],
  ['cookie=abc', 'cookie=[removed]'],
  ['see https://a.example/b?token=1#x now', 'see https://a.example/b now'],
  ['room AB12CD is gone', 'room [code removed] is gone'],
  ['room-storage', 'room[code removed]'],
  ['AB12CD', '[code removed]'],
  ['a'.repeat(30), '[removed]'],
  ['2026-12-19T15:12:03.000Z', '2026-12-19T15:12:03.000Z'],
  [undefined, ''],
])('%s becomes %s', (text, redacted) => expect(redactMonitorText(text)).toBe(redacted))
