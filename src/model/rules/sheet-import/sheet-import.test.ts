/*
 * Checks the three ways into a sheet reading (form fields, running text and JSON), then how two
 * readings are combined and how a modifier is worked out. The samples are small but mix awkward
 * spellings, so one expectation often covers several rules at once. Most use toMatchObject, which
 * ignores properties that aren't named but still compares arrays by their full length.
 */
import { describe, expect, test } from 'vitest'
import { combineSheetReadings } from './combine-sheet-readings.ts'
import { modifierText } from './modifier-text.ts'
import { sheetFromFormFields } from './sheet-from-form-fields.ts'
import { sheetFromJson } from './sheet-from-json.ts'
import { sheetFieldsFromText } from './sheet-from-text.ts'

test('a form is read whatever its fields are called', () => {
  // "Eq Name10" stands before "Eq Name2" on purpose: the expected order, Torch and then Rope,
  // follows the number and neither the object's order nor the alphabet. "Off" in a coin field has
  // to count as 0, and 12.7 is cut to 12.
  const reading = sheetFromFormFields({
    'Character Name': ' Ana \u00a0Flint ',
    ClassLevel: 'Rogue 3',
    STR: 8,
    'HP Max': '21',
    HPCurrent: '12',
    'Wpn Name': 'Dagger',
    'Wpn1 AtkBonus': '+5',
    'Wpn1 Damage': '1d4+3',
    'Eq Name10': 'Rope',
    'Eq Name2': 'Torch',
    'Eq Qty2': '5',
    CP: 'Off',
    GP: 12.7,
    Features: 'x'.repeat(5000),
  })
  expect(reading).toMatchObject({
    name: 'Ana Flint',
    hitPoints: '12 / 21',
    attacks: 'Dagger · +5 · 1d4+3',
    equipment: 'Torch × 5\nRope',
    coins: { cp: 0, gp: 12 },
  })
  expect(reading?.features).toHaveLength(4000)
  // Ability scores alone don't make a character.
  expect(sheetFromFormFields({ STR: 8, DEX: 9 })).toBeUndefined()
})

describe('a page’s text', () => {
  test('is read by its labels', () => {
    // The maximum is given twice, as 18 and in "12/20", and the later search wins. The minus of
    // Dexterity isn't a hyphen, and the coins stand under "Spells", since they are found anywhere.
    const page = `Character Name: Hemi
Class & Level
Cleric 2
STR 16 (+3)
Dexterity: 8 (−1)
Wisdom 14
Hit Point Maximum 18
HP 12/20
Stealth: -1
Equipment:
Rope
Iron pot
Spells
15 gp`
    expect(sheetFieldsFromText(page)).toMatchObject({
      name: 'Hemi',
      classLevel: 'Cleric 2',
      abilities: { str: { score: '16', modifier: '+3' }, dex: { score: '8', modifier: '-1' } },
      hitPoints: '12 / 20',
      skills: [{ name: 'Stealth', bonus: '-1' }],
      equipment: 'Rope\nIron pot',
      coins: { gp: 15 },
    })
  })

  test('of an empty sheet is no character', () =>
    expect(sheetFieldsFromText('Name\nClass & Level\nRace\nBackground')).toBeUndefined())
})

// Arcana has a total but no proficiency, so the expected skills hold Stealth alone; likewise
// Dexterity's save stays blank.
test.each([
  [
    'a tabletop’s actor',
    {
      name: 'Ben',
      system: {
        abilities: { str: { value: 16, mod: 3, proficient: 1 }, dex: { value: 10, mod: 0 } },
        details: { level: 4 },
        skills: { ste: { proficient: 1, total: 5 }, arc: { total: 2 } },
        currency: { gp: 3 },
      },
      items: [{ type: 'equipment', name: 'Shield' }],
    },
    { classLevel: 'Level 4', saves: { str: '+3', dex: '' }, skills: [{ name: 'Stealth' }], equipment: 'Shield' },
  ],
  [
    'a character builder’s export',
    {
      name: 'Cleo',
      stats: [{ id: 6, value: 17 }],
      alignmentId: 10,
      classes: [{ level: 2, definition: { name: 'Bard' } }],
    },
    { name: 'Cleo', classLevel: 'Bard 2', alignment: '', abilities: { cha: { score: '17' } } },
  ],
  ['plain JSON', { name: 'Dain', abilities: { str: 12 } }, { name: 'Dain', abilities: { str: { score: '12' } } }],
])('%s is read', (_, document, reading) => expect(sheetFromJson(document)).toMatchObject(reading))

test('what one reading lacks comes from the other', () => {
  const form = sheetFromFormFields({ Name: 'Ana', Str: '8' })
  const text = sheetFieldsFromText('Name: Anna\nRace: Elf\nSTR 9 (-1)\n4 gp')
  // The form's name and score win, yet the modifier comes from the text: gaps are filled within an
  // ability, too.
  expect(combineSheetReadings(form, text)).toMatchObject({
    name: 'Ana',
    race: 'Elf',
    abilities: { str: { score: '8', modifier: '-1' } },
    coins: { gp: 4 },
  })
  expect(combineSheetReadings(undefined, text)).toBe(text)
})

// A modifier that is given wins over the score. Otherwise 15 gives (15 - 10) / 2, rounded down to
// 2; a blank score counts like 0 and gives -5, while "high" gives nothing.
test.each([
  ['+2', 10, '+2'],
  [3, 10, '+3'],
  ['', 15, '+2'],
  ['', '', '-5'],
  ['', 'high', ''],
])('the modifier %j for a score of %j reads %s', (modifier, score, text) =>
  expect(modifierText(modifier, score)).toBe(text),
)
