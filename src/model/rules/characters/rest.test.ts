/*
 * Pins down the arithmetic of damage, healing and rests on plain objects, with no campaign table.
 * The rest test runs both kinds on one worn-out sheet, so it also relies on applyRest leaving its
 * input unchanged.
 */
import { expect, test } from 'vitest'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { afterDamage, afterHealing } from './hit-points.ts'
import { applyRest } from './rest.ts'

// First row: 3 of the 7 damage use up the temporary points, and the other 4 take hp from 10 to 6.
test.each([
  ['temporary hit points go first', { hp: 10, tempHp: 3 }, 7, { hp: 6, tempHp: 0 }],
  ['and may take all of it', { hp: 10, tempHp: 3 }, 2, { hp: 10, tempHp: 1 }],
  ['nobody falls below nothing', { hp: 10, tempHp: 3 }, 99, { hp: 0, tempHp: 0 }],
])('%s', (_, health, amount, left) => {
  expect(afterDamage({ ...health, maxHp: 10 }, amount)).toEqual(left)
})

test('healing ends at the maximum', () => {
  expect(afterHealing({ hp: 6, tempHp: 0, maxHp: 10 }, 20)).toEqual({ hp: 10 })
})

test('a rest brings back what is due, and leaves the rest to the players', () => {
  // Each starts at 1 of 3, so a 3 below means recovered and a 1 means untouched.
  const resource = (name: string, recovery: 'short' | 'long' | 'manual') => ({ name, recovery, max: 3, current: 1 })
  const tired = {
    ...blankCharacterSheet(),
    hp: 2,
    maxHp: 20,
    tempHp: 4,
    deathSuccesses: 1,
    deathFailures: 2,
    conditions: 'Poisoned',
    slots: [{ level: 1, max: 4, used: 3 }],
    resources: [resource('Ki', 'short'), resource('Rage', 'long'), resource('Wand', 'manual')],
  }
  const counts = ({ resources }: Pick<typeof tired, 'resources'>) => resources.map(({ current }) => current)
  expect(counts(applyRest(tired, 'short'))).toEqual([3, 1, 1])
  const rested = applyRest(tired, 'long')
  expect(counts(rested)).toEqual([3, 3, 1])
  // Temporary hit points and conditions are listed because a long rest must keep them.
  expect(rested).toMatchObject({ hp: 20, tempHp: 4, deathSuccesses: 0, deathFailures: 0, conditions: 'Poisoned' })
  expect(rested.slots).toEqual([{ level: 1, max: 4, used: 0 }])
})
