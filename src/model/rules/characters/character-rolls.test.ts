/*
 * Checks how a roll request becomes a logged roll and how a purse's log is read back in pages. A
 * shared sheet and roller feed one helper, which lays each case's request over a valid default, so
 * a case names only what differs.
 */
import { describe, expect, test } from 'vitest'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import type { CharacterRoll, RollRequest } from '../../records/characters/character-roll.ts'
import { purse } from '../../testing/campaign.ts'
import { rollForCharacter, rollLogPage, rollsOf } from './character-rolls.ts'

/**
 * STR 16 is what gives the +3 in the expected formulas.
 */
const sheet = { ...blankCharacterSheet(), name: 'Ana', scores: { ...blankCharacterSheet().scores, str: 16 } }
const roller = {
  purse: purse({ sheetRevision: 4 }),
  sheet,
  actor: 'Kim',
  source: 'device',
  manualAllowed: true,
} as const
/**
 * The default revision 4 matches the purse's sheetRevision; any other is refused before dice are
 * rolled. The constant random source makes results repeatable.
 */
const roll = (request: Partial<RollRequest>, manualAllowed = true) =>
  rollForCharacter(
    { requestKey: 'key-of-sixteen-or-more', revision: 4, kind: 'ability', key: 'str', ...request },
    { ...roller, manualAllowed, random: () => 6 },
  )

describe('a roll from a sheet', () => {
  // The fixed 6 lands as 7 on a d20 and as 1 on a d6: 7 + 3 = 10, and 1 + 1 + 1 = 3. A typed total
  // is kept as entered, even below zero.
  test.each<[string, Partial<RollRequest>, Partial<CharacterRoll>]>([
    ['a check', {}, { label: 'STR check', formula: '1d20+3', dice: [7], total: 10, mode: 'normal', source: 'device' }],
    [
      'an own formula',
      { kind: 'custom', formula: '2d6+1' },
      { label: 'Custom roll', dice: [1, 1], total: 3, typed: true },
    ],
    [
      'dice on the table',
      { manual: true, total: -3 },
      { formula: '1d20+3', dice: [], total: -3, mode: 'manual', source: 'manual' },
    ],
  ])('%s', (_, request, outcome) => {
    expect(roll(request)).toMatchObject({ characterId: 'ana', character: 'Ana', actor: 'Kim', ...outcome })
  })

  test.each<[Partial<RollRequest>, string]>([
    [{ revision: 3 }, 'Reload your character before rolling.'],
    [{ manual: true }, 'Enter a whole-number manual total.'],
    [{ kind: 'custom', manual: true, total: 5, formula: 'a lot' }, 'Use a dice formula'],
    [{ kind: 'attack', key: '0' }, 'Choose a valid roll.'],
  ])('%o is refused: %s', (request, sentence) => expect(() => roll(request)).toThrow(sentence))

  test('typed totals are the DM’s to allow', () => {
    expect(() => roll({ manual: true, total: 5 }, false)).toThrow('The DM has disabled manual rolls')
  })
})

test('a log is read page by page, and skips what can’t be read', () => {
  // A fresh roll has no seq or at, and without both the log's schema would drop it.
  const kept = { ...roll({}), at: 0 }
  const rolls = Array.from({ length: 120 }, (_, index) => ({ ...kept, seq: index + 1 }))
  const log = rollsOf(purse({ rolls: ['junk', { id: 'half a roll' }, ...rolls] }))
  const seqs = (before?: number) => {
    const { rolls: page, more } = rollLogPage(log, before)
    return [page[0]?.seq, page.at(-1)?.seq, more]
  }
  // Pages hold 50 rolls, newest first, and `before` is exclusive: 71 starts at 70. Before 21 only
  // 20 remain, so nothing more follows.
  expect([seqs(), seqs(71), seqs(21)]).toEqual([
    [120, 71, true],
    [70, 21, true],
    [20, 1, false],
  ])
})
