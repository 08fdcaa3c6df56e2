/*
 * Covers both sides of 10,000,000 bytes, from where the decimal is dropped.
 */
import { expect, test } from 'vitest'
import { formatMegabytes } from './megabytes.ts'

test.each([
  [300_000, '0.3 MB'],
  [9_990_000, '10.0 MB'],
  [12_345_678, '12 MB'],
])('%i bytes are %s', (bytes, text) => expect(formatMegabytes(bytes)).toBe(text))
