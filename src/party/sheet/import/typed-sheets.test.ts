/*
 * Checks that a character comes out the same however somebody typed the sheet. For the random
 * tests, typedParts writes one known character, Ana Flint, in many ways, and expectAna lays the
 * rows out on a page with coordinates, reads it and compares it with the same fixed values. Others
 * write foreign sheets, spreadsheets or odd facts, and the rest pin down single cases as plain
 * text. Whatever is added to a way of writing must therefore still amount to the shared scores,
 * goods and coins. The random tests hand the written text to expect as its message, so that a
 * failure shows the sheet that caused it.
 */
import { expect, test } from 'vitest'
import { emptyCoins } from '#model/base/money/coins.ts'
import { skillNames } from '#model/records/characters/abilities.ts'
import { englishLabels } from '#model/rules/sheet-import/labels-abroad.ts'
import { unclearSheetTexts } from '#model/rules/sheet-import/fields-in-reading.ts'
import { sheetFromReading } from '#model/rules/sheet-import/sheet-from-reading.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { sheetFromPage } from './read-character-sheet-file.ts'
import { sheetFieldsFromText } from './sheet-from-text.ts'
import { sheetFromLines, sheetFromTypedPage } from './sheet-from-typed-page.ts'
import { withTrainedBonuses } from './told-training.ts'

/**
 * One row of a sheet, with an entry for each column; a row of one entry is an ordinary line of
 * text.
 */
type Cells = readonly string[]

/**
 * The order counts: names and values are paired by their place, here, in longNames and in the
 * short names. All six numbers differ, so that two scores that change places are noticed.
 */
const scores = { STR: 8, DEX: 16, CON: 13, INT: 14, WIS: 11, CHA: 10 }
const longNames = ['Strength', 'Dexterity', 'Constitution', 'Intelligence', 'Wisdom', 'Charisma']
/**
 * Names and counts as they must be read, in this order, too.
 */
const goods = [
  ['Rope', 1],
  ['Torch', 5],
  ['Potion of healing', 2],
  ['Grappling hook', 1],
] as const

/**
 * Rounded down, also below zero: 13 gives 1.5 and so "+1", 8 gives "-1", and 10 gives "+0" with
 * its sign.
 */
const modifier = (score: number) => {
  const bonus = Math.floor((score - 10) / 2)
  return bonus < 0 ? `${bonus}` : `+${bonus}`
}

/** How people write each part of a character: rows of cells that stand beside each other. */
function typedParts(chance: Chance): Cells[][] {
  // Picks one whole way of writing a part. The type asks for at least one, so that there is
  // something to pick.
  const oneOf = (...ways: [Cells[], ...Cells[][]]) => chance.pick(ways)
  // Drawn once for a character, as people keep to one way throughout their sheet.
  const sign = chance.pick([': ', ' ', ' - ', ' = ', ':\t'])
  // A tab means a column of its own, so the label then stands in its cell without a colon: "AC"
  // and "14" instead of "AC: 14".
  const fact = (label: string, value: string): Cells => (sign === ':\t' ? [label, value] : [label + sign + value])
  const names = chance.pick([Object.keys(scores), longNames, ['Str', 'Dex', 'Con', 'Int', 'Wis', 'Cha']])
  const values = Object.values(scores)
  // One way for all six scores. The last one turns it round, "+3 (16)", where the score is the
  // number in brackets.
  const withModifier = chance.pick([
    (score: number) => `${score}`,
    (score: number) => `${score} (${modifier(score)})`,
    (score: number) => `${score} ${modifier(score)}`,
    (score: number) => `${score}/${modifier(score)}`,
    (score: number) => `${score} [${modifier(score)}]`,
    (score: number) => `${modifier(score)} (${score})`,
  ])
  const written = values.map(withModifier)
  // Each way must tell of Ana Flint, a half-elf of level 4, for only these are compared. The class
  // isn't, which leaves room for "Ranger 3 / Rogue 1", whose levels add up to 4. Capitals are
  // fine, since the comparison is in lower case.
  const who = oneOf(
    [fact('Name', 'Ana Flint'), fact('Race', 'Half-elf'), fact('Class', 'Ranger 4')],
    [
      fact('Name', 'Ana Flint'),
      fact('Race', 'Half-elf'),
      fact('Class', 'Ranger (Hunter) 4'),
      fact('Background', 'Sailor'),
    ],
    [
      fact('Name', 'Ana Flint'),
      fact('Race', 'Half-elf'),
      fact('Class', 'Ranger 4 (Hunter)'),
      fact('Alignment', 'Neutral'),
    ],
    [fact('Name', 'Ana Flint'), ['Class: Level 4 Ranger'], fact('Race', 'Half-elf')],
    [fact('Name', 'Ana Flint'), ['Classes: Ranger (lvl 4)'], fact('Race', 'Half-elf')],
    [fact('Character Name', 'Ana Flint'), fact('Species', 'Half-elf'), fact('Class & Level', 'Ranger 4')],
    [fact('Name', 'Ana Flint'), fact('Class', 'Ranger'), fact('Level', '4'), fact('Race', 'Half-elf')],
    [fact('Name', 'Ana Flint'), fact('Class', 'Ranger'), ['Lvl: 4'], fact('Race', 'Half-elf')],
    [
      fact('Name', 'Ana Flint'),
      fact('Player', 'Bo'),
      fact('Class', 'Ranger'),
      fact('Subclass', 'Hunter'),
      fact('Level', '4'),
      fact('Race', 'Half-elf'),
    ],
    [['Name: Ana Flint   Race: Half-elf   Class: Ranger   Level: 4']],
    [['Name: Ana Flint | Race: Half-elf | Class: Ranger | Level: 4']],
    [['Character Sheet'], fact('Name', 'Ana Flint'), fact('Race', 'Half-elf'), fact('Class', 'Ranger 4')],
    [['Ana Flint'], ['Half-elf ranger 4']],
    [fact('Name', 'Ana Flint'), ['Half-elf ranger 4']],
    [['Character: Ana Flint'], ['Half-elf ranger 4']],
    [['ANA FLINT'], ['HALF-ELF RANGER 4']],
    [['Ana Flint'], ['4th-level half-elf ranger']],
    [['Ana Flint'], ['Half-elf ranger, lvl 4, neutral good']],
    [['Ana Flint'], ['Half-elf | Ranger 3 / Rogue 1 | Sailor']],
    [['**Name:** Ana Flint'], ['**Race:** Half-elf'], ['**Class:** Ranger 4']],
    [['- Name: Ana Flint'], ['- Race: Half-elf'], ['- Class: Ranger 4']],
    [['NAME: Ana Flint'], ['RACE: Half-elf'], ['CLASS: Ranger'], ['LEVEL: 4']],
    [
      ['Name: Ana Flint', 'Class: Ranger 4'],
      ['Race: Half-elf', 'Background: Sailor'],
    ],
    [
      ['Name:', 'Ana Flint', 'Class:', 'Ranger 4'],
      ['Race:', 'Half-elf', 'Player:', 'Bo'],
    ],
    [['Ana Flint'], ['Half-elf Ranger (Hunter), Level 4']],
    [['Ana Flint'], ['Half-Elf · Ranger · Level 4']],
    [['Ana Flint'], ['Level 4 half-elf ranger']],
    [['Ana Flint, half-elf ranger 4']],
    [['Ana Flint - Half-elf Ranger 4']],
    [['Ana Flint (half-elf ranger 4)']],
  )
  // From a line for each score to one line for all, and tables with the names above, below or
  // beside the numbers. Where "=" or a number in front is used, the bare score is written without
  // its modifier.
  const abilities = oneOf(
    names.map((name, at) => fact(name, written[at] ?? '')),
    [
      [
        names
          .map((name, at) => `${name} ${written[at]}`)
          .join(chance.pick([' ', ', ', ' | ', '  ', ' / ', ' ~ ', ' - ', '. '])),
      ],
    ],
    [[names.map((name, at) => `${name}=${values[at]}`).join(' ')]],
    [[names.map((name, at) => `${values[at]} ${name}`).join(', ')]],
    [[names.map((name, at) => `${name}: ${written[at]}`).join(chance.pick([' ', ', ', ' | ', '  ']))]],
    [names, written],
    [written, names],
    [names, values.map(String), values.map(modifier)],
    [['Ability', 'Score', 'Modifier'], ...names.map((name, at) => [name, `${values[at]}`, modifier(values[at] ?? 0)])],
    names.map((name, at) => [name, `${values[at]}`, modifier(values[at] ?? 0)]),
  )
  // All of them mean AC 14, at most 31 hit points and a speed of 30. The rest is there to
  // distract: 27 is what is left of the hit points, "4d10 + 4" how they were rolled, and 15 ft the
  // speed of climbing.
  const body = oneOf(
    [['AC 14 | HP 31 | Speed 30 ft']],
    [['AC 14, HP 31, Speed 30 ft']],
    [['AC 14 ~ HP 27 out of 31 ~ Speed 30 ft']],
    [['HP: 27 (31 max)'], ['AC: 14. Speed 30 ft']],
    [['AC: 14   HP: 31/31   Speed: 30 ft.']],
    [['HP 27/31, AC 14, Initiative +3, Speed 30']],
    [['- **AC:** 14'], ['- **HP:** 31'], ['- **Speed:** 30 ft']],
    [['Hit Points (HP): 31'], ['Armor Class (AC): 14'], ['Speed: 30 ft.']],
    [['HP max: 31   HP: 27'], ['AC: 14   Speed: 30 ft.']],
    [['AC: 14', 'HP: 31', 'Speed: 30 ft']],
    [['AC', '14', 'HP', '31', 'Speed', '30 ft']],
    [['AC 14 (leather armor, shield)'], ['HP 31 (4d10 + 4)'], ['Speed 30 ft, climb 15 ft']],
    [fact('AC', '14'), fact('HP', '31'), fact('Speed', '30 ft')],
    [fact('HP', '27/31'), fact('AC', '14 (leather)'), fact('Speed', '30 feet')],
    [fact('HP', '27 / 31'), fact('AC', '14'), fact('Initiative', '+3'), fact('Speed', '30ft')],
    [fact('Armor Class', '14'), fact('Hit Points', '31'), fact('Speed', '30')],
    [fact('Armor Class', '14'), fact('Max HP', '31'), fact('Current HP', '31'), fact('Speed', '30 ft.')],
    [fact('Armor Class', '14'), fact('Hit Point Maximum', '31'), fact('Hit Dice', '4d10'), fact('Speed', '30 ft.')],
    [
      ['AC', 'HP', 'Speed'],
      ['14', '31', '30 ft'],
    ],
  )
  // Each amounts to 45 gp, 12 sp and 3 cp. Kinds that are written with a zero, as in "PP 0", must
  // change nothing, and neither may the words about Bo.
  const coins = oneOf(
    [['45 gp, 12 sp, 3 cp']],
    [['45gp 12sp 3cp']],
    [['Money: 45 gp, 12 sp, 3 cp (Bo has the rest)']],
    [fact('Money', '45 gp, 12 sp, 3 cp')],
    [fact('Gold', '45 gp, 12 sp, 3 cp')],
    [fact('Coins', '45gp 12sp 3cp')],
    [fact('Coins', '45 gold, 12 silver, 3 copper')],
    [fact('GP', '45'), fact('SP', '12'), fact('CP', '3')],
    [['GP: 45  SP: 12  CP: 3']],
    [['PP 0 | GP 45 | EP 0 | SP 12 | CP 3']],
    [fact('Gold', '45'), fact('Silver', '12'), fact('Copper', '3')],
    [['Money'], ['45 gp'], ['12 sp'], ['3 cp']],
    [['Purse: 45 gp, 12 sp and 3 cp']],
    [['- 45 gp'], ['- 12 sp'], ['- 3 cp']],
    [['## Money'], ['- **Gold:** 45'], ['- **Silver:** 12'], ['- **Copper:** 3']],
    [['GP', '45', 'SP', '12', 'CP', '3']],
    [['Coins'], ['Gold: 45'], ['Silver: 12'], ['Copper: 3']],
    [
      ['CP', 'SP', 'GP'],
      ['3', '12', '45'],
    ],
    [
      ['Copper', 'Silver', 'Electrum', 'Gold', 'Platinum'],
      ['3', '12', '0', '45', '0'],
    ],
  )
  // Some ways leave out a count of one, so a bare "Rope" has to be read as one rope.
  const count = chance.pick([
    (name: string, many: number) => `${many} × ${name}`,
    (name: string, many: number) => `${name} × ${many}`,
    (name: string, many: number) => (many === 1 ? name : `${name} x${many}`),
    (name: string, many: number) => (many === 1 ? name : `${name} (${many})`),
    (name: string, many: number) => (many === 1 ? name : `${name} (x${many})`),
    (name: string, many: number) => `${many}x ${name}`,
  ])
  const things = goods.map(([name, many]) => count(name, many))
  const heading = chance.pick([
    'Equipment',
    'EQUIPMENT',
    'Gear',
    'Inventory:',
    'Items',
    'Equipment & Gear',
    'Equipment:',
    '## Inventory',
    'My equipment',
    'Carried items',
  ])
  const mark = chance.pick(['', '- ', '• ', '* '])
  // A list below its heading, a list beside it, or a table. Where a table has no heading, only its
  // column titles "Item" and "Qty" tell that it holds equipment. The colon of "Inventory:" is
  // taken off before another is added.
  const equipment = oneOf(
    [[heading], ...things.map((thing) => [mark + thing])],
    [[heading], [things.join(', ')]],
    [[`${heading.replace(':', '')}: ${things.join(', ')}`]],
    [[heading], ['Item', 'Qty'], ...goods.map(([name, many]) => [name, `${many}`])],
    [[heading], ...goods.map(([name, many]) => [name, `x${many}`])],
    [['Item', 'Qty'], ...goods.map(([name, many]) => [name, `${many}`])],
    [['Item', 'Quantity', 'Weight'], ...goods.map(([name, many]) => [name, `${many}`, '2 lb.'])],
  )
  // Parts that nobody needs for the comparison, but that could spoil it: the 300 gp of the
  // backstory are no coins of Ana's, "3 mo" is an age, and "None yet." is no feat.
  const told: Cells[][] = [
    oneOf(
      [['Skills'], ['Stealth +5'], ['Perception +2']],
      [['Skills: Stealth +5, Perception +2']],
      [['Skills: Stealth, Perception']],
    ),
    [['Attacks'], ['Longbow +5, 1d8+3 piercing']],
    [['Languages: Common, Elvish']],
    [['Features'], ['Favored Enemy'], ['Natural Explorer']],
    [['Feats: none', 'Age: 3 mo']],
    [['Feats'], ['None yet.'], ['Age: 20', 'Faith: n/a']],
    [['Spells'], ['Level 1: Hunter’s Mark, Cure Wounds']],
    [['Saving Throws: Str +1, Dex +5']],
    [['Proficiency Bonus: +2', 'Passive Perception: 12']],
    [['Backstory'], ['Her father mended nets, and owed 300 gp.']],
  ]
  // Scores, body and coins are in every sheet. The others are either all left out, or drawn one by
  // one.
  const parts = [abilities, body, coins, ...(chance.below(2) ? told.filter(() => chance.below(2)) : [])]
  // Shuffles by giving each part a random number and sorting by it; parts with equal numbers keep
  // their order.
  const shuffled = parts.map((part) => ({ part, at: chance.below(1000) })).toSorted((a, b) => a.at - b.at)
  const all = shuffled.map(({ part }) => part)
  // The name stays on top, since ways such as "Ana Flint" above "Half-elf ranger 4" have no label
  // to know them by. Equipment comes right below or at the very end, so that its list ends at
  // another part in one case and with the sheet in the other.
  return chance.below(2) ? [who, ...all, equipment] : [who, equipment, ...all]
}

/** Name, class and level, abilities, armor class, hit points, equipment and money, with a fighter, gold, a companion and a level. */
const abroad = [
  'Name|Klasse|Stärke,Geschicklichkeit,Konstitution,Intelligenz,Weisheit,Charisma|STÄ,GES,KON,INT,WEI,CHA|Rüstungsklasse|Trefferpunkte|Ausrüstung|Geld|Kämpferin|GM|Tiergefährte|Stufe',
  'Nom|Classe|Force,Dextérité,Constitution,Intelligence,Sagesse,Charisme|FOR,DEX,CON,INT,SAG,CHA|Classe d’armure|Points de vie|Équipement|Argent|Guerrière|po|Compagnon animal|de niveau',
  'Nombre|Clase|Fuerza,Destreza,Constitución,Inteligencia,Sabiduría,Carisma|FUE,DES,CON,INT,SAB,CAR|CA|PG|Equipo|Dinero|Guerrera|po|Compañero animal|nivel',
  'Nome|Classe|Força,Destreza,Constituição,Inteligência,Sabedoria,Carisma|FOR,DES,CON,INT,SAB,CAR|Classe de Armadura|Pontos de Vida|Equipamento|Dinheiro|Guerreira|PO|Companheiro animal|nível',
  'Imię|Klasa|Siła,Zręczność,Kondycja,Inteligencja,Mądrość,Charyzma|SIŁ,ZRĘ,KON,INT,MĄD,CHA|KP|PW|Ekwipunek|Pieniądze|Wojowniczka|sz|Towarzysz|poziom',
].map((labels) => labels.split('|'))

// The labels, the class and the coins are foreign here, while the names of people and goods are
// not, and must come through unchanged.
test('a sheet in another language is read by its own labels', () => {
  const chance = new Chance(7)
  for (let round = 0; round < 500; round++) {
    // In the order of the columns in `abroad`. The two lists of abilities are split at their
    // commas later, which is why only they need a default.
    const [name, title, long = '', short = '', ac, hp, gear, money, fighter, gold, wolf, level] =
      chance.pick(abroad) ?? []
    const names = chance.pick([long, short]).split(',')
    const values = Object.values(scores)
    const sign = chance.pick([': ', ' : ', ':\t', ' - '])
    // Beside each other, below each other, with modifiers, or as a row of names above a row of
    // numbers; the tabs become columns further down.
    const abilities = chance.pick([
      [names.map((label, at) => `${label} ${values[at]}`).join(chance.pick([' ', ', ', ' | ']))],
      names.map((label, at) => `${label}${sign}${values[at]}`),
      names.map((label, at) => `${label} ${values[at]} (${modifier(values[at] ?? 0)})`),
      [names.join('\t'), values.join('\t')],
    ])
    // The companion comes last and has a name, AC 13, 16 hit points and 3 coins of its own. None
    // of these may replace Ana's 14, 31 and 45.
    const lines = [
      ...chance.pick([
        [`${name}${sign}Ana Flint`, `${title}${sign}${fighter} 4`],
        ['Ana Flint', `${fighter} ${level} 4`],
      ]),
      ...abilities,
      ...chance.pick([[`${ac}${sign}14`, `${hp}${sign}31`], [`${ac} 14 | ${hp} 31`]]),
      `${gear}${sign}Rope, Torch x5, Potion of healing (2), Grappling hook`,
      `${money}${sign}45 ${gold}`,
      ...chance.pick([
        [],
        [`${wolf}`, `${name}${sign}Grey`, `${ac}${sign}13`, `${hp}${sign}16`, `${money}${sign}3 ${gold}`],
      ]),
    ]
    // Made from the whole sheet and then used on each cell, because a single cell such as "CA"
    // doesn't tell which language it is in.
    const read = englishLabels(lines.join('\n'))
    const reading = sheetFromTypedPage(
      lines.flatMap((line, row) =>
        line.split('\t').map((cell, at) => {
          // The place on the page stands in for the typed layout: y falls by 14 with each row,
          // from 760 to 746 and on, and each tab moves 80 to the right.
          return { text: read(cell), x: 56 + 80 * at, y: 760 - 14 * row, size: 11, width: 5 * cell.length, page: 1 }
        }),
      ),
    )
    const sheet = sheetFromReading(reading)
    // "Fighter 4" is expected from every language, so the name of the class has to be translated
    // as well as its label.
    expect(
      [reading?.name, sheet.classes, Object.values(sheet.scores), sheet.ac, sheet.maxHp, reading?.coins.gp],
      lines.join('\n'),
    ).toEqual(['Ana Flint', 'Fighter 4', values, 14, 31, 45])
    // "Torch x5" and "(2)" give their counts, and things without a number count as one.
    expect(sheet.equipment.map((thing) => [thing.name, thing.quantity])).toEqual(goods)
  }
})

// The same cleric in three languages, with the same numbers, so that one expectation fits them
// all. German writes its hit dice as "9W8", which has to become "9d8".
test.each([
  `Nom : Ana
Classe : Clerc 9
CON 14
SAG 18 (+4)
CHA 12
Bonus de maîtrise : +4
PV : 39 sur 45
Dés de vie : 9d8
Jets de sauvegarde : Sagesse +8, Charisme +5
Compétences : Médecine +8, Discrétion (DEX) +2
Sorts préparés
Niveau 1 (4 emplacements) : Bénédiction, Sanctuaire`,
  `Name: Ana
Klasse: Kleriker 9
KON 14
WEI 18 (+4)
CHA 12
Übungsbonus: +4
Trefferpunkte: 39 von 45
Trefferwürfel: 9W8
Rettungswürfe: Weisheit +8, Charisma +5
Fertigkeiten: Heilkunde +8, Heimlichkeit +2
Vorbereitete Zauber
1. Grad (4 Plätze): Segen, Heiligtum`,
  `Nombre: Ana
Clase: Clérigo 9
CON 14
SAB 18 (+4)
CAR 12
Bonificador de competencia: +4
PG: 39 de 45
Dados de golpe: 9d8
Tiradas de salvación: Sabiduría +8, Carisma +5
Habilidades: Medicina +8, Sigilo +2
Conjuros preparados
Nivel 1 (4 espacios): Bendición, Santuario`,
])('what somebody can do is read in their language, too: %#', (sheet) => {
  // `extra` is what a bonus has beyond the modifier of its ability. WIS 18 gives +4, so +8 in a
  // save or in Medicine leaves 4; CHA 12 gives +1, so +5 leaves 4. No DEX is written, and Stealth
  // +2 keeps its whole 2.
  const { spells, ...read } = sheetFromReading(sheetFieldsFromText(englishLabels(sheet)(sheet)))
  expect(read).toMatchObject({
    proficiency: 4,
    hp: 39,
    maxHp: 45,
    hitDice: '9d8',
    saves: { wis: { extra: 4 }, cha: { extra: 4 } },
    skills: { Medicine: { extra: 4 }, Stealth: { extra: 2 } },
    slots: [{ level: 1, max: 4 }],
  })
  // Only the levels are compared, not the names: two spells, both below the heading of level 1.
  // The number of slots in that heading must not become a spell.
  expect(spells.map(({ level }) => level)).toEqual([1, 1])
})

// Each case says that Ana is trained in Stealth and in the saves of DEX and INT, and an expert in
// Perception. Whatever else is named has to stay out: boxes without a tick, "Nature" without a
// mark beside skills that have one, and "History of Vessen", which only begins like a skill.
test.each([
  'Skills: Stealth, Perception (expertise)\nSaving throws: Dexterity, Intelligence',
  'Saves: DEX INT\nSkills\n- Stealth\n- Perception (expertise)\nAttacks',
  'Skill proficiencies: Stealth and Perception (Expertise)\nSaving Throw Proficiencies: Dex & Int',
  'Skills: Stealth, Perception\nExpertise: Perception\nSaves: Dex, Int',
  'Proficient in Stealth,\nHistory of Vessen\nExpertise: Perception\nSAVES   DEX +7, INT +3',
  'Saves: Dex, Int\nSkills\n[x] Stealth\n[ ] Nature\n- [x] Perception (expertise)\n- [ ] Arcana\nAttacks',
  'Saves: Dex, Int\nSkills: Stealth (P), Perception (E), Nature',
  'Saving Throws\n[ ] Strength\n[x] Dexterity\n[x] Intelligence\nSkills: Stealth, Perception (E)',
  'Saves: Dex/Int\nSkills: Stealth, Perception (E)',
  'Saves\n- Dex save (P)\n- Int save (P)\n- Str save\nSkills: Stealth, Perception (E)',
])('who is only called trained has the numbers that follow from it: %j', (told) => {
  // The numbers to reckon with: DEX 18 gives +4, INT 10 gives +0, WIS 14 gives +2, and the
  // proficiency is 3.
  const lines = `Name: Ana\nClass: Rogue 5\nSTR 8\nDEX 18\nCON 12\nINT 10\nWIS 14\nCHA 10\nProficiency +3\n${told}`
  const reading = sheetFromLines(lines)
  // The reading has words such as "trained" where numbers are missing; withTrainedBonuses puts the
  // numbers in, once scores and proficiency are known.
  const { saves, skills } = withTrainedBonuses(reading ?? expect.fail('It is no sheet.'))
  // 4 + 3 = 7 for DEX and 0 + 3 = 3 for INT. STR is not named as trained and stays empty, instead
  // of getting its bare modifier.
  expect([saves.dex, saves.int, saves.str]).toEqual(['+7', '+3', ''])
  // An expert adds the proficiency twice: 2 + 2 × 3 = 8 for Perception, and 4 + 3 = 7 for Stealth.
  // Perception is first because trainingIn sorts experts to the front, which also settles the case
  // where it is named in both lists.
  expect(skills).toEqual([
    { name: 'Perception', bonus: '+8' },
    { name: 'Stealth', bonus: '+7' },
  ])
})

test.each(['', '- ', '* ', '• '])('each fact may stand behind a mark such as %j', (mark) => {
  const facts = ['STR 8', 'DEX 18', 'CON: 12', 'INT 13', 'WIS 14', 'CHA 9', 'AC 15', 'HP 33', 'Skills:', 'Stealth +7']
  // Only facts with a number get the mark; the headings "Skills:" and "Saving throws:" stay bare,
  // as in a list below its title.
  const lines = [...facts, 'Saving throws:', 'Dex +7', 'Int: +4'].map((fact) => (/\d/.test(fact) ? mark + fact : fact))
  const reading = sheetFromLines(`Name: Ana\nClass: Rogue 5\n${lines.join('\n')}`)
  const { scores, ac, maxHp } = sheetFromReading(reading)
  expect([...Object.values(scores), ac, maxHp]).toEqual([8, 18, 12, 13, 14, 9, 15, 33])
  expect([reading?.saves.dex, reading?.saves.int, reading?.skills]).toEqual([
    '+7',
    '+4',
    [{ name: 'Stealth', bonus: '+7' }],
  ])
})

// A form prints all its names, trained or not. So trainingIn takes nothing from a list with all
// six saves, or with at least half of the skills.
test('the skills and saves of an empty form are nobody’s', () => {
  const reading = sheetFromLines(
    `Name: Ana\nClass: Rogue 5\nSaving throws: ${longNames.join(', ')}\nSkills\n${skillNames.join('\n')}`,
  )
  expect(reading).toMatchObject({ skills: [], saves: { dex: '' } })
})

// The line about the save DC and the attack bonus is no list of spells, and must not keep the four
// lists below it from being read. Cantrips have level 0.
test('the spells of all levels belong to what is told of spellcasting', () => {
  const lists = 'Cantrips: Light, Mage Hand\nLevel 1: Shield\nLevel 2: Web\nLevel 3: Fly'
  const reading = sheetFromLines(
    `Name: Ana\nClass: Wizard 5\nSpellcasting: Spell save DC 15, attack bonus +7\n${lists}`,
  )
  expect(sheetFromReading(reading).spells.map(({ level }) => level)).toEqual([0, 0, 1, 2, 3])
})

test('a sheet in columns of blanks, and words about what is left, are read', () => {
  // Race and class share a label here and have to be parted at "Halfling"; the level is the sum of
  // both classes, 6 + 3 = 9.
  const lines =
    'Character: Ana\nRace/Class: Halfling Rogue 6 / Bard 3\nHP: 68 (currently 40)\nDEX 14\nCarries: rope, lute'
  // Wide gaps do the work of a colon: withPlainLabels makes "1st: Sleep, Heroism" of the last
  // line. It also turns "68 (currently 40)" into "40/68", with what is left in front.
  const spells = 'Spell slots: 1st 4 (2 used), 2nd 3\nCantrips    Light\n1st         Sleep, Heroism'
  const sheet = sheetFromReading(sheetFromLines(`${lines}\n${spells}`))
  expect(sheet).toMatchObject({ species: 'Halfling', level: 9, hp: 40, maxHp: 68 })
  expect(sheet.equipment.map(({ name }) => name)).toEqual(['rope', 'lute'])
  expect(sheet.spells.map(({ name, level }) => `${level} ${name}`)).toEqual(['0 Light', '1 Sleep', '1 Heroism'])
  // "4 (2 used)" gives both numbers; without such brackets none are used.
  expect(sheet.slots).toEqual([
    { level: 1, max: 4, used: 2 },
    { level: 2, max: 3, used: 0 },
  ])
})

// "Constitution", "Intelligence" and "Force" are French labels, too, "CA" is a Spanish one, and
// "for" looks like the short French name of strength. The text must come back without any change.
test('an English sheet keeps its words, though others have some of them', () => {
  const sheet = 'Constitution: 14\nIntelligence: 10\nWisdom: 8\nForce: 3\nCA: 5\nPaid 5 gp, for 3 nights'
  expect(englishLabels(sheet)(sheet)).toBe(sheet)
})

// "Maga" is translated where it is the class, but "mago" inside the name of a thing is not. The
// pattern has no m flag, so its $ is the end of the whole text, and the last two lines must match
// exactly.
test('a thing that a class is known for keeps its name', () => {
  const sheet =
    'Nombre: Ana\nClase: Maga 4\nFuerza: 8\nDestreza: 16\nEquipo:\nLibro de mago x2\nPaquete de explorador 1'
  expect(englishLabels(sheet)(sheet)).toMatch(/Wizard 4[^]*\nLibro de mago x2\nPaquete de explorador 1$/)
})

/** Ana, as each of her pages tells her. */
function expectAna(parts: readonly (readonly Cells[])[], chance: Chance) {
  // Scores above their names need a gap, or they could belong to what stands above them.
  const isTurned = parts.some(([first]) => /^(?:8|-1)/.test(first?.[0] ?? ''))
  // The gap goes above every part of the page or above none. It is needed if a part begins with a
  // score, as in "8 (-1)", or with a modifier, as in "-1 (8)"; otherwise chance decides.
  const gap = isTurned || chance.below(2) ? 14 : 0
  // Kept outside the loops, because each part goes on where the one above it ended.
  let y = 760
  const page = parts.flatMap((rows) => {
    y -= gap
    return rows.flatMap((cells) => {
      y -= 14
      // Wide enough that cells don't run into each other: at 5 for each letter, "Constitution"
      // takes 60 of its 80, and six columns begin no further right than 456.
      const width = cells.length < 4 ? 130 : 80
      return cells.map((text, at) => ({ text, x: 56 + width * at, y, size: 11, width: 5 * text.length, page: 1 }))
    })
  })
  const reading = sheetFromTypedPage(page)
  const sheet = sheetFromReading(reading)
  const { gp, sp, cp } = reading?.coins ?? emptyCoins()
  // Lower case, because some ways are all capitals, and parseInt, because a speed may be "30 ft."
  // or "30 feet". The last entry has to be false: "Feats: none" must not end up as a feature.
  const read = [
    [reading?.name, sheet.species, sheet.level].join().toLowerCase(),
    Object.values(sheet.scores),
    [sheet.ac, sheet.maxHp, parseInt(sheet.speed)],
    [gp, sp, cp],
    sheet.equipment.map(({ name, quantity }) => [name, quantity]),
    /none/i.test(sheet.features),
  ]
  const text = parts.map((rows) => rows.map((cells) => cells.join('\t')).join('\n')).join('\n\n')
  expect(read, text).toEqual(['ana flint,half-elf,4', Object.values(scores), [14, 31, 30], [45, 12, 3], goods, false])
  // Handed back for tests that want to look at more than these values, such as the notes.
  return sheet
}

test('a character is read alike in whatever way people type it', () => {
  const chance = new Chance(7)
  // One Chance goes through all rounds and also decides about the gap, so a change to what is
  // drawn in typedParts changes every sheet after it.
  for (let round = 0; round < 1500; round++) expectAna(typedParts(chance), chance)
})

test('a companion below a character takes nothing from them, and stands in the notes', () => {
  const chance = new Chance(7)
  for (let round = 0; round < 300; round++) {
    // Like a small sheet of its own, below a title that tells whose it is. Its numbers differ from
    // Ana's, and expectAna fails if one of them gets into her sheet, or if the saddlebags get into
    // her equipment.
    const companion = [
      chance.pick(['Animal companion', 'Familiar: Bubo (owl)', 'Hireling', '## Steel Defender']),
      ...chance.pick([[], ['Name: Grey']]),
      ...chance.pick([['AC: 13', 'HP: 16/16'], ['AC 13, HP 16, Speed 40 ft'], ['Hit Points 16 (3d8 + 3)']]),
      ...chance.pick([[], ['STR 12 DEX 15 CON 12 INT 3 WIS 12 CHA 6'], ['STR: 12', 'DEX: 15', 'CON: 12']]),
      ...chance.pick([['Gold: 6'], ['Equipment: saddlebags, blanket'], ['Equipment', 'Saddlebags', '2 sp']]),
    ]
    const { notes } = expectAna([...typedParts(chance), companion.map((line) => [line])], chance)
    // The lines below the title have to be in the notes word for word and in one piece, though
    // they hold labels that are otherwise read.
    expect(notes).toContain(companion.slice(1).join('\n'))
  }
})

test('a spreadsheet may have the parts of a character beside each other', () => {
  const chance = new Chance(7)
  for (let round = 0; round < 300; round++) {
    // The rows as they are, or with a title in a row above them, so that a block has to be known
    // with and without one.
    const titled = (rows: Cells[], ...titles: [string, ...string[]]) =>
      chance.pick([rows, [[chance.pick(titles)], ...rows]])
    const who = [
      ['Name', 'Ana Flint'],
      ['Race', 'Half-elf'],
      ...chance.pick([
        [['Class', 'Monk 4']],
        [
          ['Class', 'Monk'],
          ['Level', '4'],
        ],
      ]),
    ]
    const body = titled(
      [
        ['HP', '31'],
        ['AC', '14'],
        ['Speed', '30 ft'],
      ],
      'Combat',
    )
    // The modifier is "+1" throughout, whatever the score: it only has to be told apart from the
    // score beside it.
    const abilities = chance.pick([
      titled(
        Object.entries(scores).map(([name, score]) => [name, `${score}`]),
        'Stats',
        'Abilities',
      ),
      [['Ability', 'Score', 'Mod'], ...longNames.map((name, at) => [name, `${Object.values(scores)[at]}`, '+1'])],
    ])
    // Weights, values and totals are numbers beside the count that must not be taken for it. In
    // the table with two pairs of columns, the order of `goods` asks for the right-hand pair
    // first, from top to bottom, and then for the left-hand one.
    const things = chance.pick([
      titled([['Item', 'Qty', 'Weight'], ...goods.map(([name, count]) => [name, `${count}`, '2'])], 'Equipment'),
      [['Inventory', 'Qty'], ...goods.map(([name, count]) => [name, `${count}`])],
      [
        ['Item', 'Qty', 'Item', 'Qty'],
        ['Potion of healing', '2', 'Rope', '1'],
        ['Grappling hook', '1', 'Torch', '5'],
      ],
      [['Qty', 'Item', 'Value', 'Total'], ...goods.map(([name, count]) => [`${count}`, name, '2', `${2 * count}`])],
    ])
    const coins = titled(
      [
        ['GP', '45'],
        ['SP', '12'],
        ['CP', '3'],
      ],
      'Coins',
      'Money',
    )
    // A page is a list of bands from top to bottom, a band a list of blocks from left to right,
    // and a block a list of rows. Parts that are spread into one block touch each other. The empty
    // row in the last layout has no cells, but still takes up its height and so parts the coins
    // from the things.
    const bands = chance.pick([
      [
        [who, abilities, things],
        [body, coins],
      ],
      [[who, body], [abilities, things], [coins]],
      [[who, coins], [body, abilities], [things]],
      [[[...who, ...body], [...abilities, ...coins], things]],
      [[[...who, ...body, ...abilities], things, coins]],
      [
        [
          [...who, ...body, ...abilities],
          [...things, [], ...coins],
        ],
      ],
    ])
    let y = 560
    const page = bands.flatMap((blocks) => {
      let x = 40
      const lines = blocks.flatMap((rows: readonly Cells[]) => {
        // Each column is as wide as its longest text, at 5 a letter, and 12 more. There are four,
        // the most that a row has; those that a block doesn't use are 12 wide.
        const widths = [0, 1, 2, 3].map((at) => 12 + 5 * Math.max(0, ...rows.map((row) => row[at]?.length ?? 0)))
        // Has to be kept before x moves on to the next block. For name, race and class the columns
        // are 37, 57, 12 and 12 wide, with another 12 behind them, so a block beginning at 40 puts
        // the next one at 170.
        const left = x
        x += widths.reduce((sum, width) => sum + width, 12)
        return rows.flatMap((row, down) =>
          row.map((text, at) => {
            // Where the columns to the left of this one end: 40 + 37 = 77 for the second column of
            // that block.
            const before = widths.slice(0, at).reduce((sum, width) => sum + width, left)
            return { text, x: before, y: y - 14 * down, size: 9, width: 5 * text.length, page: 1 }
          }),
        )
      })
      // The next band begins below the tallest block, with one empty row between them.
      y -= 14 * (Math.max(...blocks.map(({ length }) => length)) + 1)
      return lines
    })
    // One cell to a line, block by block. The reader gets this text besides the places of the
    // cells, and here it doesn't show what stood beside what.
    const text = page.map((line) => line.text).join('\n')
    const reading = sheetFromPage(page, text)
    const sheet = sheetFromReading(reading)
    const { gp, sp, cp } = reading?.coins ?? emptyCoins()
    expect(
      [reading?.name, sheet.species, sheet.level, sheet.maxHp, sheet.ac, ...Object.values(sheet.scores), gp, sp, cp],
      text,
    ).toEqual(['Ana Flint', 'Half-elf', 4, 31, 14, ...Object.values(scores), 45, 12, 3])
    expect(
      sheet.equipment.map(({ name, quantity }) => [name, quantity]),
      text,
    ).toEqual(goods)
  }
})

/**
 * Labels whose values have no plain place on a sheet, or take only some kinds of text.
 */
const oddLabels =
  'Age|Weight|Height|Inspiration|Player|Faith|Luck points|Exhaustion|Death saves|Spell save DC|Passive perception|Notes|Backstory|Allies|Features|Feats|Spells|Attacks|Equipment|Treasure|Bonds|Proficiencies|Skills|Stealth|Initiative|AC|XP'.split(
    '|',
  )
/**
 * Patterns for values: each # becomes a number and each @ a word.
 */
const oddValues = '#|@|@ #|# @|# (@)|@, @|# / #|+#|# ft|@ (#)|# #|@ of @|#d6|# gp'.split('|')

test('what a sheet says and no field has stands in its notes, or is named', () => {
  const chance = new Chance(7)
  for (let round = 0; round < 1500; round++) {
    // Each number and each word stands there once.
    let last = 100
    // Every sign gets a fresh number, so that whatever is lost can be found by its own name. The
    // first # becomes 101. A word spells its number with a letter and an "r" for each digit: 101
    // gives "Qerarer", which holds no digits that could be read as a value.
    const written = (pattern: string) =>
      pattern.replaceAll(/[#@]/g, (sign) => {
        last += 1
        return sign === '#'
          ? `${last}`
          : `Q${`${last}`.replaceAll(/\d/g, (digit) => `${'aeioubdfgk'.charAt(Number(digit))}r`)}`
      })
    const sign = chance.pick([': ', ' ', ' - ', '\t', ' | '])
    const told = Array.from({ length: 1 + chance.below(3) }, () =>
      written(chance.pick([chance.pick(oddLabels) + sign + chance.pick(oddValues), '@ # @ #', '@\t#\t#', '@ @ @.'])),
    )
    // The second way is a table with modifier and save. There DEX 16 gives +3 and the save is +5,
    // which leaves 2 beyond the modifier.
    const abilities = chance.pick([
      ['STR 8 DEX 16 CON 13 INT 14 WIS 11 CHA 10'],
      ['STR\t8\t-1\t+1', 'DEX\t16\t+3\t+5', 'CON\t13\t+1\t+1'],
    ])
    const lines = ['Name: Ana Flint', 'Class: Ranger 4', ...abilities, 'HP: 31', 'Age: 31', ...told]
    const page = lines.flatMap((line, row) =>
      line.split('\t').map((text, at) => {
        return { text, x: 56 + 110 * at, y: 760 - 14 * row, size: 11, width: 5 * text.length, page: 1 }
      }),
    )
    const reading = sheetFromPage(page, lines.join('\n'))
    const sheet = sheetFromReading(reading)
    // It doesn't matter where a part has ended up, as a field, in the notes, among the coins or
    // among the texts that weren't understood, as long as it is somewhere.
    const result = JSON.stringify([sheet, reading?.coins, reading && unclearSheetTexts(reading)])
    // "Age: 31" is looked for with its label, since 31 alone would be found in the hit points. The
    // written numbers begin at 101 and stay at three digits, which is what the pattern picks out.
    const lost = (['Age: 31', ...told].join('\n').match(/Age: 31|\d{3}|Q\w+/g) ?? []).filter(
      (part) => !result.includes(part),
    )
    // The save is checked along with it, so that odd lines can't pass for a save of DEX: 2 from
    // the table, and 0 where no save is written.
    expect([lost, sheet.saves.dex.extra], lines.join('\n')).toEqual([[], abilities.length > 1 ? 2 : 0])
  }
})

test('the small print of a form is no note', () => {
  const lines = 'Name: Ana\nClass: Monk 2\nDEX 16\nTM & © 2026 Its makers. You may copy it.\nOwes Bo 3 gp'
  expect(sheetFromLines(lines)?.other).toBe('Owes Bo 3 gp')
})

// A horse could be the title of a companion, and the hit points of the potion its own. Neither may
// cut the list short: the equipment has to be the four lines just as written, ending before the
// gold.
test('a horse above a potion that tells what it heals is equipment', () => {
  const goods = 'Longbow\nRiding horse\nPotion of healing (2d4 + 2 hit points)\nRope'
  const reading = sheetFromLines(`Ana Flint\nHalf-elf ranger 4\nDEX 16\nHP 31\nEquipment\n${goods}\nGold: 45`)
  expect(reading?.equipment).toBe(goods)
})

test('what a list of equipment adds up to is no thing of its own', () => {
  const reading = sheetFromLines('Name: Ana\nClass: Monk 2\nSTR 8\nDEX 16\nCON 13\nEquipment:\nRuby 50 gp\nTotal 50 gp')
  // toMatchObject wants as many entries as are listed, so a second thing called "Total" would fail
  // here.
  expect(sheetFromReading(reading).equipment).toMatchObject([{ name: 'Ruby' }])
})

test.each(['Personality', 'Allies & enemies', 'Session notes', 'Family: the Odos'])(
  'what is told below %j is neither a thing nor a spell',
  (title) => {
    const about = `${title}\nMy brother, who sells wool, wants it back.`
    // Puts the list in front of the same text about somebody, below a character with just enough
    // facts to be read as a sheet.
    const read = (list: string) =>
      sheetFromReading(sheetFromLines(`Ana Flint\nHalf-elf bard 4\nDEX 16\nHP 31\n${list}\n${about}`))
    expect(read('Equipment\nLute').equipment).toMatchObject([{ name: 'Lute' }])
    // "Friends" sounds like people, but within a list of spells it is one, and the list ends only
    // at the title below it.
    expect(read('Spells\nCantrips: Light, Friends').spells).toMatchObject([{ name: 'Light' }, { name: 'Friends' }])
    // "Description:" with words behind it tells of the spell above, so the list goes on and
    // "Friends" is its last spell. As a title with nothing behind it, the same word would tell of
    // the character.
    expect(read('Spells\nCantrips:\nLight\nDescription: It glows.\nFriends').spells.at(-1)?.name).toBe('Friends')
    // What ended the list isn't lost: title and text are in the notes together.
    expect(read('Equipment\nLute').notes).toContain(about)
  },
)
