/*
 * Checks which group, label and texts a difference between two sheets leads to. Each row names
 * only the fields that differ, for the current and the submitted sheet, and both are laid over the
 * same blank sheet. The last column holds the group, the label and the texts before and after.
 */
import { expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { compareImportedSheet } from './compare-imported-sheet.ts'

const sheet = blankCharacterSheet()
/**
 * The description, formula and source are empty, and the expected text of a new spell leaves them
 * out.
 */
const spell = (name: string) => ({ name, level: 1, prepared: true, description: '', formula: '', source: '' })
/**
 * Attacks made here share one name. In the "twins" row the name can't tell them apart, so the
 * whole list is expected as a single change.
 */
const attack = (bonus: number) => ({ name: 'Dagger', bonus, damage: '1d4', notes: '' })
const [a, b] = [spell('A'), spell('B')]

test.each<[string, Partial<CharacterSheet>, Partial<CharacterSheet>, string[]]>([
  ['money and goods', {}, { coins: { ...sheet.coins, gp: 9 }, equipment: [] }, []],
  ['a number', { maxHp: 9 }, { maxHp: 12 }, ['Combat', 'Max Hp', '9', '12']],
  ['an ability', {}, { scores: { ...sheet.scores, str: 18 } }, ['Abilities and training', 'Scores: STR', '10', '18']],
  ['the order alone', { spells: [a, b] }, { spells: [b, a] }, ['Spells', 'Spells: order', 'A → B', 'B → A']],
  [
    'something new',
    { spells: [a] },
    { spells: [a, b] },
    ['Spells', 'Spells: B', 'Not present', 'B · Level: 1 · Prepared: Yes'],
  ],
  [
    'twins',
    { attacks: [attack(1), attack(2)] },
    { attacks: [attack(1)] },
    [
      'Combat',
      'Attacks',
      'Dagger · Bonus: 1 · Damage: 1d4\nDagger · Bonus: 2 · Damage: 1d4',
      'Dagger · Bonus: 1 · Damage: 1d4',
    ],
  ],
  [
    'slots',
    {},
    { slots: [{ level: 2, max: 3, used: 0 }] },
    ['Spells', 'Slots: Level 2', 'Not present', 'Level: 2 · Max: 3 · Used: 0'],
  ],
  [
    'training',
    {},
    { saves: { ...sheet.saves, dex: { rank: 1, extra: 2 } } },
    ['Abilities and training', 'Saves: DEX', 'Untrained', 'Proficient, +2'],
  ],
  ['a picture', { portrait: '/art/elf.webp' }, {}, ['Identity', 'Portrait', 'Current portrait', 'No portrait']],
  ['an empty text', { notes: 'Owes Ben' }, {}, ['Details', 'Notes', 'Owes Ben', '—']],
])('%s of a submitted sheet', (_, current, submitted, [name, label, ...texts]) => {
  // An empty last column leaves `name` undefined, which stands for no groups at all. Otherwise
  // exactly one group with one change must come out, so a further difference fails the row too.
  const [before, after] = texts
  expect(compareImportedSheet({ ...sheet, ...current }, { ...sheet, ...submitted })).toEqual(
    name ? [{ name, changes: [{ label, before, after }] }] : [],
  )
})
