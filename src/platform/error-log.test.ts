/*
 * Runs the error log against a stubbed storage, address and clock, each set up anew before every
 * test. `isFull` makes writing throw while reading goes on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { readClientErrors, recordClientError } from './error-log.ts'

const kept = new Map<string, string>()
let isFull = false

beforeEach(() => {
  kept.clear()
  isFull = false
  vi.useFakeTimers()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => {
      if (isFull) throw new DOMException('Full', 'QuotaExceededError')
      kept.set(key, value)
    },
  })
  vi.stubGlobal('location', new URL('https://play.example/party?section=funds#secret'))
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})

const record = (message: string) => recordClientError({ message, source: 'error' })

test('a repetition within five seconds is the same error, the log keeps the newest twenty', () => {
  record('A')
  // The repetition isn't stored, so the five seconds still run from the first `A`: one more
  // millisecond makes 5000, and a new entry.
  vi.advanceTimersByTime(4999)
  record('A')
  expect(readClientErrors()).toHaveLength(1)
  vi.advanceTimersByTime(1)
  record('A')
  expect(readClientErrors()).toHaveLength(2)
  // Two `A` and twenty `B` make 22; the cut to twenty drops both `A`.
  for (let count = 1; count <= 20; count += 1) record(`B${count}`)
  expect(readClientErrors().map(({ message }) => message)).toEqual(
    Array.from({ length: 20 }, (_, index) => `B${20 - index}`),
  )
})

test('it tells the page without what its address carries, and long texts in part', () => {
  const entry = recordClientError({ message: 'x'.repeat(600), stack: 'y'.repeat(5000), source: 'rejection' })
  expect(entry).toMatchObject({ href: 'https://play.example/party', message: 'x'.repeat(500), stack: 'y'.repeat(4000) })
})

test('neither a full storage nor an unreadable log stops it', () => {
  // The unreadable log counts as empty and is overwritten. Once storage is full, `B` is still
  // returned, but the log stays as it was.
  kept.set('velto.reports.v1', '{')
  record('A')
  isFull = true
  expect(record('B').message).toBe('B')
  expect(readClientErrors().map(({ message }) => message)).toEqual(['A'])
})
