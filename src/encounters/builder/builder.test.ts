/*
 * Pins down how the builder gets its creatures and judges its party: statblocks pasted as text,
 * entries out of resource packs, and the summary of the chosen party members. The statblock cases
 * are a table of text and expected numbers, run through one shared check. toMatchObject compares
 * only the fields a case lists, so a case says nothing about those it leaves out.
 */
import { expect, test } from 'vitest'
import type { ResourcePack } from '#model/records/library/resource-pack.ts'
import { creatureEntryToCombatant } from './creature-from-pack.ts'
import { creaturesIn, parseStatblock } from './parse-statblock.ts'
import { xpPartySummary } from './party-summary.ts'

const goblin = `Goblin
Small humanoid
Armor Class 15 (leather armor, shield)
Hit Points 7 (2d6)
STR DEX CON INT WIS CHA
8 (−1) 14 (+2) 10 (+0) 10 (+0) 8 (−1) 8 (−1)
Challenge 1/4 (50 XP)`

// Besides English the cases cover German, French and Japanese labels, full-width characters,
// several thousands separators (1,090 and 5.900 and 1 011) and numbers before or after their
// label. An initiative that is printed wins over the Dexterity modifier: the hound has −3 in spite
// of Dex +2, and the shade's +0 counts although its Dex gives +3. Without either the bonus is 0,
// as for the ooze.
test.each([
  [goblin, { name: 'Goblin', ac: 15, hp: 7, maxHp: 7, cr: 0.25, xp: 50, initiativeBonus: 2 }],
  [
    'Giant\nArmor Class: 9\nHit Points: 1,090\nDEX 9 (−1)\nChallenge 10 (5.900 XP)',
    { hp: 1090, cr: 10, xp: 5900, initiativeBonus: -1 },
  ],
  [
    'Bog hound\nAC 12 Initiative −3 (7)\nHP 26 (4d8 + 8)\nStr 14 +2 +2 Dex 15 +2 +2\nCR 1/2 (XP 100; PB +2)',
    { ac: 12, hp: 26, cr: 0.5, xp: 100, initiativeBonus: -3 },
  ],
  ['Wyrm\nArmor Class 22\nHit Points 546\nChallenge Rating 24\nXP 62,000', { cr: 24, xp: 62_000 }],
  ['Wisp\nArmor Class 19\nHit Points 22\nChallenge ½ (100 XP)', { cr: 0.5, xp: 100 }],
  [
    'Goblinboss\nRüstungsklasse 17 (Schild)\nTrefferpunkte 21 (6W6)\nSTÄ GES KON INT WEI CHA\n10 (+0) 14 (+2) 10 (+0) 10 (+0) 8 (−1) 10 (+0)\nHerausforderungsgrad 1 (200 EP)',
    { name: 'Goblinboss', ac: 17, hp: 21, cr: 1, xp: 200, initiativeBonus: 2 },
  ],
  [
    'Loup\nClasse d’armure 13\nPoints de vie 1 011 (81d10)\nFOR 12 (+1) DEX 15 (+2) CON 12 (+1) INT 3 (−4)\nPuissance 1/4 (50 PX)',
    { name: 'Loup', ac: 13, hp: 1011, cr: 0.25, xp: 50, initiativeBonus: 2 },
  ],
  ['Goblin\nRK 15\nTP 7 (2W6)', { name: 'Goblin', ac: 15, hp: 7 }],
  ['Magier (RK 12, TP 40)', { name: 'Magier', ac: 12, hp: 40 }],
  ['Familiar\nAC 12\nHP 5\nCR 0\nXP 10', { name: 'Familiar', xp: 10 }],
  [
    'ゴブリン\nＡＣ：15（盾）\nhp：7（2d6）\n脅威度：1/4（50XP）',
    { name: 'ゴブリン', ac: 15, hp: 7, cr: 0.25, xp: 50 },
  ],
  ['Goblin boss\nCR 1 (200 XP)\nSmall humanoid\nAC 17\nHP 21', { name: 'Goblin boss', cr: 1, xp: 200 }],
  ['Captain Sil\nTerror of the coast\nMedium humanoid\nAC 15\nHP 50', { name: 'Captain Sil' }],
  ['126 Monsters\nWight\nMedium undead, neutral evil\nAC 14\nHP 45', { name: 'Wight', ac: 14, hp: 45 }],
  [
    '7. Undercroft\nThe stairs end in a\nlarge pool, and a wight waits.\n\nBog Wight\nMedium undead\nAC 14\nHP 45',
    { name: 'Bog Wight' },
  ],
  ['Wight Medium undead, neutral evil Armor Class 14 Hit Points 45 (6d8 + 18)', { name: 'Wight', ac: 14, hp: 45 }],
  ['Wolf\nMedium beast\nAC 13\nHP 11\n\nDire Wolf\nLarge beast\nAC 14\nHP 37', { name: 'Wolf', ac: 13, hp: 11 }],
  ['- Name: Gruk\n- AC: 13\n- HP: 30', { name: 'Gruk', ac: 13, hp: 30 }],
  ['Owl (AC 13, HP 11, CR 1/4)\nSTR -2, DEX +3', { name: 'Owl', ac: 13, hp: 11, cr: 0.25, initiativeBonus: 3 }],
  ['Bandit chief: AC 15, 65 hp', { name: 'Bandit chief', ac: 15, hp: 65 }],
  ['Goblin\n7 HP\n15 AC', { ac: 15, hp: 7 }],
  ['Goblin\n15 AC\n7 HP', { ac: 15, hp: 7 }],
  ['Orc: 15hp, 13ac, +5 1d12+3', { name: 'Orc', ac: 13, hp: 15 }],
  ['Shade\nAC 12 Initiative +0 (10)\n84 HP\nDex 16 (+3)', { hp: 84, initiativeBonus: 0 }],
  ['Ooze\narmor class 6\nhit points 22\nChallenge 10', { cr: 10, xp: 0, initiativeBonus: 0 }],
])('a statblock’s numbers are found, and all of it stays readable (%#)', (text, numbers) => {
  const read = parseStatblock(text, 'id')
  expect(read).toMatchObject(numbers)
  // The notes must have as many lines as the text that was read, so a parser that drops the lines
  // it understood fails here.
  expect(read.notes.split('\n')).toHaveLength(text.split('\n').length)
})

// Reading several creatures fills in missing experience: rating 3 gives 700, while a printed 900
// is kept. parseStatblock alone leaves it at 0, as the ooze above shows with its rating of 10.
test('creatures whose statblocks leave out their experience have that of their rating', () => {
  const text = 'Wight (AC 14, HP 45, CR 3)\nOld wight (AC 15, HP 60, CR 3, 900 XP)'
  expect(creaturesIn(text, String)).toMatchObject([
    { cr: 3, xp: 700 },
    { cr: 3, xp: 900 },
  ])
})

// Refused are an empty text, one without hit points, one with 0 hit points, and one whose first
// line has 121 characters although a readable goblin follows. One message serves them all.
test.each(['', 'Goblin\nArmor Class 15', 'Goblin\nArmor Class 15\nHit Points 0', `${'x'.repeat(121)}\n${goblin}`])(
  'a statblock that can’t be read is refused (%#)',
  (text) => expect(() => parseStatblock(text, 'id')).toThrow('Name, Armor Class and Hit Points must be readable.'),
)

test('a creature out of a book needs all its numbers, and brings its pages along', () => {
  const stats = { ac: 12, hp: 5, cr: 1, xp: 200, initiativeBonus: 1 }
  const sources = [{ book: 'Bestiary', pdfPage: 7, printedPage: '5' }]
  const entry = {
    id: 'bat',
    name: 'Bat',
    text: 'It bites.',
    sources,
    warnings: [],
    tags: [],
    kind: 'creature' as const,
  }
  const den = { ...entry, id: 'den', name: 'Den', text: 'Dark.', kind: 'reference' }
  // The cast allows a pack with just a title and entries, which is all that the conversion reads
  // of it.
  const pack = { title: 'Caves', entries: [{ ...entry, stats }, den] } as unknown as ResourcePack
  // One related id is in the pack and one is not: den adds its name and text to the notes, gone
  // leaves a sentence in its place. Blank lines part the pieces.
  expect(creatureEntryToCombatant(pack, { ...entry, stats, relatedIds: ['den', 'gone'] }, 'id')).toMatchObject({
    hp: 5,
    maxHp: 5,
    source: 'Caves · PDF p. 7 (print 5)',
    sourceKey: 'bat',
    notes: 'It bites.\n\nDen\nDark.\n\nA related source reference is missing.',
  })
  // The text given to toThrow need only be part of the message, so further words may follow the
  // semicolon.
  expect(() => creatureEntryToCombatant(pack, { ...entry, stats: { ...stats, hp: null } }, 'id')).toThrow(
    'Bat: Missing hp;',
  )
})

test('the party’s summary tells what the estimate can’t know', () => {
  const party = [
    { id: 'a', level: 3, edition: '2014' },
    { id: 'b', level: 4, edition: '2024' },
    { id: 'c', level: undefined },
  ]
  // Only the chosen ids count: with a alone, the other edition and level of b leave no trace in
  // the flags.
  expect(xpPartySummary(party, ['a'], 3)).toMatchObject({
    valid: true,
    partySize: 1,
    mixedLevels: false,
    non2014: false,
  })
  // Now b brings a second level and another edition, and c an unknown level, so each flag turns.
  const all = xpPartySummary(party, ['a', 'b', 'c'], 21)
  expect(all).toMatchObject({ valid: false, partySize: 3, mixedLevels: true, unknownLevels: true, non2014: true })
})
