/*
 * Pins down dice rolling from the raw random draw up to the rolls a character sheet offers. A
 * scripted random source replaces the real one, so results can be stated exactly; once its values
 * run out it gives 0, which rolls a 1. Formula texts are first checked for how they parse, then
 * rolled, and at the end a sample sheet shows which formula each kind of roll yields.
 */
import { expect, test, vi } from 'vitest'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { rollDie } from './roll-die.ts'
import { parseDiceFormula, rollFormula } from './roll-formula.ts'
import { sheetRollFormula } from './sheet-roll-formula.ts'

/** The random source draws these, one after another. */
const draws = (...values: number[]) => vi.fn(() => values.shift() ?? 0)

// For six sides, 2^32 leaves a remainder of 4, so draws from 4294967292 up are thrown away. The
// first two are, and the third gives 5 % 6 + 1 = 6.
test('every face comes up equally often', () => {
  const random = draws(4_294_967_292, 4_294_967_295, 5)
  expect(rollDie(6, random)).toBe(6)
  expect(random).toHaveBeenCalledTimes(3)
})

test.each([
  ['12', { count: 0, sides: 0, modifier: 12 }],
  ['d20', { count: 1, sides: 20, modifier: 0 }],
  ['2D6 + 3', { count: 2, sides: 6, modifier: 3 }],
  // As a Japanese keyboard writes it, and as sheets print it.
  ['１ｄ２０＋５', { count: 1, sides: 20, modifier: 5 }],
  ['1d20 \u2212 1', { count: 1, sides: 20, modifier: -1 }],
  // As German, Russian, Polish and Finnish players write it.
  ['2W6+3', { count: 2, sides: 6, modifier: 3 }],
  ['2к6+3', { count: 2, sides: 6, modifier: 3 }],
  ['1 k 20', { count: 1, sides: 20, modifier: 0 }],
  ['T20-1', { count: 1, sides: 20, modifier: -1 }],
  ['2D6 plus 3.', { count: 2, sides: 6, modifier: 3 }],
  ['40d1000-1000', { count: 40, sides: 1000, modifier: -1000 }],
])('%s reads as a formula', (text, parts) => expect(parseDiceFormula(text)).toEqual(parts))

// The message tells the two refusals apart: a text that doesn't read as one kind of dice, or one
// that does but exceeds a limit. "1001" gets the first, since a flat number stops at 1000.
test.each([
  ['1001', 'Use a dice formula'],
  ['1d20+1d4', 'Use a dice formula'],
  ['1d20 plus 1d4', 'Use a dice formula'],
  ['1d6 2', 'Use a dice formula'],
  ['K9', 'Use a dice formula'],
  ['0d6', 'Use 1–40 dice'],
  ['41d6', 'Use 1–40 dice'],
  ['100d100', 'Use 1–40 dice'],
  ['1d1', 'Use 1–40 dice'],
  ['1d20+1001', 'Use 1–40 dice'],
])('%s is refused', (text, sentence) => expect(() => parseDiceFormula(text)).toThrow(sentence))

// Draws 3 and 16 become the faces 4 and 17, so the totals are 17 + 5 and 4 + 5. The last case is
// refused before a die is rolled.
test('advantage keeps the higher of two, and applies to a single d20', () => {
  expect(rollFormula('1d20+5', draws(3, 16), 'advantage')).toMatchObject({ dice: [4, 17], total: 22 })
  expect(rollFormula('1d20+5', draws(3, 16), 'disadvantage').total).toBe(9)
  expect(rollFormula('7', draws())).toMatchObject({ dice: [], total: 7 })
  expect(() => rollFormula('2d20', draws(), 'advantage')).toThrow('apply to a single d20')
})

const blank = blankCharacterSheet()
/**
 * Strength 16 gives +3 and dexterity 8 gives -1; Perception gets 2 × 2 + 1 = 5 from its training.
 */
const sheet = {
  ...blank,
  proficiency: 2,
  scores: { ...blank.scores, str: 16, dex: 8 },
  skills: { Perception: { rank: 2, extra: 1 } },
  attacks: ['1d4+3', '1W8 \u2212 1 Stich', '1d8+3 plus 1d6 fire', '1d8 plus Str', '1d8 minus 1 piercing.'].map(
    (damage, index) => ({
      name: `Blade ${index}`,
      bonus: 5,
      damage,
      notes: '',
    }),
  ),
}

test.each([
  ['ability', 'str', 'STR check', '1d20+3'],
  ['initiative', '', 'Initiative', '1d20-1'],
  ['skill', 'Perception', 'Perception', '1d20+5'],
  ['skill', 'Persuasion', 'Persuasion', '1d20+0'],
  ['death', 'anything', 'Death saving throw', '1d20'],
  ['damage', '0', 'Blade 0 damage', '1d4+3'],
  ['damage', '1', 'Blade 1 damage', '1d8-1'],
  // Half of it would be a wrong result.
  ['damage', '2', 'Blade 2 damage', '1d8+3 plus 1d6 fire'],
  ['damage', '3', 'Blade 3 damage', '1d8 plus Str'],
  ['damage', '4', 'Blade 4 damage', '1d8-1'],
])('the roll for %s %s', (kind, key, label, formula) =>
  expect(sheetRollFormula(sheet, kind, key)).toEqual({ label, formula }),
)

// The five attacks end at index 4, so "5" is just past them. "constructor" is a name that plain
// objects inherit, which a careless lookup would find.
test.each([
  ['attack', '5'],
  ['attack', '0.5'],
  ['ability', 'luck'],
  ['skill', 'constructor'],
  ['save', 'Cooking'],
])('%s %s is no roll', (kind, key) => expect(() => sheetRollFormula(sheet, kind, key)).toThrow('Choose a valid roll.'))
