/*
 * Feeds sequences of simulated key presses to the key reader and checks where the last one leads.
 * Each case gets a fresh reader, so no half-typed sequence carries over.
 */
import { expect, test } from 'vitest'
import { createKeyReader } from './key-reader.ts'
import { shortcuts } from './shortcuts.ts'

interface Press {
  key: string
  code?: string
  /**
   * Milliseconds since the previous press, 100 unless given. A second key after 1400 still
   * completes "G M", after 2000 it comes too late.
   */
  after?: number
  shiftKey?: boolean
}

/** What the last of these presses opens or leads to. */
function outcome(presses: readonly Press[]): string | undefined {
  const read = createKeyReader()
  let timeStamp = 5000
  // Overwritten by each press, so a shortcut completed earlier does not count. In "g x m" the x
  // clears the remembered g, and the m stands alone.
  let last
  for (const { key, code, after = 100, shiftKey = false } of presses) {
    timeStamp += after
    last = read({ key, code, shiftKey, timeStamp } as KeyboardEvent, shortcuts(true))
  }
  return last?.opens ?? last?.href
}

test.each([
  ['/ searches', [{ key: '/' }], 'search'],
  ['/ needs Shift on German keyboards', [{ key: '/', shiftKey: true }], 'search'],
  ['? needs Shift on most keyboards', [{ key: '?', shiftKey: true }], 'shortcuts'],
  ['g m', [{ key: 'g' }, { key: 'm', after: 1400 }], '/maps'],
  ['G M with Caps Lock', [{ key: 'G' }, { key: 'M' }], '/maps'],
  [
    'g m on an Arabic keyboard',
    [
      { key: 'ل', code: 'KeyG' },
      { key: 'ة', code: 'KeyM' },
    ],
    '/maps',
  ],
  ['g, a pause, m', [{ key: 'g' }, { key: 'm', after: 2000 }], undefined],
  ['g /', [{ key: 'g' }, { key: '/' }], undefined],
  ['g x m', [{ key: 'g' }, { key: 'x' }, { key: 'm' }], undefined],
  ['g, then Shift and m', [{ key: 'g' }, { key: 'M', shiftKey: true }], undefined],
  ['m alone', [{ key: 'm' }], undefined],
])('%s', (_, presses, expected) => expect(outcome(presses)).toBe(expected))
