/*
 * Checks what an open sheet takes over from an imported one, along the two ways a file can come.
 * Texts are normalized into a reading, turned into a sheet and merged with the list of fields that
 * were understood; a ready sheet is merged with `undefined` for that list, which stands for all
 * fields. The merge returns just the fields that differ from the open sheet, so `{}` means that
 * nothing changes. The tests spread the shared `sheet` and `item` into new objects, so one test's
 * changes don't reach the next.
 */
import { expect, test } from 'vitest'
import { emptyCoins } from '#model/base/money/coins.ts'
import { byAbility } from '#model/records/characters/abilities.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { normalizeImportedSheet, type SheetReading } from '#model/records/characters/imported-sheet.ts'
import { trainedBonus } from '#model/rules/characters/trained-bonus.ts'
import { blankSheetFields } from '#model/rules/sheet-import/blank-sheet-fields.ts'
import { fieldsInReading } from '#model/rules/sheet-import/fields-in-reading.ts'
import { sheetFromReading } from '#model/rules/sheet-import/sheet-from-reading.ts'
import { mergeImportedSheet } from './merge-imported-sheet.ts'

/**
 * Values are `unknown` so that a test can give a few loose parts and leave the rest to
 * `normalizeImportedSheet`. A refused reading throws here, before it could pass for a merge
 * without changes.
 */
const reading = (fields: Partial<Record<keyof SheetReading, unknown>>): SheetReading => {
  const read = normalizeImportedSheet({ edition: '2014', purseId: 'ana', ...fields })
  if (!read) throw new Error('The sheet was not read.')
  return read
}
const item = { name: 'Rope', quantity: 1, notes: '', weight: 0, equipped: false }
const sheet: CharacterSheet = {
  ...blankCharacterSheet(),
  name: 'Ana',
  level: 7,
  ac: 17,
  hp: 20,
  maxHp: 40,
  scores: { str: 8, dex: 16, con: 14, int: 10, wis: 12, cha: 10 },
  skills: { Stealth: { rank: 2, extra: 0 } },
  equipment: [
    { ...item, id: 'rope' },
    { ...item, id: 'inn', name: 'The Full Sack', kind: 'property' },
  ],
  notes: 'Mira owes me 3 gp.',
}
/**
 * Merges into the shared `sheet`, with the coins of the reading itself; `locked` names the fields
 * that the user may not change.
 */
const merge = (read: SheetReading, locked: (keyof CharacterSheet)[] = []) =>
  mergeImportedSheet(
    sheet,
    { ...sheetFromReading(read), coins: read.coins },
    fieldsInReading(read),
    (field) => !locked.includes(field),
  )

test('a file fills the fields that it was understood in, and no others', () => {
  const read = reading({
    classLevel: 'Fighter of old',
    armorClass: '18 (shield)',
    hitPoints: '31 / 38',
    abilities: { str: { score: '17' }, dex: { score: 'high' } },
    skills: [{ name: 'Stealth', bonus: '+9' }],
    attacks: 'Dagger, thrown',
    coins: { gp: 3 },
  })
  // Neither "18 (shield)" nor a dexterity of "high" is listed, so `ac` stays 17 and `dex` 16. The
  // attack without numbers arrives as `notes`.
  expect(fieldsInReading(read)).toEqual(['classes', 'hp', 'maxHp', 'notes', 'scores.str', 'skills.Stealth', 'coins.gp'])
  // Skills are checked apart, because the merge keeps the bonus and not the rank and extra it was
  // made of.
  const { skills, ...changes } = merge(read)
  expect(changes).toEqual({
    classes: 'Fighter of old',
    hp: 31,
    maxHp: 38,
    notes: 'Mira owes me 3 gp.\n\nDagger, thrown',
    scores: { ...sheet.scores, str: 17 },
    coins: { ...emptyCoins(), gp: 3 },
  })
  // Without a merged entry the fallback has neither rank nor extra, so a skill that wasn't taken
  // can't pass unnoticed.
  expect(trainedBonus(sheet, skills?.Stealth ?? { rank: 0, extra: 0 }, 'dex')).toBe(9)
})

test('new things join what is carried, and locked fields stay', () => {
  const read = reading({ equipment: 'Torch × 5\nrope × 2', hitPoints: '45 / 55' })
  // The file's 45 hit points are cut to 40, the maximum that is locked here. "rope" is the Rope
  // already carried, whose quantity stays 1, so Torch alone is added.
  expect(merge(read, ['maxHp'])).toMatchObject({
    hp: 40,
    equipment: [...sheet.equipment, { name: 'Torch', quantity: 5 }],
  })
  expect(merge(read, ['equipment', 'hp', 'maxHp', 'notes'])).toEqual({})
})

/**
 * Gives the whole sheet after a merge, not just its changes, so that a second file can be merged
 * into the result of the first.
 */
const brought = (before: CharacterSheet, read: SheetReading): CharacterSheet => ({
  ...before,
  ...mergeImportedSheet(before, sheetFromReading(read), fieldsInReading(read), () => true),
})

test('whoever rises a level with a new file keeps what was written, added and used up here', () => {
  const file = (level: number, hp: number, bonus: string) =>
    reading({
      classLevel: `Cleric ${level}`,
      hitPoints: `${hp}`,
      attacks: `Mace · ${bonus} · 1d6+3`,
      spells: `Level 1 (4 slots): Bless\nLevel 2 (${level - 1} slots): ${level > 3 ? 'Aid' : 'Aid, Silence'}`,
      features: `Channel Divinity (${level - 2}/${level - 2})`,
    })
  const first = brought(blankCharacterSheet(), file(3, 24, '+5'))
  const [bless, ...others] = first.spells
  if (!bless) throw new Error('The spells were not read.')
  // The description is emptied because a copied mark of an unread spell would let the merge drop
  // this one when the next file doesn't name it.
  const prayer = { ...bless, name: 'Prayer of the Vale', description: '' }
  const sling = { name: 'Sling', bonus: 4, damage: '1d4+2', notes: '' }
  const played: CharacterSheet = {
    ...first,
    hp: 9,
    attacks: [...first.attacks, sling],
    spells: [{ ...bless, prepared: true, formula: '1d4', description: 'Three of us' }, ...others, prayer],
    slots: first.slots.map((slot) => ({ ...slot, used: 2 })),
    resources: first.resources.map((resource) => ({ ...resource, current: 0, recovery: 'short' })),
  }
  // The new file says 31 of 31, which tells of no loss, so the 9 hit points left stay, as do the 0
  // uses left of Channel Divinity. Mace takes the file's line because its notes begin with its own
  // name; Sling, which the file lacks, stays as written.
  expect(brought(played, file(4, 31, '+6'))).toMatchObject({
    level: 4,
    hp: 9,
    maxHp: 31,
    attacks: [{ name: 'Mace', bonus: 6, notes: 'Mace · +6 · 1d6+3' }, sling],
    // Silence is forgotten.
    spells: played.spells.filter(({ name }) => name !== 'Silence'),
    slots: [
      { level: 1, max: 4, used: 2 },
      { level: 2, max: 3, used: 2 },
    ],
    resources: [{ name: 'Channel Divinity', max: 2, current: 0, recovery: 'short' }],
  })
})

test('a warlock who rises has the slots of the new level, and no longer those of the last', () => {
  const file = (level: number) =>
    reading({ spells: `Level ${level} (2 slots): Hex`, features: `Pact slots: 2 (level ${level})` })
  const risen = brought(brought(blankCharacterSheet(), file(2)), file(3))
  // Slots are matched by level: those of level 2 find no partner and go, and those of level 3 come
  // in unused.
  expect(risen.slots).toEqual([{ level: 3, max: 2, used: 0 }])
  // Resources without a partner stay, so the merge compares names without their "(level 2)"
  // ending; otherwise both pools would be listed.
  expect(risen.resources.map(({ name }) => name)).toEqual(['Pact slots (level 3)'])
})

test('a file tells the experience of whoever has none here', () => {
  // The list of supplied fields is empty on purpose: experience is taken by what the open sheet
  // has, not by that list.
  const merged = (xp: number | undefined, mayChange: boolean) =>
    mergeImportedSheet({ ...sheet, species: 'Elf', xp }, { ...sheet, xp: 23_450 }, [], () => mayChange)
  expect(merged(undefined, true)).toEqual({ xp: 23_450 })
  expect(merged(0, true)).toEqual({ xp: 23_450 })
  expect(merged(300, true)).toEqual({})
  expect(merged(undefined, false)).toEqual({})
  // What was awarded before the sheet was here isn't on the file.
  const awarded = { ...blankCharacterSheet(), xp: 450, milestoneLevel: 2 }
  // Experience is taken here although 450 is already entered, since the sheet is still blank
  // otherwise. Both amounts count: 23,450 + 450 = 23,900.
  const all = mergeImportedSheet(awarded, { ...sheet, xp: 23_450 }, ['level'], () => true)
  expect(all).toEqual({ level: 7, xp: 23_900, milestoneLevel: 8 })
})

test('the application’s own export replaces all that may change but what is carried', () => {
  const own = { ...sheet, name: 'Cleo', background: '', level: 9 }
  const here = { ...sheet, background: 'Sailor' }
  // Without a list of fields an empty background is an answer too, and replaces "Sailor".
  expect(mergeImportedSheet(here, own, undefined, (field) => field !== 'level')).toEqual({
    name: 'Cleo',
    background: '',
  })
  // A second rope, whatever the first one is called by now, and one that was sold.
  const equipment = [
    { ...item, id: 'rope' },
    { ...item, id: 'other' },
    { ...item, id: 'gone', name: 'Lamp' },
  ]
  const now = {
    ...sheet,
    equipment: [
      { ...item, id: 'rope', name: 'Old rope' },
      { ...item, id: 'bought' },
    ],
  }
  // Ids are matched before names, and each carried line only once: "rope" meets Old rope, "other"
  // then meets the bought Rope by name. Lamp finds nothing and is added without its id.
  expect(mergeImportedSheet(now, { ...sheet, equipment }, undefined, () => true)).toEqual({
    equipment: [...now.equipment, { ...item, name: 'Lamp' }],
  })
})

test('a hero who traded at another table brings the goods with the coins', () => {
  const carried = (quantity: number, id?: string) => ({ ...item, name: 'Potion', quantity, ...(id && { id }) })
  const here = { ...sheet, equipment: [carried(3, 'potions')] }
  const back = { ...sheet, coins: { ...emptyCoins(), gp: 250 }, equipment: [carried(7, 'elsewhere')] }
  // This hides the helper of the same name above: here the result is the changes alone.
  const brought = (mayTakeCoins: boolean) =>
    mergeImportedSheet(here, back, undefined, (field) => field !== 'coins' || mayTakeCoins)
  // Quantities follow the file only together with its coins. The line keeps its own id, "potions",
  // and takes the 7; without the coins it stays at 3.
  expect(brought(true)).toEqual({ coins: back.coins, equipment: [carried(7, 'potions')] })
  expect(brought(false)).toEqual({})
})

test('a hero of two tables keeps what was noted and earned at this one, and the picture', () => {
  const merged = (notes: string) =>
    mergeImportedSheet(
      { ...sheet, species: 'Elf', xp: 6500, milestoneLevel: 8, portrait: '/art/elf.webp' },
      { ...sheet, species: 'Elf', xp: 900, milestoneLevel: 7, notes },
      undefined,
      () => true,
    )
  expect(merged('')).toEqual({})
  expect(merged('Olaf has a map.')).toEqual({ notes: 'Mira owes me 3 gp.\n\nOlaf has a map.' })
  // The file's notes already contain those written here, so they are taken whole instead of being
  // added below.
  expect(merged('Mira owes me 3 gp. And a horse.')).toEqual({ notes: 'Mira owes me 3 gp. And a horse.' })
})

test('of a file that is brought again, only what changed joins the notes', () => {
  const notes = 'Age: 20\nElvish\n\nGrew up among Orcish gulls, as many did.\nTorch × 5'
  const here = { ...sheet, notes: `${sheet.notes}\n\n${notes}` }
  // `replace` with a string changes the first match only, so the age becomes 21. The break after
  // "gulls," is no change of text and must not bring that sentence back.
  const later = notes.replace('0', '1').replace('gulls,', 'gulls,\n').replace('× 5', '× 2')
  const merged = mergeImportedSheet(here, { ...sheet, notes: `${later}\nOrcish` }, ['notes'], () => true)
  // "Orcish" counts as new although the word occurs inside an older sentence.
  expect(merged).toEqual({ notes: `${here.notes}\n\nAge: 21\n\nTorch × 2\nOrcish` })
})

test('what a file left blank is asked for until somebody fills it in', () => {
  const read = reading({
    name: 'Ana',
    classLevel: 'Rogue 3',
    race: 'Elf',
    abilities: byAbility(() => ({ score: '12' })),
  })
  const labels = (fields: Partial<CharacterSheet>) =>
    blankSheetFields(read, { ...sheetFromReading(read), ...fields }).map(({ label }) => label)
  expect(labels({})).toEqual(['Armor class', 'Hit points'])
  // Hit points of 10 out of 10 are still asked for, while 0 out of 24 below count as filled in:
  // having none left isn't the same as a blank.
  expect(labels({ hp: 10, maxHp: 10, ac: 15 })).toEqual(['Hit points'])
  expect(labels({ hp: 0, maxHp: 24, ac: 15 })).toEqual([])
})

test('paper breaks lines of a text that stays as it is, and the sheet’s own file has new ones', () => {
  const [written, broken] = ['Mira owes me 3 gp.', 'Mira owes\nme 3 gp.']
  // Texts are compared regardless of line breaks only where `supplied` is given; without it the
  // file's text is taken as it stands.
  const read = (supplied?: string[]) =>
    mergeImportedSheet({ ...sheet, features: written }, { ...sheet, features: broken }, supplied, () => true)
  expect(read(['features'])).toEqual({})
  expect(read()).toEqual({ features: broken })
})
