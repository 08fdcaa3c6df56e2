/*
 * Checks that any stored value becomes six usable pins, and that pinning and unpinning keep that
 * number. Lists are compared as a line of destinations, so their order counts too.
 */
import { describe, expect, test } from 'vitest'
import type { DeskRole } from './desk-destinations.ts'
import { normalizeDeskPins, pinDestination, unpinDestination } from './desk-pins.ts'

const destinations = (pins: readonly { destination: string }[]) => pins.map(({ destination }) => destination).join(' ')
const dmPins = normalizeDeskPins([], 'dm')

describe('stored pins', () => {
  // Each bad entry gives way to the default of its own place: for the DM `backup` holds the third
  // place, where `funds` would be. Repeated destinations stay.
  test.each<[string, unknown, DeskRole, string]>([
    ['none', undefined, 'player', 'character bank finances properties journal chat'],
    ['fewer than six', [{ destination: 'quests' }], 'dm', 'quests loot funds market session roll'],
    [
      'one that players may not have',
      [null, 7, { destination: 'backup' }],
      'player',
      destinations(normalizeDeskPins([], 'player')),
    ],
    ['the same for the DM', [null, 7, { destination: 'backup' }], 'dm', 'encounter loot backup market session roll'],
    [
      'more than six',
      Array.from({ length: 8 }, () => ({ destination: 'bank' })),
      'dm',
      'bank bank bank bank bank bank',
    ],
  ])('%s', (_, stored, role, expected) => expect(destinations(normalizeDeskPins(stored, role))).toBe(expected))

  // Labels are trimmed before they are cut, so 40 letters after a space give 32. A blank label and
  // an unknown icon both fall back to those of the screen.
  test.each([
    [
      { label: ` ${'x'.repeat(40)}`, icon: 'dice' },
      { label: 'x'.repeat(32), icon: 'dice' },
    ],
    [
      { label: '   ', icon: 'skull' },
      { label: 'Bank', icon: 'coins' },
    ],
  ])('%j becomes %j', (given, kept) =>
    expect(normalizeDeskPins([{ destination: 'bank', ...given }], 'dm')[0]).toEqual({ destination: 'bank', ...kept }),
  )
})

test('a new pin comes first and the last one goes', () => {
  expect(destinations(pinDestination(dmPins, 'bank', 'dm'))).toBe('bank encounter loot funds market session')
  // `toBe` asks for the same array, not an equal one.
  expect(pinDestination(dmPins, 'loot', 'dm')).toBe(dmPins)
  expect(() => pinDestination(dmPins, 'downtime', 'player')).toThrow('This screen cannot be pinned.')
})

test('a pin that goes is replaced by one that wasn’t there', () => {
  // All the defaults were pinned, so the spare is `bank`, first in the full list.
  expect(destinations(unpinDestination(dmPins, 'loot', 'dm'))).toBe('encounter funds market session roll bank')
  const withBank = pinDestination(dmPins, 'bank', 'dm')
  expect(destinations(unpinDestination(withBank, 'bank', 'dm'))).toBe('encounter loot funds market session roll')
  expect(unpinDestination(dmPins, 'bank', 'dm')).toBe(dmPins)
})
