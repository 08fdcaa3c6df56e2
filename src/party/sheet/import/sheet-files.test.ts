/*
 * Feeds sheets in several shapes to the import readers: form fields, running text, text boxes with
 * positions, JSON and the application's own printout. Each reader gives either undefined, when it
 * finds no character, or a result that still holds much of the sheet as text. sheetFromReading
 * then turns such a reading into a character with numbers, and unclearSheetTexts lists the values
 * that couldn't be used. The tests share constants and small layout helpers but no changing state,
 * so they can run in any order. Many expectations use toMatchObject: it ignores fields that aren't
 * named, but an array in it must have exactly the listed length.
 */
import { describe, expect, test } from 'vitest'
import { emptyCoins } from '#model/base/money/coins.ts'
import { characterSheetSchema } from '#model/records/characters/character-sheet.ts'
import { combineSheetReadings } from '#model/rules/sheet-import/combine-sheet-readings.ts'
import { unclearSheetTexts } from '#model/rules/sheet-import/fields-in-reading.ts'
import { sheetFromForm } from '#model/rules/sheet-import/sheet-fields.ts'
import { sheetFromReading } from '#model/rules/sheet-import/sheet-from-reading.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { modifierText } from './modifier-text.ts'
import { sheetFromPage } from './read-character-sheet-file.ts'
import { sheetFromJson } from './sheet-from-json.ts'
import { sheetFromOwnPrint } from './sheet-from-own-print.ts'
import { sheetFromPrintedForm } from './sheet-from-printed-form.ts'
import { charactersIn, sheetFieldsFromText } from './sheet-from-text.ts'
import { charactersOn, sheetFromLines, sheetFromTypedPage, titleOf, typedText } from './sheet-from-typed-page.ts'

/**
 * Turns an object into the name and value pairs that sheetFromForm takes. Pairs come in the order
 * in which the fields are written, so tests can rely on that order, but an object can't hold the
 * same field name twice. Repeated boxes therefore carry a suffix, such as "CharacterName 2".
 */
const sheetFromFormFields = (fields: Record<string, unknown>) => sheetFromForm(Object.entries(fields))

test('a form is read whatever its fields are called', () => {
  // Values are mixed on purpose: STR is a number while the others are strings, the name has outer
  // spaces and a no-break space, and CP holds the word of an unticked box. "Eq Name10" stands
  // before "Eq Name2", so the equipment comes out right only if rows are sorted by their number as
  // a number, not by field order or as text.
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
    GP: '1.250',
    SP: '1,200',
    Features: 'x'.repeat(5000),
  })
  // A dot or a comma before three digits parts thousands: "1.250" gives 1250 gp and "1,200" gives
  // 1200 sp. "Off" counts as 0. The quantity 5 belongs to row 2 and so goes to the torch, while
  // the rope in row 10 has none.
  expect(reading).toMatchObject({
    name: 'Ana Flint',
    hitPoints: '12 / 21',
    attacks: 'Dagger · +5 · 1d4+3',
    equipment: 'Torch × 5\nRope',
    coins: { cp: 0, sp: 1200, gp: 1250 },
  })
  // Text that is too long for its field must move on, not vanish: of the 5000 letters, 4000 stay
  // in the features and the other 1000 go to "other". Joining both before counting proves that
  // none is lost and none is there twice.
  expect([reading?.features, reading?.other].join('').match(/x/g)).toHaveLength(5000)
  expect(reading?.features).toHaveLength(4000)
  // Two scores without a name are too little to count as a character.
  expect(sheetFromFormFields({ STR: 8, DEX: 9 })).toBeUndefined()
})

test('a form that only numbers the lines for its spells has them by their levels', () => {
  // The levels don't follow from counting upwards: 1014 and 1016 are both cantrips, while 1015
  // between them is already a first level spell. A reader that cut the numbers into plain ranges
  // would put Bless among the cantrips.
  const lines = { 'Spells 1014': 'Light', 'Spells 1015': 'Bless', 'Spells 1016': 'Guidance', 'Spells 1023': 'Command' }
  const slots = { 'SlotsTotal 19': '4', 'SlotsTotal 20': '3', 'SlotsRemaining 19': '1' }
  const reading = sheetFromFormFields({ ClassLevel: 'Cleric 4', WIS: 16, ...lines, 'Spells 1046': 'Aid', ...slots })
  const sheet = sheetFromReading(reading)
  expect(sheet.spells.map(({ name, level }) => `${name} ${level}`)).toEqual([
    'Light 0',
    'Guidance 0',
    'Bless 1',
    'Command 1',
    'Aid 2',
  ])
  // Total 19 belongs to level 1 and total 20 to level 2. The remaining count of 1 for level 1 is
  // not turned into three used slots: used stays 0.
  expect(sheet.slots).toEqual([
    { level: 1, max: 4, used: 0 },
    { level: 2, max: 3, used: 0 },
  ])
})

/**
 * Shared by both cases of the next test, so that a form and a typed text say exactly the same.
 */
const newer = { Class: 'Cleric', Subclass: 'Life Domain', Level: '3', Species: 'Halfling', STR: '14', DEX: '10' }
/**
 * Three of these four headings are expected to end up in one features text, in this order. Only
 * the equipment stays apart.
 */
const features = {
  'Class Features': 'Channel Divinity (1/2)',
  'Species Traits': 'Brave\nLuck',
  Feats: 'Magic Initiate',
  Equipment: 'Mace',
}

// The typed case is built from the same objects: the facts go into one line with three spaces
// between them, as in "Class: Cleric   Subclass: Life Domain", and each feature block has its
// heading on one line and its text below. The reader thus has to find several labels within one
// line and also headings that stand alone.
test.each([
  ['a form', sheetFromFormFields({ ...newer, ...features })],
  [
    'a typed sheet',
    sheetFieldsFromText(
      [
        Object.entries(newer).map(([label, value]) => `${label}: ${value}`),
        ...Object.entries(features).map(([label, text]) => [`${label}\n${text}`]),
      ]
        .map((parts) => parts.join('   '))
        .join('\n'),
    ),
  ],
])('%s of the newer rules keeps its subclass, and its features from wherever they stand', (_, reading) => {
  expect(reading).toMatchObject({ features: 'Channel Divinity (1/2)\nBrave\nLuck\nMagic Initiate', equipment: 'Mace' })
  // The subclass goes into brackets between class and level. "(1/2)" behind a feature makes it a
  // resource with 1 of 2 uses left, though the line also stays in the features text.
  const { classes, level, resources } = sheetFromReading(reading)
  expect({ classes, level, resources }).toMatchObject({
    classes: 'Cleric (Life Domain) 3',
    level: 3,
    resources: [{ name: 'Channel Divinity', current: 1, max: 2 }],
  })
})

test('a beginner’s sheet of the newer rules is read with each list on one line', () => {
  const reading = sheetFieldsFromText(
    'Name: Wren\nClass: Fighter\nSubclass: None\nLevel: 1\nSpecies: Human\nHit Point Dice: 1d10\nClass Features: Second Wind\nSpecies Traits: Resourceful\nFeats: Alert',
  )
  // The subclass "None" must not show up in the class, so "Fighter 1" is all that is left. The
  // species' traits belong to the features: the field named traits stays empty, since the sheet
  // has no text for it.
  expect(reading).toMatchObject({ race: 'Human', classLevel: 'Fighter 1', hitDice: '1d10', traits: '' })
  expect(reading?.features).toBe('Second Wind\nResourceful\nAlert')
})

// Some sheets print the modifier large and the score small, so a box named STR may hold "+4". The
// number that can be a score wins wherever it stands: 18 from the other box, from "18 (+4)", or
// from behind the slash in "+2/14". If there are only modifiers, the scores keep the default of 10
// instead of becoming 4, 2 and 0.
test.each([
  [
    'their scores beside them',
    { STR: '+4', STRmod: '18', DEX: '2', DEXmod: '14', INT: '0', INTmod: '10' },
    [18, 14, 10],
  ],
  ['both in one box', { STR: '18 (+4)', DEX: '+2/14', INT: '10' }, [18, 14, 10]],
  ['no scores at all', { STR: '+4', DEX: '2', INT: '0' }, [10, 10, 10]],
])('a form with the modifiers in the large boxes and %s gives nobody Strength 4', (_, fields, [str, dex, int]) => {
  const reading = sheetFromFormFields({ Name: 'Ana', ...fields })
  expect(sheetFromReading(reading).scores).toMatchObject({ str, dex, int })
})

// The box with dice in it wins over one with a bare number: "5d10" beats "3" in either field. If
// one box has only the count and the other only the die, both are kept together as "5 × d10".
test.each([
  [{ HDTotal: '5d10', HD: '3' }, '5d10'],
  [{ HDTotal: '5', HD: '5d10' }, '5d10'],
  [{ HDTotal: '5', HD: 'd10' }, '5 × d10'],
])('a form’s hit dice in %j are %s', (fields, hitDice) =>
  expect(sheetFromFormFields({ Name: 'Ana', STR: '8', ...fields })).toMatchObject({ hitDice }),
)

// The ability may be written out or shortened, and its field may have a number at its end. "none"
// names no ability, and the character then has int.
test.each([
  [{ 'SpellcastingAbility 2': 'Wisdom' }, 'wis'],
  [{ 'Spellcasting Ability': 'CHA', 'SpellSaveDC  2': '14' }, 'cha'],
  [{ 'Spellcasting Ability': 'none' }, 'int'],
])('a form’s spells in %j go by %s', (fields, spellAbility) =>
  expect(sheetFromReading(sheetFromFormFields({ Name: 'Ana', STR: '8', ...fields }))).toMatchObject({ spellAbility }),
)

test('neither temporary hit points nor those that are left are the maximum', () => {
  // With no maximum given, the maximum is taken from the 12 that are left, never from the 20
  // temporary ones, and the missing maximum is still reported. The array in the last expectation
  // has one entry, so nothing else may be reported.
  const reading = sheetFromFormFields({ Name: 'Ana', STR: '8', HPCurrent: '12', HPTemp: '20' })
  expect(sheetFromReading(reading)).toMatchObject({ hp: 12, maxHp: 12, tempHp: 20 })
  expect(reading && unclearSheetTexts(reading)).toMatchObject([{ label: 'Hit point maximum' }])
})

test('a form may count feet and flasks of a thing', () => {
  // The unit decides what the amount means. Feet measure a single thing, so 50 goes into the name
  // and the quantity is 1. Flasks can be counted, so 3 becomes the quantity and the words "flasks
  // of" go.
  const rows = { 1: ['Rope, hempen, feet of', '50'], 2: ['Holy water, flasks of', '3'] }
  const fields = Object.entries(rows).flatMap(([row, [thing, amount]]) => [
    [`Adventuring Gear Row ${row}`, thing],
    [`Adventuring Gear Amount ${row}`, amount],
  ])
  const { equipment } = sheetFromReading(sheetFromFormFields({ Name: 'Osric', ...Object.fromEntries(fields) }))
  expect(equipment.map(({ name, quantity }) => [name, quantity])).toEqual([
    ['Rope, hempen (50 feet)', 1],
    ['Holy water', 3],
  ])
})

// Both objects describe the same character under quite different field names, and share one
// expectation. The second also writes the attack bonus with a sign, gives the total hit dice under
// the bare name "Total", and has its slots as "4 Slots OOOO", where the 4 counts and the circles
// don't.
test.each([
  {
    'PC Name': 'Osric',
    'Class and Levels': 'Paladin 4 / Bard 2',
    'Adventuring Gear Row 1': 'Torch',
    'Adventuring Gear Amount 1': '10',
    'Gold Pieces': '1320',
    'Attack.1.Weapon': 'Mace',
    'Attack.1.To Hit': '7',
    'Attack.1.Damage': '1d6+4',
    HD: '4d10+2d8',
    Spells: '1st level (4 slots): Bless',
  },
  {
    CharacterName: 'Osric',
    'CLASS  LEVEL': 'Paladin 4 / Bard 2',
    'Eq Name0': 'Torch',
    'Eq Qty0': '10',
    GP: '1320',
    'Wpn Name': 'Mace',
    'Wpn1 AtkBonus': '+7',
    'Wpn1 Damage': '1d6+4',
    Total: '4d10+2d8',
    spellHeader1: '=== 1st LEVEL ===',
    spellSlotHeader1: '4 Slots OOOO',
    spellName4: 'Bless',
  },
])('a form that a program filled in under names of its own is read whole: %j', (fields) => {
  const reading = sheetFromFormFields(fields)
  // An empty "other" is the strict part: any field that wasn't recognized would leave its text
  // there.
  expect(reading).toMatchObject({ name: 'Osric', hitDice: '4d10+2d8', coins: { gp: 1320 }, other: '' })
  // The level is the sum over both classes, 4 + 2 = 6.
  expect(sheetFromReading(reading)).toMatchObject({
    level: 6,
    equipment: [{ name: 'Torch', quantity: 10 }],
    attacks: [{ name: 'Mace', bonus: 7, damage: '1d6+4' }],
    spells: [{ name: 'Bless', level: 1 }],
    slots: [{ level: 1, max: 4 }],
  })
})

test('what a form says beyond what a sheet has stays in its notes, and what isn’t understood is named', () => {
  // Holds one field for each fate: used (name, Stealth), not understood (STR, AC), unknown to the
  // sheet (Age, Backstory), and mere form leftovers. The repeated name, the ticked box and the
  // slot total must not fill the notes.
  const reading = sheetFromFormFields({
    CharacterName: 'Ana Flint',
    'CharacterName 2': 'Ana Flint',
    STR: '+4',
    AC: '18 (shield)',
    Stealth: '+9',
    GP: 'about fifty',
    Age: 25,
    Backstory: 'Fled the mines.',
    'Check Box 11': 'Yes',
    'SlotsTotal 19': '4',
  })
  // toBe compares the whole text, so these three lines are all that may be in the notes, in the
  // order of the form. The gold amount in words lands here because no number can be taken from it.
  expect(sheetFromReading(reading).notes).toBe('GP: about fifty\nAge: 25\nBackstory: Fled the mines.')
  // "18 (shield)" isn't shortened to 18, nor "+4" taken as a score; both are named with their
  // whole text, so that a person can decide. toEqual also fixes the order and rules out a third
  // entry.
  expect(reading && unclearSheetTexts(reading)).toEqual([
    { field: 'ac', label: 'Armor class', text: '18 (shield)' },
    { field: 'scores.str', label: 'Strength', text: '+4' },
  ])
})

test('a sheet that was printed here is read back, with the page’s margins around it', () => {
  // Long enough to fill a printed line. The line after it must therefore be joined to it with a
  // space, while the short "+5 bonus to AC." ends its line and "Reaction." stays on a new one.
  const long = 'Until it ends, an invisible barrier of magical force appears and protects you; you have a'
  // A thing's name that wraps in print: its last word and its quantity follow on the next line as
  // "master × 2". Its commas must not part it into several things.
  const letter = 'Letter, sealed, from the aunt of the one whom everybody in town calls the harbour'
  // The inner arrays only group the lines for whoever reads the test; flat() makes one list of
  // them. The form feed begins a second page with an address, a title and a date around it. These
  // must go, as must the "1/2" at the foot of the first page, while "Speed increases by 5 feet."
  // goes on with the features and isn't taken for the speed.
  const page = [
    ['12/28/26, 9:24 AM', 'Ana Flint', 'Level 5 · Wood elf · — · Sailor', 'STR 8-1', 'DEX 18+4', 'CON14 +2'],
    ['HP 21 / 33 +4 temp', 'AC 16', 'Speed 35 ft.', 'Initiative +5', 'Proficiency +3', 'Experience 6500'],
    ['Saving throws', 'STR', '-1', 'DEX ●', '+7', 'Skills', 'Stealth ●●', '+10', 'Hit dice 5d8', 'INT 15+2'],
    [
      'Attacks',
      'Shortbow · +7 to hit · 1d6+4 piercing',
      'Sneak attack +3 2d6 once a turn',
      'Net · +7 to hit',
      'Range 5/15',
      'Resources',
      'Luck · 1 of 3 · long rest',
      'Second Wind (old) · 1 of 1',
      'Spells',
      'Spell attack +8 · Spell save DC 15 · DEX',
      'Mage Hand · Cantrip',
      'Shield · Level 1 · Prepared · 1d4',
      long,
      '+5 bonus to AC.',
      'Reaction.',
      'Evil, Good and Nosy Aunts · Level 1',
      'Spell slots',
      'Level 1 · 1 of 4',
      'Level 2 · 2 of 2',
    ],
    [
      'Equipment',
      'Coins: 1,145 gp, 20 sp',
      letter,
      'master × 2',
      'Torch × 5',
      'Item notes',
      'Torch: Wet.',
      'Features',
      'Sneak Attack',
      '1/2',
    ],
    ['\f', 'http://localhost/characters', 'Character · Coinreckoner', '28.12.26, 09:24', 'Speed increases by 5 feet.'],
    ['Notes', 'Only one.', 'Notes', 'Owes the harbour.'],
  ]
  // The fallback object keeps the destructuring from throwing if the printout isn't recognized.
  // The sheet is then undefined and the schema refuses it in the next line.
  const { sheet, supplied } = sheetFromOwnPrint(page.flat().join('\n')) ?? {}
  // Printed totals are split into what follows from the scores and what is extra. DEX 18 gives +4,
  // so initiative +5 has 1 extra; with proficiency 3 the spell attack would be +7, so +8 has 1
  // extra, and DC 15 = 8 + 3 + 4 has none. One dot is rank 1 and two are rank 2. "1 of 4" slots
  // are those left, so 3 are used. Only the last "Notes" is a heading; the earlier one belongs to
  // the features.
  expect(characterSheetSchema.parse(sheet)).toMatchObject({
    name: 'Ana Flint',
    species: 'Wood elf',
    classes: '',
    background: 'Sailor',
    level: 5,
    xp: 6500,
    scores: { str: 8, dex: 18, con: 14, int: 15 },
    saves: { dex: { rank: 1, extra: 0 } },
    skills: { Stealth: { rank: 2, extra: 0 } },
    hp: 21,
    maxHp: 33,
    tempHp: 4,
    ac: 16,
    speed: '35 ft.',
    initiative: 1,
    hitDice: '5d8',
    attacks: [
      { name: 'Shortbow', bonus: 7, damage: '1d6+4 piercing', notes: 'Sneak attack +3 2d6 once a turn' },
      { name: 'Net', bonus: 7, damage: '', notes: 'Range 5/15' },
    ],
    spellAbility: 'dex',
    spellAttackExtra: 1,
    spellDcExtra: 0,
    spells: [
      { name: 'Mage Hand', level: 0, prepared: false },
      { name: 'Shield', prepared: true, formula: '1d4', description: `${long} +5 bonus to AC.\nReaction.` },
      { name: 'Evil, Good and Nosy Aunts', level: 1, description: '' },
    ],
    slots: [
      { level: 1, max: 4, used: 3 },
      { level: 2, max: 2, used: 0 },
    ],
    resources: [
      { name: 'Luck', current: 1, max: 3, recovery: 'long' },
      { name: 'Second Wind (old)', recovery: 'manual' },
    ],
    equipment: [
      { name: `${letter} master`, quantity: 2 },
      { name: 'Torch', quantity: 5 },
    ],
    coins: { gp: 1145, sp: 20 },
    features: 'Sneak Attack\nSpeed increases by 5 feet.\nNotes\nOnly one.',
    notes: 'Owes the harbour.',
  })
  // The printout holds no description, so it must not be listed among the fields that the file
  // supplied.
  expect(supplied).not.toContain('description')
  expect(sheetFromOwnPrint('Saving throws\nSkills')).toBeUndefined()
  // Shares headings and even the "Coins:" line with a printout, but its attack has no dots between
  // its parts. Such a text must be refused here, since reading it by the printout's strict layout
  // would lose what stands elsewhere.
  const typed = 'Ana Flint\nLevel 5\nSaving throws\nDEX +6\nAttacks\nLongbow +5 1d8+3\nEquipment\nRope\nCoins: 20 gp'
  expect(sheetFromOwnPrint(typed)).toBeUndefined()
  expect(sheetFromOwnPrint('Ana Flint\nLevel 5\nSaving throws\nDEX +6\nFeatures\nNone\nGear: Rope')).toBeUndefined()
})

test('a sheet that was printed here is read on a photo, too', () => {
  // Each written \n stands before a real line break, so there are blank lines between the parts,
  // as text recognition often leaves them. The dots between the facts have become hyphens, spaces
  // are missing as in "STR18", and the marks for training are read as "©" and "ee".
  const photo = `Petra Voss\n
Level 7 - Dwarf - Fighter 7 - Smith\n
STR18 +4       Dex 12 +1       con16+3\n
HP 61/68 AC 19 Speed 25 ft Initiative +1   Proficiency +2 Passive Perception 10\n
Saving throws\nCON ©\n+6\nSkills\nPerception ee\n+6\nStealth\n\nAttacks\nWarhammer - +7 to hit- 1d8+4\nHeavy\n
Equipment\nCoins: 2 pp, 204 gp\nPlate armor\n\nRations x 10`
  // "©" must still count as one mark and "ee" as two. Only the ranks are compared, so the test
  // says nothing about how the bonuses split into training and extra.
  expect(sheetFromOwnPrint(photo)?.sheet).toMatchObject({
    name: 'Petra Voss',
    classes: 'Fighter 7',
    background: 'Smith',
    scores: { str: 18, dex: 12, con: 16 },
    saves: { con: { rank: 1 } },
    skills: { Perception: { rank: 2 } },
    hp: 61,
    maxHp: 68,
    ac: 19,
    attacks: [{ name: 'Warhammer', bonus: 7, damage: '1d8+4', notes: 'Heavy' }],
    equipment: [{ name: 'Plate armor' }, { name: 'Rations', quantity: 10 }],
    coins: { pp: 2, gp: 204 },
  })
})

describe('a page’s text', () => {
  test('is read by its labels', () => {
    // Mixes the ways in which a label and its value can stand: with a colon, with only a space, or
    // with the value on the next line. One maximum stands alone as 18 and another stands in
    // "12/20"; the pair is expected to win. The dexterity modifier has a typographic minus sign,
    // which comes out as a plain hyphen.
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
1,500 gp`
    // The coins at the end stand below the heading of the spells and are still counted as coins.
    expect(sheetFieldsFromText(page)).toMatchObject({
      name: 'Hemi',
      classLevel: 'Cleric 2',
      abilities: { str: { score: '16', modifier: '+3' }, dex: { score: '8', modifier: '-1' } },
      hitPoints: '12 / 20',
      skills: [{ name: 'Stealth', bonus: '-1' }],
      equipment: 'Rope\nIron pot',
      coins: { gp: 1500 },
    })
  })

  test('may have values below their labels, and lists that go on on the next page', () => {
    // "Race:" is empty and followed by another label. Looking for its value on the next line must
    // stop there, or the race would become "Background:".
    const page = [
      'Character Name:',
      'Wendeline Moor',
      'Race:',
      'Background:',
      'Outlander',
      'Dexterity: 18',
      'Equipment',
    ]
    // The form feed marks the end of a page. It doesn't end the equipment, so the backpack belongs
    // to the list that was begun before it.
    const text = [...page, 'Studded leather', '\f', 'Backpack', 'Features', 'Keen senses'].join('\n')
    expect(sheetFieldsFromText(text)).toMatchObject({
      name: 'Wendeline Moor',
      race: '',
      background: 'Outlander',
      equipment: 'Studded leather\nBackpack',
      features: 'Keen senses',
    })
  })

  test('may have several abilities in a line, attacks without marks and coins among the equipment', () => {
    // "Wisdom save: +2" stands in a line of scores but is a saving throw, so Wisdom itself must
    // not become 2. In the equipment, an amount alone is money, while "10 gp pearl" is a thing
    // worth 10 gp.
    const reading = sheetFieldsFromText(`Name: Ana
Strength 8 (-1)   Dexterity 17 (+3) Constitution 12, Wisdom save: +2
Stealth +9   Arcana +1
Attacks
Rapier +5 1d8+3 piercing
Longsword +1 +6 to hit, 1d8 + 4 slashing
Equipment
Rope, 15 gp 4 sp, 10 gp pearl
`)
    // Only what goes beyond the ability counts as extra: DEX 17 gives +3, so Stealth +9 has 6.
    // "Longsword +1 +6 to hit" has two signed numbers; the first stays in the name and the second
    // is the bonus. The pearl's 10 gp are 1000 copper.
    expect(sheetFromReading(reading)).toMatchObject({
      scores: { str: 8, dex: 17, con: 12 },
      saves: { wis: { extra: 2 } },
      skills: { Stealth: { extra: 6 }, Arcana: { extra: 1 } },
      attacks: [
        { name: 'Rapier', bonus: 5, damage: '1d8+3' },
        { name: 'Longsword +1', bonus: 6, damage: '1d8+4' },
      ],
      equipment: [{ name: 'Rope' }, { name: 'pearl', unitCopper: 1000 }],
    })
    expect(reading?.coins).toMatchObject({ gp: 15, sp: 4 })
  })

  test('may list things as people type them', () => {
    const reading = sheetFieldsFromText(`Name: Ana
Gear: Chain mail, lantern, bedroll, the letters of a
lost brother, 3x wolf pelt,
and soap
Attacks
- Longbow +7, 1d8+4 piercing
Inventory
- 2 potions of healing
1. Rope
[x] Torch × 5
\uF0B7 12 gp
Passive Perception 11
Senses: darkvision
Spells
Cantrips: Light
1st-level (4 slots): Shield
2nd
Web
Proficiencies: Thieves’ tools
Languages: Elvish`)
    const { attacks, equipment, spells } = sheetFromReading(reading)
    expect(attacks).toMatchObject([{ name: 'Longbow', bonus: 7, damage: '1d8+4' }])
    // A number counts as quantity when it has a multiplication mark, as in "3x" or "× 5". "2
    // potions of healing" has none, so it stays whole with a quantity of 1, and nothing is lost by
    // a wrong guess.
    expect(equipment.map(({ quantity, name }) => `${quantity} ${name}`)).toEqual([
      '1 Chain mail',
      '1 lantern',
      '1 bedroll',
      '1 the letters of a lost brother',
      '3 wolf pelt',
      '1 soap',
      '1 2 potions of healing',
      '1 Rope',
      '5 Torch',
    ])
    // A level may stand alone in its line, as "2nd" does; the spell below then belongs to it.
    expect(spells.map(({ level, name }) => `${level} ${name}`)).toEqual(['0 Light', '1 Shield', '2 Web'])
    expect(reading).toMatchObject({ proficiencies: 'Thieves’ tools\nElvish', coins: { gp: 12 } })
  })

  // The same word can head different things. "Armor" followed by 16 gives the armor class, but
  // followed by a shield it lists goods, and below "Proficiencies" it lists neither. Likewise
  // "Weapons" followed by a bonus and dice has attacks, while "2 daggers" are carried.
  test.each([
    ['Magic Items\nCloak\nWeapons\n2 daggers\nArmor:\nShield', 'Cloak, 2 daggers, Shield'],
    ['Loot\nBackpack\nLute', 'Backpack, Lute'],
    ['In backpack: rope, soap\nWorn:\nGreen hat', 'rope, soap, Green hat'],
    ['Armor\n16\nWeapons\nRapier +5 1d8+3\nItems carried\nRope', 'Rope'],
    ['Proficiencies\nArmor: shields\nWeapons: clubs', ''],
    ['Weapons\nWeapon Attack Damage\nRapier +5 1d8+3\nInventory (as of May 9): rope', 'rope'],
    ['Gear\nLute\nPrepared spells\n1st: Bless', 'Lute'],
    [
      'Gear: Lute, green hat, Potion (2), 50ft rope, Scroll of\nFlight',
      'Lute, green hat, Potion, 50ft rope, Scroll of Flight',
    ],
    [
      'Gear\nArrows x20 (quiver)\nBolts x9, 1 lb\nLantern, 2 kg, soap\nBox 5',
      'Arrows (quiver), Bolts, 1 lb, Lantern, 2 kg, soap, Box 5',
    ],
  ])('may part what somebody carries as they like: %j', (list, goods) => {
    const { equipment } = sheetFromReading(sheetFieldsFromText(`Name: Ana\nClass: Monk 3\n${list}`))
    // Only names are compared, not quantities, which is why the counts of "Potion (2)" and "Arrows
    // x20" are missing here. A weight such as "1 lb" stays in the text, and a number without a
    // mark, as in "Box 5", isn't split off.
    expect(equipment.map(({ name }) => name).join(', ')).toBe(goods)
  })

  test('may have a table of items, whose fields stand in lines of their own', () => {
    // The headings tell how many fields a thing has, and the lines have to be shared out
    // accordingly: "Short bow 1" and "2" are name, quantity and weight; "Dart", "10" and "2.5 lb."
    // are the same on three lines. The rope has no weight, so "CP 9" after it must not be taken
    // for one.
    const page =
      'Name: Ana\nClass: Monk 3\nEquipment\nItem\nQty Weight\nShort bow 1\n2\nDart\n10\n2.5 lb.\nRope\n1\nCP 9'
    const { equipment } = sheetFromReading(sheetFieldsFromText(page))
    expect(equipment.map(({ quantity, name }) => `${quantity} ${name}`)).toEqual(['1 Short bow', '10 Dart', '1 Rope'])
  })

  // A single number of hit points stands for both the current ones and the maximum, while "24 of
  // 30" gives each its own. In the one-line case a value ends where the next label begins, and the
  // player's name must not replace the character's. The experience is kept as text in the
  // description.
  test.each([
    [
      'in lines',
      'Name: Ana\nClass: Wizard 5 (Evocation)\nRace: Elf\nArmour class: 14\nHP: 24\nXP: 6.500',
      { hp: 24, maxHp: 24 },
    ],
    [
      'in one line',
      'Name: Ana Player name: Bo Class: Wizard Level: 5 Race: Elf AC: 14 HP: 24 of 30 XP: 6.500',
      { hp: 24, maxHp: 30 },
    ],
  ])('may say it in everyday words, %s', (_, page, hitPoints) =>
    expect(sheetFromReading(sheetFieldsFromText(page))).toMatchObject({
      level: 5,
      species: 'Elf',
      ac: 14,
      description: 'Experience: 6.500',
      ...hitPoints,
    }),
  )

  // With one number more than a simple pairing needs, the direction shows from the ends of the
  // list: if the first label has a number only above it, all do. In the third case 7 stands above
  // Strength and 9 below Wisdom, so both directions fit. Then all scores stay empty, because a
  // wrong choice would move each to its neighbour.
  test.each([
    ['above', 'Ana\nName\n16\nStrength\n14\nDexterity\n9\nWisdom\n15\nArmor class', ['16', '14', '9'], '15'],
    ['below', 'Name\nAna\nStrength\n16\nDexterity\n14\nWisdom\n9\nArmor class\n15', ['16', '14', '9'], '15'],
    ['above or below', 'Name: Ana\nRace: Elf\n7\nStrength\n16\nDexterity\n14\nWisdom\n9', ['', '', ''], ''],
  ])('moves no score by one where they stand %s their names', (_, page, scores, armorClass) => {
    const reading = sheetFieldsFromText(page)
    const { str, dex, wis } = reading?.abilities ?? {}
    expect([str, dex, wis].map((ability) => ability?.score)).toEqual(scores)
    expect(reading).toMatchObject({ name: 'Ana', armorClass })
  })

  // Each line has a number that could be picked out wrongly, such as 14 from "14.5". Nothing is
  // picked: the whole text is reported under its label, exactly once.
  test.each([
    ['AC: plenty', 'Armor class: plenty'],
    ['AC: 14.5', 'Armor class: 14.5'],
    ['AC: 150', 'Armor class: 150'],
    ['HP: 1,012', 'Hit points: 1,012'],
    ['HP: -3', 'Hit points: -3'],
    // The first two are struck through.
    ['HP: 31 24 19 / 31', 'Hit points: 31 24 19 / 31'],
    // The border of a table, on a photo.
    ['INT 1 16', 'Intelligence: 1 16'],
  ])('makes no other number of “%s”, and tells what isn’t understood', (line, told) => {
    const reading = sheetFieldsFromText(`Name: Ana\nClass: Rogue 3\n${line}`)
    expect(reading && unclearSheetTexts(reading).map(({ label, text }) => `${label}: ${text}`)).toEqual([told])
    // The same defaults are expected for all the lines, whichever of them was the unclear one. So
    // an unusable value leaves no trace in the numbers of the character.
    expect(sheetFromReading(reading)).toMatchObject({ ac: 10, hp: 0, maxHp: 0, scores: { int: 10 } })
  })

  test('may count in metres, have a border read as a one, and say last how many hit points are left', () => {
    // The bar behind "1 12" shows that the line comes from a table, so the 1 is a border and the
    // score is 12. Without such a bar, "1 16" remains unclear. "Hit points: 31" alone would set
    // both numbers, and the later line then lowers only the current ones to 24.
    const reading = sheetFieldsFromText('Name: Ana\nINT 1 12 |\nSpeed: 7.5 m\nHit points: 31\nCurrent HP: 24\n6500 XP')
    expect(sheetFromReading(reading)).toMatchObject({ scores: { int: 12 }, speed: '7.5 m', hp: 24, maxHp: 31 })
    expect(reading?.experience).toBe('6500 XP')
  })

  // All these pages must give the same few facts. They differ in what stands between label and
  // value: a short form in brackets, a hyphen, nothing at all, underscores or pictures. In "HP
  // 9/21/AC 15" the first slash belongs to the hit points and the second one parts two facts.
  test.each([
    'Character: Ana\nClass/Level: Monk 3\nArmor Class (AC): 15\nHit Points (HP): 9 of 21\nStrength (STR): 12',
    'Name - Ana\nClass - Monk 3\nAC - 15\nHP - 9/21\nStr 12 / Dex 16',
    'Name: Ana\nClass: Monk 3\nHP9/21 AC15\nSTR12 DEX16 CON 14',
    // Written on lines that were printed for it, and behind pictures.
    'Name: ____Ana____\nClass: __Monk__ Level: __3__\nHP __9/21__ AC __15__\nStr __12__ Dex __16__',
    '🙂 Name: Ana\n⚔️ Class: Monk 3\n❤️ HP 9/21\n🛡️ AC\n15\nStr 12',
    'Name: Ana\nClass: Monk 3\nHP 9/21/AC 15\nStr 12/Dex 16',
    'Name: Ana\nClass: Monk 3\n❖ HP 9/21 ❖ AC 15 ❖ Str 12',
  ])('may have its labels as anybody writes them: %j', (page) =>
    expect(sheetFromReading(sheetFieldsFromText(page))).toMatchObject({
      level: 3,
      ac: 15,
      hp: 9,
      maxHp: 21,
      scores: { str: 12 },
    }),
  )

  test('may go on with the next character, whose things are theirs', () => {
    // Each page holds the same gold, so a reader that added up repeated pages would give 80
    // instead of 40.
    const page = (name: string, gear: string) => `Name: ${name}\nClass: Monk 3\nGear\n${gear}\nGold: 40\n`
    // The first character's name returns after another page, with other gear. The familiar between
    // them has a name but no class, so it begins no new character.
    const group = `Our party\n${page('Ana Flint', 'Rope')}Familiar\nName: Bubo\n\f${page('Ana Flint', 'Lute')}${page('Bo', 'Axe')}`
    expect(charactersIn(group).map(({ name }) => name)).toEqual(['Ana', 'Bo'])
    // Both pages of the first character are joined: the lute follows the rope. The axe belongs to
    // the next character and stays out.
    expect(sheetFieldsFromText(group)).toMatchObject({ equipment: 'Rope\nLute', coins: { gp: 40 } })
  })

  test('may have several characters below their titles, and speak of others', () => {
    const page = (title: string, gear: string) =>
      `${title}\nSTR 8 DEX 14 CON 13 INT 17 WIS 12 CHA 10\nGear\n${gear}\nGold: 40\n`
    const ana = page('Ana Flint\nHalf-elf ranger 4', 'Rope')
    // Here no label says where somebody begins, only a name with a line on race and class below
    // it. The repeated title of the first character has no scores with it and must not count as
    // another person, and neither must the ally who is only mentioned with race, class and level.
    const group = `Our party\n${ana}Ana Flint\nHalf-elf ranger 4\nLute\n${page('Bo\nHuman fighter 2', 'Axe')}Allies\nRoe - Elf wizard 9\n${page('Cy\nRace: Gnome\nClass: Bard 2', 'Lute')}`
    expect(charactersOn(group).map(({ name }) => name)).toEqual(['Ana Flint', 'Bo', 'Cy'])
    // sheetFromLines keeps to the first character's own part. The axe and the last lute belong to
    // others.
    expect(sheetFromLines(group)).toMatchObject({ name: 'Ana Flint', equipment: 'Rope', coins: { gp: 40 } })
  })

  // A hyphen parts label and value in "AC - 15", but here it is the minus sign of a modifier.
  // Taking it as a separator would give Strength 1.
  test('takes a modifier for no score', () =>
    expect(sheetFieldsFromText('Name: Ana\nSTR - 1')?.abilities.str.score).toBe(''))

  // A further page has no name and no scores, yet its list and its gold suffice for a reading. The
  // empty name shows that none was invented from the first line.
  test('may be the second one of a sheet', () =>
    expect(sheetFieldsFromText('Gear\nLute\n2 daggers, 50 ft of rope\nGold: 91')).toMatchObject({
      name: '',
      equipment: 'Lute\n2 daggers, 50 ft of rope',
      coins: { gp: 91 },
    }))

  // The labels follow each other directly; none of them may serve as the value of the one above.
  test('of an empty sheet is no character', () =>
    expect(sheetFieldsFromText('Name\nClass & Level\nRace\nBackground')).toBeUndefined())
})

describe('a form that was printed', () => {
  // Sets texts below each other, from y downwards by step. Empty texts are dropped only after the
  // positions are set, so an empty string leaves a gap of one step. With a step of 0 it places a
  // single text. The width is a rough four units per letter, enough to tell what stands beside
  // what.
  const column = (x: number, y: number, step: number, ...texts: string[]) =>
    texts
      .map((text, index) => ({ text, x, y: y - step * index, size: 8, width: 4 * text.length, page: 1 }))
      .filter(({ text }) => text)

  test('is read by where its labels stand', () => {
    // Labels stand below their values in the head and at the foot of the boxes, but above the
    // numbers of the abilities. The bonuses at x 108 and their names at x 124 share the heights
    // 590, 577 and 564, which alone ties "+5" to Stealth. The greataxe's bonus and damage likewise
    // stand at its own height of 400.
    const reading = sheetFromPrintedForm([
      ...column(60, 730, 9, 'Mira Falk', 'CHARACTER NAME'),
      ...column(270, 735, 9, 'Barbarian 5', 'CLASS & LEVEL', '', 'Half-Orc', 'RACE'),
      ...column(380, 735, 9, 'Outlander', 'BACKGROUND', '', 'CG', 'ALIGNMENT'),
      ...column(36, 640, 22, 'STRENGTH', '+4', '18', '', 'DEXTERITY', '+2', '14'),
      ...column(108, 590, 13, '+7', '+2', '+5'),
      ...column(124, 590, 13, 'Strength', 'Dexterity', 'Stealth (Dex)'),
      ...column(240, 640, 15, '15', 'ARMOR CLASS', '', 'Hit Point Maximum 55', '', '41', 'CURRENT HIT POINTS'),
      ...column(235, 415, 15, 'NAME', 'Greataxe'),
      ...column(305, 400, 0, '+7'),
      ...column(340, 400, 0, '1d12+4 slashing'),
      ...column(232, 340, 100, 'It hums.', 'ATTACKS & SPELLCASTING'),
      ...column(290, 212, 11, 'Rope', '4 javelins'),
      ...column(300, 40, 0, 'EQUIPMENT'),
      ...column(430, 400, 11, 'Rage (3 / 3)', 'Danger sense'),
      ...column(445, 40, 0, 'FEATURES & TRAITS'),
    ])
    // The text from the box of attacks comes before the row of the table. "Strength" and
    // "Dexterity" beside the small bonuses are saving throws, so they don't appear among the
    // skills.
    expect(reading).toMatchObject({
      name: 'Mira Falk',
      classLevel: 'Barbarian 5',
      race: 'Half-Orc',
      background: 'Outlander',
      alignment: 'CG',
      abilities: { str: { score: '18', modifier: '+4' }, dex: { score: '14', modifier: '+2' } },
      saves: { str: '+7', dex: '+2' },
      skills: [{ name: 'Stealth', bonus: '+5' }],
      armorClass: '15',
      hitPoints: '41 / 55',
      attacks: 'It hums.\nGreataxe +7 1d12+4 slashing',
      equipment: 'Rope\n4 javelins',
      features: 'Rage (3 / 3)\nDanger sense',
    })
  })

  test('may have each text below its label, as far from the next one', () => {
    // All texts are 12 apart, so distance can't tell whether a value belongs to the label above or
    // to the one below. The reader has to conclude it from the sequence, which begins with a
    // label.
    const labelled = [
      'Name',
      'Ana',
      'Class',
      'Cleric 2',
      'Race',
      'Elf',
      'Speed',
      '30 ft',
      'Strength',
      '16',
      'Wisdom',
      '14',
    ]
    const lists = ['Equipment', 'Rope', 'Iron pot', 'Ideals', 'Freedom']
    expect(sheetFromPrintedForm(column(50, 700, 12, ...labelled, ...lists))).toMatchObject({
      name: 'Ana',
      classLevel: 'Cleric 2',
      race: 'Elf',
      speed: '30 ft',
      abilities: { str: { score: '16' }, wis: { score: '14' } },
      equipment: 'Rope\nIron pot',
      ideals: 'Freedom',
    })
  })

  test('may be a typed page with tables of abilities and attacks, whose names are nobody’s', () => {
    const names = ['STR', 'DEX', 'CON', 'INT', 'WIS', 'CHA']
    // The table of attacks stands to the right at heights 400 and 382, below everything in the
    // left column. Read merely from top to bottom, it would follow the spells. Its heading "Name"
    // must not make the dagger the character's name.
    const reading = sheetFromPrintedForm([
      ...['Name', 'Bonus', 'Damage'].flatMap((name, index) => column(210 + 80 * index, 400, 18, name)),
      ...['Dagger', '+7', '1d4+4'].flatMap((cell, index) => column(210 + 80 * index, 382, 18, cell)),
      ...names.flatMap((name, index) => column(10 + 32 * index, 750, 18, name, `${10 + index}`)),
      ...column(6, 700, 30, 'Attacks', 'Longbow +7 1d8+4', 'Inventory', '2 potions of healing', 'Spells'),
      ...column(6, 550, 20, 'Cantrips: Light', '1st level: Shield'),
    ])
    expect(reading).toMatchObject({
      name: '',
      attacks: 'Dagger +7 1d4+4\nLongbow +7 1d8+4',
      equipment: '2 potions of healing',
      spells: 'Cantrips: Light\n1st level: Shield',
    })
  })

  // In this head each value stands above its label. The following tests put abilities and coins
  // beside it, so that the page has enough to pass as a form.
  const written = ['Mira Falk', 'NAME', 'Wizard 5', 'CLASS', 'High elf', 'RACE', 'Sage', 'BACKGROUND']
  const head = column(330, 735, 10, ...written, 'Neutral', 'ALIGNMENT', '30 ft', 'SPEED')
  const labels = ['STRENGTH', 'DEXTERITY', 'CONSTITUTION', 'INTELLIGENCE', 'WISDOM', 'CHARISMA']
  // All six differ, so a shift by one place shows in the comparison. They stand in the same order
  // as the labels and as the scores of a sheet, which lets the tests compare plain lists.
  const scores = ['16', '14', '13', '12', '9', '8']
  const coins = ['CP', 'SP', 'EP', 'GP', 'PP']
  // Sets texts side by side at one height, with a fixed distance between their left edges. An
  // empty text leaves its place free.
  const row = (y: number, step: number, ...texts: string[]) =>
    texts.flatMap((text, index) => column(40 + step * index, y, 0, text))
  // Interleaves the lists by ability: the first entry of each, then the second of each, and so on,
  // always for six abilities. A missing entry becomes an empty text, so the places after it don't
  // move up.
  const alternating = (...lists: string[][]) => labels.flatMap((_, index) => lists.map((list) => list[index] ?? ''))

  // The stray numbers are there to mislead. In the first case the 1 for inspiration stands 12
  // above "STRENGTH", just as far as the 16 below it; pairing upwards would give Strength 1 and
  // Dexterity 16. In the second case "+3" stands below "CHARISMA", where a reader that pairs
  // downwards would take it.
  test.each([
    [
      'scores below their labels, as far from the next one, under another number',
      [...column(40, 652, 12, '1', ...alternating(labels, scores)), ...column(60, 652, 0, 'INSPIRATION')],
      [...column(230, 250, 20, ...coins), ...column(255, 250, 20, '12', '7', '0', '1,250', '3')],
    ],
    [
      'scores above their labels, over another number',
      column(40, 640, 12, ...alternating(scores, labels), '+3', 'PROFICIENCY BONUS'),
      [...row(300, 24, '12', '7', '0', '1.250', '3'), ...row(290, 24, ...coins)],
    ],
    [
      'a table',
      [...column(40, 640, 14, ...labels), ...column(130, 640, 14, ...scores)],
      column(230, 250, 20, 'CP 12', 'SP 7', 'EP 0', 'GP 1,250 gp', 'PP 3'),
    ],
  ])('gives each score and each coin its own number: %s', (_, abilities, purse) => {
    const reading = sheetFromPrintedForm([...head, ...abilities, ...purse])
    expect(Object.values(sheetFromReading(reading).scores).map(String)).toEqual(scores)
    // The coins are the same in all cases, though written as "1,250", "1.250" or "1,250 gp". An
    // empty uncounted list shows that the 0 of EP was read as a count and not as a missing one.
    expect(reading).toMatchObject({
      name: 'Mira Falk',
      coins: { cp: 12, sp: 7, ep: 0, gp: 1250, pp: 3 },
      uncounted: [],
    })
  })

  test('names gold whose label was misread: nothing else would tell that it is missing', () => {
    // 231 stands at the height of "6R", the label that should read GP, and PP has no number beside
    // it. A reader that only knew the remaining labels could hand the 231 to another coin.
    const purse = [
      ...column(230, 300, 20, 'CP', 'SP', 'EP', '6R', 'PP'),
      ...column(255, 300, 20, '12', '7', '0', '231'),
    ]
    const reading = sheetFromPrintedForm([...head, ...column(40, 640, 14, ...labels), ...purse])
    // Gold stays 0, but GP must be among the uncounted ones. arrayContaining allows others there
    // as well, such as PP, whose box is empty.
    expect(reading).toMatchObject({ coins: { cp: 12, sp: 7, gp: 0 }, uncounted: expect.arrayContaining(['GP']) })
  })

  test('keeps a thing in its list that stands beside the empty box of a coin', () => {
    // The empty third count leaves a gap at height 260, and "Rope, 50 ft" from the list beside it
    // stands at that very height. Taken by height alone, the 50 would become the count of EP.
    const purse = [...column(230, 300, 20, ...coins), ...column(255, 300, 20, '12', '7', '', '1,250', '3')]
    const things = [...column(300, 270, 10, 'Spellbook', 'Rope, 50 ft', 'Soap'), ...column(290, 190, 0, 'EQUIPMENT')]
    const reading = sheetFromPrintedForm([...head, ...column(40, 640, 14, ...labels), ...purse, ...things])
    expect(reading).toMatchObject({ equipment: 'Spellbook\nRope, 50 ft\nSoap', coins: { cp: 12, ep: 0, gp: 1250 } })
  })

  test('gives each its own number, however its boxes are arranged', () => {
    // The fixed seed is there to give the same 300 layouts in each run, so a failure can be
    // repeated.
    const chance = new Chance(7)
    const modifiers = ['+3', '+2', '+1', '+1', '-1', '-1']
    for (let round = 0; round < 300; round += 1) {
      const order = chance.pick([
        [labels, scores],
        [scores, labels],
        [labels, modifiers, scores],
        [scores, labels, modifiers],
      ])
      // Every text within an ability is one step from the next, and the abilities are at least as
      // many steps apart as there are texts. So they never overlap, but at the smallest distance
      // all texts are evenly spaced, the hardest case, as no gap then shows where an ability
      // begins.
      const step = 9 + chance.below(14)
      const between = step * order.length + chance.below(25)
      const abilities = labels.flatMap((_, index) =>
        column(40, 640 - between * index, step, ...order.map((texts) => texts[index] ?? '')),
      )
      // Here EP has 5 instead of 0, since a count that wasn't found would also come out as 0 and
      // go unnoticed.
      const counts = ['12', '7', '5', '1,250', '3']
      const beside = 12 + chance.below(12)
      // The counts stand to the right of the coins, to the left, below or above. The rows begin at
      // the same x as the abilities and therefore go down to -300, where no ability reaches, even
      // with the widest spacing.
      const purse = chance.pick([
        [...column(230, 300, 20, ...coins), ...column(230 + beside, 300, 20, ...counts)],
        [...column(230, 300, 20, ...coins), ...column(216 - beside, 300, 20, ...counts)],
        [...row(-300, 24 + beside, ...coins), ...row(-310, 24 + beside, ...counts)],
        [...row(-300, 24 + beside, ...counts), ...row(-310, 24 + beside, ...coins)],
      ])
      const reading = sheetFromPage([...head, ...abilities, ...purse], '')
      expect(Object.values(sheetFromReading(reading).scores).map(String)).toEqual(scores)
      // toEqual compares the whole purse, so no coin may have anything beyond its own count.
      expect(reading?.coins).toEqual({ cp: 12, sp: 7, ep: 5, gp: 1250, pp: 3 })
    }
  })

  test('is read on a picture, too, where a modifier isn’t', () => {
    // The modifiers between label and score are misread, one of them as "5)". That one has a digit
    // and stands nearer to its label than the score does, but must not be taken as a score.
    const misread = alternating(labels, ['+3', '+2', 'aril', 'aril', '5)', '-1'], scores)
    const reading = sheetFromPrintedForm([...head, ...column(40, 640, 22, ...misread)])
    expect(Object.values(sheetFromReading(reading).scores).map(String)).toEqual(scores)
  })

  test('counts as one though its boxes stand in rows, as typed lines do', () => {
    // Heads, labels and numbers stand in rows as on a typed page, but the labels are those of a
    // form, partly below their values. The loose "1" and "+1" between the scores and the armor
    // class belong to nothing that is checked.
    const rows = [
      ['Mira Falk', 'Barbarian 5'],
      ['CHARACTER NAME', 'CLASS & LEVEL'],
      labels,
      ['5)', ...scores.slice(1)],
      ['', '1', '+1'],
      ['17', '31', '18'],
      ['ARMOR CLASS', 'HIT POINT MAXIMUM', 'CURRENT HIT POINTS'],
    ]
    const boxes = rows.flatMap((texts, at) => texts.flatMap((text, x) => column(40 + 90 * x, 700 - 18 * at, 0, text)))
    const reading = sheetFromPage(boxes, '')
    expect(reading).toMatchObject({ name: 'Mira Falk', classLevel: 'Barbarian 5', hitPoints: '18 / 31' })
    // Strength was misread as "5)". It is reported, not read as 5, and the other five scores stay
    // under their own names, so nothing else is unclear.
    expect(reading && unclearSheetTexts(reading)).toEqual([{ field: 'scores.str', label: 'Strength', text: '5)' }])
  })

  test('names a count that may be another coin’s, and leaves out scores that could be moved by one', () => {
    // Without the first score, each remaining number stands exactly 12 below one label and 12
    // above the next. The 14 could belong to Strength as well as to Dexterity, and nothing at the
    // top settles it.
    const abilities = column(40, 640, 12, ...alternating(['', ...scores.slice(1)], labels))
    const reading = sheetFromPrintedForm([
      ...head,
      ...abilities,
      ...row(300, 60, ...coins),
      ...column(244, 300, 0, '150'),
    ])
    // GP stands at x 220 and PP at 280, and the 150 between them at 244 may belong to either.
    // Neither gets it, and both are named together with the number so that a person can assign it.
    expect(reading).toMatchObject({ coins: emptyCoins(), uncounted: ['CP', 'SP', 'EP', 'GP 150', 'PP 150'] })
    expect(Object.values(reading?.abilities ?? {}).map(({ score }) => score)).toEqual(['', '', '', '', '', ''])
  })

  // Two labels with values below them aren't enough for a form: ordinary text can contain such
  // words, too.
  test('is none where labels only stand in a text', () =>
    expect(sheetFromPrintedForm(column(50, 700, 12, 'Equipment', 'Rope', 'Race', 'Elf', 'and more'))).toBeUndefined())
})

describe('a page that was typed', () => {
  /** Rows of texts with where they begin, one below the other. */
  const page = (...rows: [x: number, text: string][][]) =>
    rows.flatMap((row, at) =>
      row.map(([x, text]) => ({ text, x, y: 700 - 20 * at, size: 11, width: 5 * text.length, page: 1 })),
    )
  // Left edges of six columns, 50 apart. The tables of the following tests use them as well, not
  // only the abilities.
  const abilities = [60, 110, 160, 210, 260, 310]
  // Puts each text at the next column. Empty texts are kept, so a caller that wants a truly empty
  // cell has to filter them out; the positions are set by then and don't move.
  const across = (...texts: string[]) => texts.map((text, at): [number, string] => [abilities[at] ?? 0, text])

  test('keeps each row of its tables together, and forgets nothing', () => {
    // The ring has no quantity, and its 25 stays in the third column, so it must be read as a
    // value. "the sea" stands only 12 below "Spear of", while rows are 20 apart: it is the rest of
    // a wrapped name and no row of its own. The second page begins with attacks, which ends the
    // table.
    const reading = sheetFromTypedPage([
      ...page(
        [[220, 'The Book of Ana']],
        [[56, 'Name: Ana']],
        [[56, 'Class: Wizard 5']],
        across('STR', 'DEX', 'CON', 'INT', 'WIS', 'CHA'),
        [[20, 'Score'], ...across('8', '14', '13', '18', '12', '10')],
        [[56, 'AC 13 | HP 27/31 | Speed 30 ft']],
        [[56, 'Inventory']],
        across('Item', 'Qty', 'Value'),
        // On a photo.
        [
          [60, 'Torch  |  5'],
          [160, '1 cp'],
        ],
        across('Ring', '', '25').filter(([, text]) => text),
        across('Spear of', '2'),
      ),
      { text: 'the sea', x: 60, y: 488, size: 11, width: 35, page: 1 },
      ...page(
        [[56, 'Attacks']],
        [[56, 'Longsword +7 (1d8+4 slashing)']],
        [[56, 'Gear']],
        [[56, 'Potion of healing (50 gp each) x3']],
        [[56, 'Ruby worth 100 gp']],
        [[56, '2 rings - 5 gp each']],
        [[56, 'Dart']],
        [[56, 'x4']],
        [[56, 'Money']],
        [[56, '45 gp, 12 sp']],
        [[56, 'Backstory']],
        [[56, 'Her father mended nets.']],
      ).map((line) => ({ ...line, page: 2 })),
    ])
    expect(reading).toMatchObject({ hitPoints: '27 / 31', coins: { gp: 45, sp: 12 } })
    // What belongs to no field is kept: the title above the name and the text of the backstory.
    // The heading "Backstory" itself isn't.
    expect(reading?.other).toBe('The Book of Ana\nHer father mended nets.')
    const { scores, ac, attacks, equipment } = sheetFromReading(reading)
    expect([Object.values(scores), ac]).toEqual([[8, 14, 13, 18, 12, 10], 13])
    expect(attacks).toMatchObject([{ name: 'Longsword', bonus: 7, damage: '1d8+4' }])
    // A value without a unit counts as gold, so 25 becomes 2500 copper. Prices are for one piece,
    // also in "2 rings - 5 gp each". "x4" on a line of its own gives the dart above it its
    // quantity.
    expect(equipment).toMatchObject([
      { name: 'Torch', quantity: 5, unitCopper: 1 },
      { name: 'Ring', quantity: 1, unitCopper: 2500 },
      { name: 'Spear of the sea', quantity: 2 },
      { name: 'Potion of healing', quantity: 3, unitCopper: 5000 },
      { name: 'Ruby', quantity: 1, unitCopper: 10_000 },
      { name: 'rings', quantity: 2, unitCopper: 500 },
      { name: 'Dart', quantity: 4 },
    ])
  })

  // A title counts only where it is one: a "Name:" label overrides it, and "A wizard lives here"
  // is a sentence, so nobody is named. The clock and battery of a phone's screen and the words
  // "Character sheet" aren't names either. Levels of several classes are added, 3 + 2 = 5, and
  // without any the level is 1.
  test.each([
    [['Ana Flint', 'Half-elf ranger 4'], 'Ana Flint', 'Half-elf', 4],
    [['Ana Flint \u2013 Level 4 Ranger (Hunter)'], 'Ana Flint', '', 4],
    [['Ana, human fighter 3 / rogue 2'], 'Ana', 'human', 5],
    [['Ana Flint', 'Paladin 5 / Sorcerer 2 (Devotion, Draconic)'], 'Ana Flint', '', 7],
    [['Ana Flint', 'Human monk, 4th level'], 'Ana Flint', 'Human', 4],
    [['Ana Flint', 'Lvl 4 monk | Criminal'], 'Ana Flint', '', 4],
    [['Sheet of 2026, ranger 4', 'Name: Ana', 'Class: Monk 2'], 'Ana', '', 2],
    [['Mia', 'Elf wizard', 'HP 12'], 'Mia', 'Elf', 1],
    [['The ranger', 'A wizard lives here', 'HP 12'], '', '', 1],
    [['Ana Flint', 'Elf Ranger (of a very long path) \u2014', 'Level 4'], 'Ana Flint', 'Elf', 4],
    [['19:42 5G 83%', 'Notes Done', 'Ana Flint', 'Elf ranger, level 4'], 'Ana Flint', 'Elf', 4],
    [['Ana Flint', 'Class: Ranger 4'], 'Ana Flint', '', 4],
    [['Character sheet', 'Class: Ranger 4'], '', '', 4],
    // In bold, labels often have no colon.
    [['Ana Flint', 'Race Elf', 'Class Ranger Level 4'], 'Ana Flint', 'Elf', 4],
    [['Name Ana Player Bo', 'Class Ranger 4', 'Race Elf'], 'Ana', 'Elf', 4],
  ])('says in its title who it is: %j', (lines, name, species, level) => {
    // The line of scores is added to each case, so that even the shortest title is followed by
    // something that marks a character. Each line is one text at the same left edge.
    const reading = sheetFromTypedPage(
      page(...[...lines, 'STR 8 DEX 16 CON 12'].map((line) => [[56, line] as [number, string]])),
    )
    expect(reading?.name).toBe(name)
    // Neither a background behind a bar nor an opening bracket without its closing one may remain
    // in the class. The long path in brackets is the case where cutting the text could leave such
    // a bracket.
    expect(reading?.classLevel).not.toMatch(/Criminal|\([^)]*$/)
    expect(sheetFromReading(reading)).toMatchObject({ species, level })
  })

  test('may have its counts at the right edge of their column, beside the next one', () => {
    // The counts begin at 165, closer to "Notes" at 180 than to "Qty" at 120. Going by the nearest
    // heading would make them notes and leave each quantity at 1. The cheese has no note, so its
    // count can't be recognized by a neighbour to its right.
    const things = [
      ['Axe', '4', 'blunt'],
      ['Cheese', '3'],
    ].map(([name = '', count = '', note = '']): [number, string][] => [
      [56, name],
      [165, count],
      ...(note ? [[180, note] as [number, string]] : []),
    ])
    const head: [number, string][] = [
      [56, 'Item'],
      [120, 'Qty'],
      [180, 'Notes'],
    ]
    const reading = sheetFromTypedPage(page([[56, 'Name: Ana']], [[56, 'Class: Monk 2']], head, ...things))
    expect(sheetFromReading(reading).equipment).toMatchObject([
      { name: 'Axe', quantity: 4 },
      { name: 'Cheese', quantity: 3 },
    ])
  })

  test('may have its labels below its numbers', () => {
    // Gives two rows, the numbers first and their labels below them.
    const below = ([numbers, labels]: string[][]) => [across(...(numbers ?? [])), across(...(labels ?? []))]
    const boxes = [
      [
        ['8', '16', '12', '13', '10', '14'],
        ['STR', 'DEX', 'CON', 'INT', 'WIS', 'CHA'],
      ],
      [
        ['15', '42', '35'],
        ['AC', 'HP', 'Speed'],
      ],
      [
        ['0', '63', '4', '11'],
        ['PP', 'GP', 'SP', 'CP'],
      ],
    ]
    // The empty row before each box moves it down by another 20. Its numbers are then 40 below the
    // labels of the box above but only 20 above their own, and this is what tells which labels
    // they belong to.
    const rows = [[[56, 'Ana Flint']], [[56, 'Elf ranger 4']], ...boxes.flatMap((box) => [[], ...below(box)])]
    const reading = sheetFromTypedPage(page(...(rows as [number, string][][])))
    expect(reading).toMatchObject({ name: 'Ana Flint', coins: { pp: 0, gp: 63, sp: 4, cp: 11 } })
    const { scores, ac, maxHp, speed } = sheetFromReading(reading)
    expect([Object.values(scores), ac, maxHp, speed]).toEqual([[8, 16, 12, 13, 10, 14], 15, 42, '35'])
  })

  test('may have the whole party in a table, of whom the first one counts', () => {
    const table = [
      across('Name', 'Class', 'Level', 'Gold'),
      across('Ana', 'Monk', '4', '45'),
      across('Bo', 'Bard', '3', '112'),
    ]
    const reading = sheetFromTypedPage(page(...table))
    expect(reading).toMatchObject({ name: 'Ana', classLevel: 'Monk 4', coins: { gp: 45 } })
    // The reading takes only the first character, but the text made from the same table must still
    // name everybody, so that one of them can be chosen.
    expect(charactersIn(typedText(page(...table))).map(({ name }) => name)).toEqual(['Ana', 'Bo'])
  })

  test('may be a chatbot’s answer with its marks, whose bars don’t stand below each other', () => {
    // Each line is a single text, so the cells have no positions of their own and must be found by
    // the bars. The row of hyphens is no data, and the modifiers in brackets must not be taken for
    // scores.
    const lines = [
      '## Ana',
      '**Class:** Ranger 7',
      '| STR | DEX | CON | INT | WIS | CHA |',
      '|-----|-----|-----|-----|-----|-----|',
      '| 12 (+1) | 18 (+4) | 14 (+2) | 10 (+0) | 15 (+2) | 8 (-1) |',
      '### Equipment',
      '- **Longbow**',
      '💰 54 gp',
    ]
    const reading = sheetFromTypedPage(page(...lines.map((line): [number, string][] => [[56, line]])))
    const sheet = sheetFromReading(reading)
    expect(reading?.coins.gp).toBe(54)
    expect(Object.values(sheet.scores)).toEqual([12, 18, 14, 10, 15, 8])
    expect(sheet).toMatchObject({ level: 7, equipment: [{ name: 'Longbow' }] })
  })

  test('may count its money among its goods, with headings and sums between them', () => {
    // "Weapons" and "Gear" have no other cells and are headings, and the subtotal is a sum, not a
    // thing. The gold row says 340 both as quantity and as value; it is the same money once, not
    // 680 and not 340 × 340.
    const reading = sheetFromTypedPage(
      page(
        [[60, 'Name: Ana']],
        [[60, 'Class: Wizard 5']],
        ...[
          'Item|Qty|Value',
          'Weapons',
          'Pike|2|5 gp',
          'Weapons subtotal|2|10 gp',
          'Gold|340|340 gp',
          'Gear',
          'Rope|3|1 gp',
        ].map((row) => row.split('|').map((text, at): [number, string] => [60 + 150 * at, text])),
      ),
    )
    expect(reading).toMatchObject({ coins: { gp: 340 } })
    expect(sheetFromReading(reading).equipment).toMatchObject([
      { name: 'Pike', quantity: 2, unitCopper: 500 },
      { name: 'Rope', quantity: 3, unitCopper: 100 },
    ])
  })

  test('may have two facts in a row of a spreadsheet, with a column between them', () => {
    // The pairs stand in columns 50 apart, like cells of one table. Each label takes only the cell
    // to its right, so the speed must end before "Proficiency".
    const rows = [across('Speed', '25 ft', 'Proficiency', '+3'), across('STR', '8', 'DEX', '16', 'CON', '14')]
    const reading = sheetFromTypedPage(page([[60, 'Name: Ana']], [[60, 'Class: Wizard 5']], ...rows))
    expect(reading).toMatchObject({ speed: '25 ft', proficiency: '+3' })
  })

  test('may part thousands by a space', () => {
    // Taking the number next to the unit would give 200 gp, and the first one would give 1.
    const reading = sheetFromTypedPage(page([[60, 'Name: Ana']], [[60, 'Class: Wizard 5']], across('Gold', '1 200 gp')))
    expect(reading).toMatchObject({ coins: { gp: 1200 } })
  })

  // The amount stands under whichever heading fits: under the value if there is no quantity or the
  // quantity is 1, under the quantity if the value is empty. In the last case the heading says
  // silver, but the row itself says gold, so 1200 are gold pieces. The row must also vanish from
  // the goods.
  test.each([
    ['Item|Value', 'Pike|5 gp', 'Gold|1200', 'Rope|1 gp'],
    ['Item|Qty', 'Pike|1', 'Gold|1 200', 'Rope|1'],
    ['Item|Qty|Value', 'Pike|1|5 gp', 'Gold|1|1200 gp', 'Rope|1|1 gp'],
    ['Item|#|Value (sp)', 'Pike|1|50', 'Gold|1200|', 'Rope|1|10'],
  ])('loses no coins in a table of %s', (...rows) => {
    const table = rows.map((row) => across(...row.split('|')))
    const reading = sheetFromTypedPage(page([[60, 'Name: Ana']], [[60, 'Class: Wizard 5']], ...table))
    expect(reading).toMatchObject({ coins: { gp: 1200 } })
    expect(sheetFromReading(reading).equipment).toMatchObject([{ name: 'Pike' }, { name: 'Rope' }])
  })

  test('may have its coins beside its goods, as spreadsheets do', () => {
    // The last two columns are a second table that only shares its rows with the goods. The 143
    // must not become part of the mace, and the rope's row simply has no coins. 5 sp are 50
    // copper.
    const reading = sheetFromTypedPage(
      page(
        [[56, 'Name: Ana']],
        [[56, 'Class: Monk 2']],
        [[56, 'Race: Elf']],
        across('Item', 'Qty', 'Value', 'Coins', 'Amount'),
        across('Mace', '1', '5 gp', 'Gold', '143'),
        across('Ration', '7', '5 sp', 'Silver', '26'),
        across('Rope', '2', '1 gp'),
      ),
    )
    expect(reading).toMatchObject({ coins: { gp: 143, sp: 26 } })
    expect(sheetFromReading(reading).equipment).toMatchObject([
      { name: 'Mace', quantity: 1, unitCopper: 500 },
      { name: 'Ration', quantity: 7, unitCopper: 50 },
      { name: 'Rope', quantity: 2, unitCopper: 100 },
    ])
  })

  // The two headings share one line, so lists below them would be read across, mixing goods into
  // attacks. Undefined says that this reader can't tell them apart.
  test('in two columns isn’t read across them', () =>
    expect(
      sheetFromTypedPage(page([[56, 'Name: Ana']], [[56, 'Class: Monk 2']], across('Attacks', '', '', 'Equipment'))),
    ).toBeUndefined())
})

// In the actor, the race is an id that must be looked up among the items, and the chest's 9 gp are
// added to the 3 carried. The 3 gp in the biography are only text. In the builder's export,
// Charisma is 15 + 2 = 17: the race's bonus counts, the item's doesn't. Constitution 15 adds 2 for
// each of two levels, so the maximum is 13 + 4 = 17, and with 5 removed 12 are left.
test.each([
  [
    'a tabletop’s actor',
    {
      name: 'Ben',
      system: {
        abilities: { str: { value: 16, mod: 3, proficient: 1 }, dex: { value: 10, mod: 0 } },
        details: { level: 4, race: 'x4Kd', bond: 'His ship', biography: { value: '<p>Owes 3 gp</p>' } },
        skills: { ste: { proficient: 1, total: 5 }, arc: { total: 2 }, his: { value: 2 } },
        currency: { gp: 3 },
      },
      items: [
        { type: 'race', name: 'Elf', _id: 'x4Kd', system: {} },
        { type: 'container', name: 'Chest', system: { quantity: 1, currency: { gp: 9, sp: 2 } } },
        { type: 'loot', name: 'Idol', system: { quantity: 1, price: { value: 75, denomination: 'gp' } } },
        { type: 'equipment', name: 'Shield' },
        { type: 'weapon', name: 'Dart', system: { quantity: 5 } },
        { type: 'feat', name: 'Alert', system: {} },
        { type: 'spell', name: 'Sleep', system: { level: 1 } },
      ],
    },
    {
      classLevel: 'Level 4',
      race: 'Elf',
      saves: { str: 'trained', dex: '' },
      skills: [{ name: 'History', bonus: 'expertise' }, { name: 'Stealth' }],
      coins: { gp: 12, sp: 2 },
      equipment: 'Chest\nIdol (75 gp each)\nShield\nDart × 5',
      spells: 'Level 1: Sleep',
      features: 'Alert',
      bonds: 'His ship',
      other: 'Biography: Owes 3 gp',
    },
  ],
  [
    'a character builder’s export',
    {
      name: 'Cleo',
      stats: [3, 6].map((id) => ({ id, value: 15 })),
      modifiers: {
        race: [{ type: 'bonus', subType: 'charisma-score', value: 2 }],
        class: [
          { type: 'proficiency', subType: 'charisma-saving-throws' },
          { type: 'proficiency', subType: 'sleight-of-hand' },
          { type: 'proficiency', subType: 'lute', friendlySubtypeName: 'Lute' },
        ],
        item: [{ type: 'bonus', subType: 'charisma-score', value: 2 }],
      },
      baseHitPoints: 13,
      removedHitPoints: 5,
      alignmentId: 10,
      inventory: [{ definition: { name: 'Lute' }, quantity: 1 }],
      customItems: [{ name: 'Lucky bone', quantity: 1, cost: 3 }],
      classes: [{ level: 2, definition: { name: 'Bard' } }],
      classSpells: [{ spells: [{ definition: { name: 'Sleep', level: 1 } }] }],
      feats: [{ definition: { name: 'Alert' } }],
      notes: { enemies: 'Dain' },
    },
    {
      spells: 'Level 1: Sleep',
      features: 'Alert',
      other: 'enemies: Dain',
      name: 'Cleo',
      classLevel: 'Bard 2',
      alignment: '',
      hitPoints: '12 / 17',
      saves: { cha: 'trained' },
      skills: [{ name: 'Sleight of Hand', bonus: 'trained' }],
      proficiencies: 'Lute',
      equipment: 'Lute\nLucky bone (3 gp each)',
      abilities: { cha: { score: '17' } },
    },
  ],
  ['plain JSON', { name: 'Dain', abilities: { str: 12 } }, { name: 'Dain', abilities: { str: { score: '12' } } }],
  [
    'JSON written by hand',
    { name: 'Ed', class: 'Rogue', level: 3, strength: 8, Dexterity: 17, con: 12, hp: 21, attacks: ['Club +1 1d4'] },
    {
      name: 'Ed',
      classLevel: 'Rogue 3',
      abilities: { str: { score: '8' }, dex: { score: '17' } },
      hitPoints: '21',
      attacks: 'Club +1 1d4',
    },
  ],
  [
    'JSON with lists of things',
    {
      name: 'Mika',
      stats: { str: 8, dex: 18, con: 14 },
      inventory: [{ name: 'Dagger', qty: 2, value: '200 gp' }, 'Rope'],
      money: { gp: 9 },
    },
    { abilities: { str: { score: '8' } }, equipment: 'Dagger × 2 (200 gp)\nRope', coins: { gp: 9 } },
  ],
  [
    'JSON with parts',
    { name: 'Flo', abilities: {}, class: 'Monk 2', hp: { current: 9, max: 15 }, currency: { gp: 12.125, sp: '1.250' } },
    { hitPoints: '9 / 15', coins: { gp: 0, sp: 1250 }, uncounted: ['GP: 12.1250'] },
  ],
  [
    'JSON with names of its own',
    {
      character: {
        name: 'Gia',
        classes: [{ name: 'Monk', level: 2, subclass: 'Open hand' }],
        ability_scores: { strength: 8, dexterity: { value: 17 }, wisdom: 15 },
        combat: { armor_class: 15, hit_points: { maximum: 15, current: 9 } },
        inventory: { weapons: [{ name: 'Dart', quantity: 10 }], gear: ['Rope'], currency: { gold: 4 } },
        spells: { cantrips: ['Light'], level_1: ['Sleep', 'Shield'] },
      },
    },
    {
      name: 'Gia',
      classLevel: 'Monk 2 Open hand',
      abilities: { str: { score: '8' }, dex: { score: '17' } },
      armorClass: '15',
      hitPoints: '9 / 15',
      equipment: 'Dart × 10\nRope',
      spells: 'cantrips: Light\nlevel 1: Sleep, Shield',
      coins: { gp: 4 },
    },
  ],
  [
    'JSON whose parts are lists',
    [
      {
        name: 'Hal',
        abilities: [{ name: 'Strength', score: 16, modifier: 3 }, { ability: 'DEX', value: 12 }, { CON: 14 }],
        skills: [
          { name: 'Stealth', bonus: 7 },
          { name: 'Nature', proficient: true },
          'Arcana (expertise)',
          'History +2',
          'Sailing',
        ],
        resources: { rage: { count: 3, recharge: 'long rest' } },
        saving_throws: { str: true, dex: false, con: 4 },
        coins: [
          { type: 'gp', amount: 12 },
          { name: 'Silver', quantity: 4 },
        ],
        equipment: [
          { name: 'Ruby', cost: { amount: 50, unit: 'gp' } },
          { name: 'Cup', value_gp: 25 },
        ],
      },
    ],
    {
      abilities: { str: { score: '16' }, dex: { score: '12' }, con: { score: '14' } },
      skills: [
        { name: 'Arcana', bonus: 'expertise' },
        { name: 'History', bonus: '+2' },
        { name: 'Nature', bonus: 'trained' },
        { name: 'Stealth', bonus: '7' },
      ],
      saves: { str: 'trained', dex: '', con: '4' },
      coins: { gp: 12, sp: 4 },
      equipment: 'Ruby (50 gp)\nCup (25 gp)',
      other: 'skills: Sailing trained\nresources rage: 3\nresources rage recharge: long rest',
    },
  ],
  [
    'JSON that calls features abilities',
    { name: 'Ida', str: 8, dex: 12, con: 14, abilities: [{ name: 'Rage' }, { name: 'Darkvision', range: '60 ft' }] },
    { other: 'abilities: Rage\nDarkvision (60 ft)' },
  ],
])('%s is read', (_, document, reading) => expect(sheetFromJson(document)).toMatchObject(reading))

test('lists of objects in JSON are goods, attacks, spells and resources, whose other numbers count nothing', () => {
  const reading = sheetFromJson({
    name: 'Ilvane',
    class: 'Chronomancer',
    stats: { str: 8, dex: 18, con: 14 },
    level: 7,
    inventory: [
      { name: 'Rope', quantity: 1, weight: 10 },
      { name: 'Arrows', quantity: 20, weight: 0.05, value: '5 cp', fletching: 'raven' },
      { item: 'Ruby', count: 2, price: 50 },
    ],
    attacks: [{ name: 'Void lance', attack_bonus: 7, damage: '2d8+3', damage_type: 'force' }],
    spells: [
      { name: 'Haste', level: 3, cost: '5 points' },
      { name: 'Light', level: 'cantrip' },
    ],
    resources: [
      { name: 'Spell points', current: 24, max: 38 },
      { name: 'Sanity', current: 12, max: 15 },
    ],
  })
  // A number without a unit is no value: the ruby's price of 50 stays in its name, while "5 cp"
  // becomes 5 copper. Unknown fields such as the fletching also go into the name. What the spell
  // costs is kept in the notes and makes neither coins nor a resource.
  expect(sheetFromReading(reading)).toMatchObject({
    equipment: [
      { name: 'Rope', quantity: 1, weight: 10 },
      { name: 'Arrows (raven)', quantity: 20, weight: 0.05, unitCopper: 5 },
      { name: 'Ruby (price 50)', quantity: 2 },
    ],
    attacks: [{ name: 'Void lance', bonus: 7, damage: '2d8+3' }],
    spells: [
      { name: 'Haste', level: 3 },
      { name: 'Light', level: 0 },
    ],
    resources: [
      { name: 'Spell points', current: 24, max: 38 },
      { name: 'Sanity', current: 12, max: 15 },
    ],
    notes: expect.stringContaining('5 points'),
  })
})

test('money of another kind is named, since nothing of it is counted', () => {
  // The gear holds a ruby with a price in gold, so each case already has "gp" somewhere outside
  // the purse. That must not pass for counted money when the purse itself holds something else.
  const unclear = (money: string) => {
    const reading = sheetFromJson({ name: 'Rook', str: 8, dex: 18, con: 14, gear: ['Ruby (50 gp)'], money })
    return reading && unclearSheetTexts(reading).map(({ label, text }) => `${label}: ${text}`)
  }
  expect(unclear('4,500 credits')).toEqual(['Coins: money: 4,500 credits'])
  expect(unclear('45 gp')).toEqual([])
  expect(unclear('150 gp 500 gp')).toEqual([])
  // A purse of 0 has nothing to lose, so it isn't named even though it has no unit.
  expect(unclear('0')).toEqual([])
})

// A single score beside a name isn't enough, as settings or data files may have such fields by
// chance.
test('a file that only has a name is no character', () =>
  expect(sheetFromJson({ name: 'coins', version: '2.1', strength: 8 })).toBeUndefined())

test('what one reading lacks comes from the other', () => {
  const form = sheetFromFormFields({ Name: 'Ana', Str: '8' })
  const text = sheetFieldsFromText('Name: Anna\nRace: Elf\nSTR 9 (-1)\n4 gp')
  // The first reading wins wherever it has something, so "Ana" and the 8 stay. Gaps are filled
  // even within one ability: the score comes from the form and its modifier from the text.
  expect(combineSheetReadings(form, text)).toMatchObject({
    name: 'Ana',
    race: 'Elf',
    abilities: { str: { score: '8', modifier: '-1' } },
    coins: { gp: 4 },
  })
  // toBe demands the very same object, so with nothing to combine the other reading is passed on
  // and not rebuilt.
  expect(combineSheetReadings(undefined, text)).toBe(text)
})

// A modifier that is given wins over the score, even if they disagree: +2 stays at a score of 10.
// Otherwise it is half of what the score has above 10, rounded down: 15 gives 2. An empty score
// counts like 0 and gives -5, while a word gives an empty text.
test.each([
  ['+2', 10, '+2'],
  [3, 10, '+3'],
  ['', 15, '+2'],
  ['', '', '-5'],
  ['', 'high', ''],
])('the modifier %j for a score of %j reads %s', (modifier, score, text) =>
  expect(modifierText(modifier, score)).toBe(text),
)

test('the same sheet makes the same character as a form, as text and as JSON', () => {
  const form = sheetFromFormFields({
    CharacterName: 'Ana Flint',
    ClassLevel: 'Rogue 3 / Wizard 2',
    Race: 'Halfling',
    Background: 'Sailor',
    Alignment: 'Chaotic good',
    XP: '6,500',
    STR: 8,
    DEX: '17',
    CON: 12,
    INT: 14,
    WIS: 10,
    CHA: 13,
    'ST Dexterity': '+6',
    Stealth: '+9',
    'Sleight of Hand': '+6',
    AC: 14,
    Initiative: '+3',
    Speed: '25 ft',
    ProfBonus: '+3',
    HD: '5d8',
    HPMax: 31,
    HPCurrent: 27,
    GP: 15,
    SP: 4,
    PersonalityTraits: 'Never sits still.\nHums.',
    Ideals: 'Freedom',
    'Features and Traits': 'Sneak attack\nLuck (1 / 2)',
    AttacksSpellcasting: 'Dagger · +6 · 1d4+3 piercing',
    Equipment: 'Rope\nTorch × 5',
    Spells: 'Cantrips: Light, Message\nLevel 1: Shield',
  })
  const text = sheetFieldsFromText(`Character Name: Ana Flint
Class & Level: Rogue 3 / Wizard 2
Race: Halfling
Background: Sailor
Alignment
Chaotic good
Experience Points: 6,500
STR 8 (\u22121)
DEX 17 (+3)
Constitution: 12 (+1)
INT 14 (+2)
WIS 10 (+0)
CHA 13 (+1)
DEX save: +6
Stealth +9
Sleight of Hand +6
Armor Class: 14
Initiative: +3
Speed: 25 ft
Proficiency Bonus: +3
Hit Dice: 5d8
HP 27/31
15 gp, 4 sp
Personality Traits
Never sits still.
Hums.
Ideals
Freedom
Features and Traits:
Sneak attack
Luck (1 / 2)
Attacks and Spellcasting
Dagger · +6 · 1d4+3 piercing
Equipment
Rope
Torch × 5
Spells
Cantrips: Light, Message
Level 1: Shield
`)
  // The JSON is the form's own reading, written out and parsed again. So the JSON reader must
  // accept the shape of a reading as it is, without loss on the way.
  const json = sheetFromJson(JSON.parse(JSON.stringify(form)))
  const character = sheetFromReading(form)
  expect(sheetFromReading(text)).toEqual(character)
  expect(sheetFromReading(json)).toEqual(character)
  // The purse is compared on the readings, since the sheets compared above don't show where the
  // coins came from.
  expect([text?.coins, json?.coins]).toEqual([form?.coins, form?.coins])
  // Equality alone would also hold if all three lost the same fact, so the main values are given
  // as well. DEX 17 gives +3, which leaves 3 of the save's +6 and 6 of Stealth's +9.
  expect(character).toMatchObject({
    level: 5,
    scores: { dex: 17 },
    saves: { dex: { extra: 3 } },
    skills: { Stealth: { extra: 6 } },
    hp: 27,
    maxHp: 31,
    attacks: [{ name: 'Dagger', bonus: 6 }],
    equipment: [{ name: 'Rope' }, { name: 'Torch', quantity: 5 }],
    spells: [{ level: 0 }, { level: 0 }, { name: 'Shield', level: 1 }],
    resources: [{ name: 'Luck', current: 1, max: 2 }],
  })
})

test('attacks, spells and bonuses are found where nothing stands above them', () => {
  // No heading announces attacks or spells here, so their own form must give them away. "Level 3:
  // Assassinate" looks like a list of spells and "+5 to hit" like an attack, but they are neither.
  // The comma at the end of "Message," shows that the cantrips go on in the next line.
  const chat = `Name: Wenzel Brauer
STR 8 DEX 17 CON 13 INT 12 WIS 10 CHA 14
Skills: Stealth +7, Sleight of Hand +5
Saving Throws Dex +5, Int +3
Rapier +5 1d8+3 piercing
Shortbow (+5, 1d6+3)
Hit dice 3d8 + 2d6
Gear: rope
Level 3: Assassinate
Spellcasting: DC 13, +5 to hit
Cantrips: Mage Hand, Message,
Light
1st (2 slots): Disguise Self
Notes: owes 50 gp`
  const sheet = sheetFromReading(sheetFieldsFromText(chat))
  // The abilities are subtracted from the bonuses: INT 12 gives +1, so the save of +3 has 2 extra,
  // and DEX 17 gives +3, so Stealth +7 has 4. The list of two attacks also proves that the line on
  // spellcasting isn't a third.
  expect(sheet).toMatchObject({
    scores: { dex: 17, int: 12 },
    saves: { dex: { extra: 2 }, int: { extra: 2 } },
    skills: { Stealth: { extra: 4 }, 'Sleight of Hand': { extra: 2 } },
    attacks: [{ name: 'Rapier', bonus: 5 }, { name: 'Shortbow' }],
    equipment: [{ name: 'rope' }],
    hitDice: '3d8 + 2d6',
  })
  expect(sheet.spells.map(({ name, level }) => `${level} ${name}`)).toEqual([
    '0 Mage Hand',
    '0 Message',
    '0 Light',
    '1 Disguise Self',
  ])
})

test('what stands below a long line is no part of it, and an attack among the spells is one', () => {
  // A full line often continues in the next one, which is why two long lists are followed by
  // something unrelated. "money 96gp 12sp" and "Arcane Recovery" must not be glued to the last
  // thing before them.
  const text = `Name: Ida
Class: Fighter 3
STR 16 DEX 12 CON 14 INT 13 WIS 10 CHA 8
Attacks
Longsword +5 1d8+3 slashing
Equipment: chain mail, longsword, shield, explorer's pack, rope, ten torches
money 96gp 12sp
Second Wind
Spells
Cantrips: Light, Mage Hand, Prestidigitation, Minor Illusion
Arcane Recovery
Fire Bolt +3 1d10 fire`
  const { attacks, equipment, spells } = sheetFromReading(sheetFieldsFromText(text))
  // The fire bolt stands below the spells, but its bonus and dice make it an attack.
  expect(attacks.map(({ name }) => name)).toEqual(['Longsword', 'Fire Bolt'])
  // toContain looks for exactly this name, so it fails as soon as the next line is joined to it.
  expect(equipment.map(({ name }) => name)).toContain('ten torches')
  expect(spells.map(({ name }) => name)).toContain('Minor Illusion')
})

test.each(['', 'Spells\n'])('a spellbook goes on where its page was too narrow for a level (%j)', (heading) => {
  // The opposite of the test above: here the lines do go on. "Disguise" and "Self" are one spell,
  // as are "Unseen" and "Servant", although the second half stands on a line of its own. With an
  // empty heading, only "Cantrips:" tells that the spells begin.
  const book = `Name: Wenzel
Class: Wizard 5
STR 8 DEX 17 CON 13 INT 16 WIS 10 CHA 14
${heading}Cantrips: Light, Mage Hand
1st level: Alarm, Burning Hands, Charm Person, Disguise
Self, Feather Fall, Find Familiar, Fog Cloud, Grease, Unseen
Servant
2nd level: Blur, Invisibility, Misty Step, Suggestion, Web
Rapier +5 1d8+3 piercing
Equipment: dagger, explorer's pack, bedroll, potion of Greater
Healing
45 gp`
  const { spells, attacks, equipment } = sheetFromReading(sheetFieldsFromText(book))
  expect(
    Map.groupBy(spells, ({ level }) => level)
      .get(1)
      ?.map(({ name }) => name),
  ).toEqual(
    'Alarm,Burning Hands,Charm Person,Disguise Self,Feather Fall,Find Familiar,Fog Cloud,Grease,Unseen Servant'.split(
      ',',
    ),
  )
  // If the rapier below the spells were taken as one of them, it would be the last instead of Web.
  expect(spells.at(-1)).toMatchObject({ name: 'Web', level: 2 })
  expect(attacks).toMatchObject([{ name: 'Rapier' }])
  expect(equipment.at(-1)).toMatchObject({ name: 'potion of Greater Healing' })
})

// The level may stand above its spells, before them, in a column or behind each name in brackets.
// Other numbers must not disturb it: the save DC, the count of slots in "Level 1 - 4 slots" and
// the "+5 AC" in a remark. Asterisks, crosses and the word "none" are no spells.
test.each([
  'Spellbook\n1st Level\nAlarm\nShield\n2nd Level\nWeb',
  'Spellbook:\nLevel 1: *Alarm*, Shield*\nLevel 2: Web',
  'Spells\nLvl 1: Alarm, Shield\nLvl 2: Web',
  'Spells\nLevel Spell Prepared\n0 Light x\n1 Alarm x\n1 - Shield\n2 Web x',
  'SPELLCASTING\nSpell Save DC: 15\nLevel 1 - 4 slots: Alarm, Shield\nLevel 2 - 3 slots: Web',
  'Prepared Spells (3)\nAlarm (1st)\nShield (1st): reaction, +5 AC\nWeb (2nd)',
  'Cantrips Known: none\n1st Level Spells\nAlarm, Shield\n2nd Level Spells\nWeb',
])('the spells of %j have their levels', (lines) => {
  const { spells, equipment } = typedSheet(`Name: Bram\nClass: Wizard 5\nSTR 8\n${lines}\nEquipment: spellbook, rope`)
  // Only some of the cases list a cantrip, so these are left out and one expectation fits all.
  const known = spells.filter(({ level }) => level > 0).map(({ name, level }) => `${name} ${level}`)
  expect(known).toEqual(['Alarm 1', 'Shield 1', 'Web 2'])
  expect(equipment).toHaveLength(2)
})

/**
 * Makes a typed page of a text, each line being one box at the same left edge, 14 below the one
 * before. Tests thereby go through the reader that works with positions, not straight through the
 * one for plain text.
 */
function typedSheet(text: string) {
  const page = text
    .split('\n')
    .map((line, at) => ({ text: line, x: 56, y: 700 - 14 * at, size: 11, width: 5 * line.length, page: 1 }))
  return sheetFromReading(sheetFromTypedPage(page))
}

// A count in the line makes a resource; the mere mention of a rest doesn't, as with "Brave".
// "3/long rest" means 3 of 3, and where both rests are named the short one counts. Without any
// rest the recovery is manual, except for pact slots, which are short. Hit points have the same
// "24/30" form but aren't a resource.
test.each([
  ['Features\nRage (2/3)\nBrave (until your next long rest)', ['Rage 2/3 manual']],
  ['Features\nRage (3/long rest)\nSecond Wind (1 use per short rest)', ['Rage 3/3 long', 'Second Wind 1/1 short']],
  ['Wild Shape (1/2, short or long rest)', ['Wild Shape 1/2 short']],
  ['Lay on Hands 22/35\nAura of Protection\nKi 0 / 7', ['Lay on Hands 22/35 manual', 'Ki 0/7 manual']],
  [
    'Bardic Inspiration (d8): 3/4, long rest\nKi points: 8 (short rest)\nChannel Divinity: 1/short rest\nLuck 2/3 - long rest',
    ['Bardic Inspiration 3/4 long', 'Ki points 8/8 short', 'Channel Divinity 1/1 short', 'Luck 2/3 long'],
  ],
  [
    'Current HP: 24/30\nSpell points: 24/38\nSanity: 12 / 15\nPact slots: 1/2',
    ['Spell points 24/38 manual', 'Sanity 12/15 manual', 'Pact slots 1/2 short'],
  ],
  ['Pact Magic: 2 slots (3rd level)', ['Pact slots (level 3) 2/2 short']],
  ['Spell Slots: 1st 4\nPact slots: 1/2, level 2', ['Pact slots (level 2) 1/2 short']],
  ['Spells\nCantrips: Light\nPact Magic: 2 3rd-level slots', ['Pact slots (level 3) 2/2 short']],
  ['Features\nPact Magic\nPact of the Blade: you have 1 weapon', []],
])('%j has what comes back with a rest', (lines, expected) => {
  const { resources, spells } = typedSheet(`Name: Corvin\nClass: Warlock 5\n${lines}`)
  expect(resources.map(({ name, current, max, recovery }) => `${name} ${current}/${max} ${recovery}`)).toEqual(expected)
  // Lines on pact magic often stand among the spells and must not leave a spell of that name.
  expect(spells.map(({ name }) => name).join()).not.toMatch(/pact|slot/i)
})

// "Slots: 4/3/2" lists the counts by level, so the slash doesn't part current from maximum here.
// The "2nd 5" behind a book's name comes after the real counts and must not replace the 3 of the
// second level. Spells without any count give no slots at all.
test.each([
  ['Spell Slots: 1st 4, 2nd 3, 3rd 2', [4, 3, 2]],
  ['Attacks\nMace +6 1d6+2\nSpell slots: 1st: 4, 2nd (3), 3rd x2\nCantrips: Light', [4, 3, 2]],
  ['Spell slots\nLevel 1: 4\nLevel 2: 3\nLevel 3: 2\nRitual book (2nd 5)', [4, 3, 2]],
  ['Spell slots\nLevel Slots\n1 4\n2 3\n3 2', [4, 3, 2]],
  ['Slots: 4/3/2', [4, 3, 2]],
  ['Spells\n1st: Bless, Aid\nSpell slots 4/2\nGold 55', [4, 2]],
  ['Cantrips: Light\n1st level (4 slots): Bless\n2nd level (3 slots): Aid', [4, 3]],
  ['Spells\n1st: Bless, Aid', []],
])('%j has %j spell slots, and a cleric casts by Wisdom', (lines, counts) => {
  const abilities = 'STR DEX CON INT WIS CHA\n14 (+2) 10 (+0) 14 (+2) 10 (+0) 18 (+4) 12 (+1)'
  const text = `Name: Bram\nClass: Cleric 5\n${abilities}\n${lines}`
  const { slots, spells, scores, spellAbility } = typedSheet(text)
  // The position in the list gives the level, beginning with 1, and an empty list expects no
  // slots.
  expect(slots).toEqual(counts.map((max, at) => ({ level: at + 1, max, used: 0 })))
  // A spell with a digit in its name would be a count of slots that was taken for a spell.
  expect(spells.filter(({ name }) => /\d/.test(name))).toEqual([])
  // The text never names the ability for spells, so Wisdom has to follow from the class.
  expect([spellAbility, scores.wis]).toEqual(['wis', 18])
})

// The comma parts attacks, but it also parts bonus from dice in "(+4, 1d6)" and the damage from a
// remark in "piercing, finesse". Only a part with numbers of its own is another attack.
test.each([
  [
    'Weapons: Rapier +5 1d8+3, half-moon blade (+4, 1d6), Dagger +5 to hit 1d4',
    ['Rapier', 'half-moon blade', 'Dagger'],
  ],
  ['Rapier +5 1d8+3 piercing, finesse', ['Rapier']],
])('the attacks in “%s” are %j', (line, names) => {
  const sheet = sheetFromReading(sheetFieldsFromText(`Name: Ana\nClass: Bard 5\nSTR 8\n${line}`))
  expect(sheet.attacks.map(({ name }) => name)).toEqual(names)
})

test('a comma within a thing’s name parts nothing', () => {
  // The commas have four meanings here: thousands ("1,000"), decimals ("1,5 kg"), an addition to
  // the name ("Clothes, Fine", "Longsword, +1") and a real separator. "Chain, 10 feet" stays whole
  // because a bare length describes what stands before it, whereas "50 ft of rope" names a thing
  // of its own and follows the dagger as a new one.
  const read = sheetFromJson({
    edition: '2014',
    abilities: {},
    name: 'Ana',
    equipment:
      'Ball bearings (bag of 1,000), Rope; 1,000 nails, Torch,1,5 kg Mehl\nRope, hempen (50 feet)\nHeavy crossbow, light crossbow, Clothes, Fine, Longsword, +1, Chain, 10 feet, Dagger, 50 ft of rope',
  })
  expect(sheetFromReading(read).equipment.map(({ name }) => name)).toEqual([
    'Ball bearings (bag of 1,000)',
    'Rope',
    '1,000 nails',
    'Torch',
    '1,5 kg Mehl',
    'Rope, hempen (50 feet)',
    'Heavy crossbow',
    'light crossbow',
    'Clothes, Fine',
    'Longsword, +1',
    'Chain, 10 feet',
    'Dagger',
    '50 ft of rope',
  ])
})

// The result is text again, with labels added and a line break in front, so it can be read like a
// page that had labels from the start. The word "Level" goes, leaving only its number behind the
// class.
test('a title on a picture has a wide gap before its level', () =>
  expect(titleOf('Tobiah\nGnome wizard (illusion), Level  5')).toBe(
    '\nName: Tobiah\nRace: Gnome\nClass: wizard (illusion) 5',
  ))

test('a title with many brackets is read at once, whatever parts its lines', () =>
  expect(titleOf(`Bran\nElf wizard 5 ${'(a)'.repeat(40)} \u2028 x`)).toContain('Name: Bran'))

test('a sheet keeps as much as it can hold of an import that says too much', () => {
  const lines = (line: string) => `${line}\n`.repeat(300)
  // Each field goes beyond a different limit: the number of entries, the size of a bonus, the
  // length of a name, a quantity of 30 digits and the length of a text. The dice take two code
  // units each, so 9000 of them are 18,000 units long.
  const much = sheetFromJson({
    edition: '2014',
    abilities: {},
    name: 'Ana',
    attacks: lines('Club · +500 · 1d4'),
    equipment: `${'Rope '.repeat(4000)} × ${'9'.repeat(30)}`,
    spells: `Cantrips\n${lines('Light')}`,
    features: lines('Luck (1 / 2)'),
    proficiencies: '🎲'.repeat(9000),
  })
  const character = sheetFromReading(much)
  // The schema must accept the character and change nothing in it, so sheetFromReading itself has
  // already kept to all the limits.
  expect(characterSheetSchema.parse(character)).toEqual(character)
  // Of 300 lines each, 50 attacks, 200 spells and 50 resources are kept.
  expect([character.attacks.length, character.spells.length, character.resources.length]).toEqual([50, 200, 50])
  // The notes end with a whole picture and then the remark. With the u flag, half of a pair of
  // code units wouldn't match, so this also proves that the cut doesn't go through the middle of a
  // character.
  expect(character.notes).toMatch(/🎲\n\n\(There was no room for the rest\.\)$/u)
})
