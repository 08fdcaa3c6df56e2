import { expect, test } from 'vitest'
import { type Combatant, newCustomEnemy } from '../../records/encounters/combatant.ts'
import { type Encounter, type EncounterBuilderFilters, newEncounter } from '../../records/encounters/encounter.ts'
import { type EncounterLootTable, newLootRow } from '../../records/encounters/encounter-loot.ts'
import type { ResourcePack } from '../../records/library/resource-pack.ts'
import { concludeEncounter, saveEncounter } from './change-encounter.ts'
import { estimateEncounterDifficulty } from './difficulty.ts'
import { encounterCopy, encounterFileName, encounterFromFile } from './encounter-file.ts'
import { singleOpenEncounter, sortEncountersForReview } from './encounter-list.ts'
import { generateEncounterEnemies } from './generate-enemies.ts'
import { creatureEntryToCombatant } from './imported-creatures.ts'
import { mergeEncounter } from './merge-encounter.ts'
import { parseStatblock } from './parse-statblock.ts'
import { xpPartySummary } from './party-summary.ts'
import { rollLootTable } from './roll-loot-table.ts'
import { nextTurn, previousTurn, sortInitiative } from './turns.ts'

const enemy = (id: string, fields: Partial<Combatant> = {}): Combatant => ({ ...newCustomEnemy(id), ...fields })
const fight = (fields: Partial<Encounter> = {}): Encounter => ({ ...newEncounter(), ...fields })
const three = [enemy('a'), enemy('b'), enemy('c')]
const draws =
  (...values: number[]) =>
  () =>
    values.shift() ?? 0

test('initiative sorts highest first, equal ones as they stood, and who hasn’t rolled last', () => {
  const scores = { a: 15, b: null, c: 15, d: 20 }
  const combatants = Object.entries(scores).map(([id, initiative]) => enemy(id, { initiative }))
  expect(sortInitiative(fight({ combatants })).combatants.map(({ id }) => id)).toEqual(['d', 'a', 'c', 'b'])
})

test.each([
  [nextTurn, 'c', 2, 'a', 3],
  [previousTurn, 'a', 3, 'c', 2],
  [previousTurn, 'a', 1, 'c', 1],
  [nextTurn, '', 2, 'a', 2],
  [previousTurn, '', 2, 'c', 2],
  [nextTurn, 'a', 2, 'b', 2],
  [previousTurn, 'c', 2, 'b', 2],
])('%o from “%s” in round %i goes to %s in round %i', (pass, activeId, round, next, nextRound) => {
  expect(pass(fight({ combatants: three, activeId, round }))).toMatchObject({ activeId: next, round: nextRound })
})

test('one alone takes every turn, and nobody’s turn never passes', () => {
  expect(nextTurn(fight({ combatants: [enemy('a')], activeId: 'a' }))).toMatchObject({ activeId: 'a', round: 2 })
  expect(nextTurn(fight())).toEqual(fight())
})

test.each([
  [4, 1, [50, 50, 50, 50], 400, 'deadly'],
  [2, 1, [25], 37.5, 'trivial'],
  [6, 1, [300], 150, 'easy'],
  [4, 25, Array.from({ length: 15 }, () => 1000), 60_000, 'deadly'],
  [4, 1, [], 0, 'trivial'],
] as const)('for %i of level %i, %o is %d XP: %s', (partySize, level, xps, adjusted, label) => {
  const combatants = [...xps.map((xp, index) => enemy(`${index}`, { xp })), enemy('ally', { side: 'ally', xp: 1000 })]
  expect(estimateEncounterDifficulty({ partySize, level, combatants })).toMatchObject({ adjusted, label })
})

const loot = (name: string) => ({ ...newLootRow(name), name })
const table: EncounterLootTable = {
  id: 't',
  name: 'Hoard',
  selected: null,
  entries: [
    { weight: 1, loot: loot('Ring') },
    { weight: 1, loot: loot('Rope') },
    { weight: 2, loot: loot('Gem') },
  ],
}

test('a loot table gives each result by its weight, by its own die or one on the table', () => {
  const roll = (total: number | null, ...drawn: number[]) =>
    rollLootTable(table, { manual: total !== null, total, source: 'app', random: draws(...drawn) })
  expect([1, 2, 3, 4].map((total) => roll(total).selected)).toEqual([0, 1, 2, 2])
  expect(roll(null, 3)).toMatchObject({ formula: '1d4', dice: [4], total: 4, resultName: 'Gem', source: 'app' })
  for (const total of [0, 5, 2.5]) expect(() => roll(total)).toThrow('physical table total from 1 to 4.')
})

test('an encounter is concluded once each table has its result, which joins the loot', () => {
  const kept = (selected: number | null) =>
    ({ body: fight({ tables: [{ ...table, selected }] }), revision: 3, status: 'active' }) as const
  expect(() => concludeEncounter(kept(null), 3, () => 'new')).toThrow('Choose or roll a result for Hoard')
  const concluded = concludeEncounter(kept(2), 3, () => 'new')
  const found = { id: 'new', name: 'Gem', sourceTableId: 't', notes: 'Loot table: Hoard' }
  expect(concluded).toMatchObject({ status: 'review', body: { loot: [found] } })
  const later = { ...kept(2), ...concluded }
  const save = (encounter: Encounter) => saveEncounter(later, { revision: 3, encounter })
  expect(() => save({ ...concluded.body, tables: [table] })).toThrow('Loot tables are resolved.')
  expect(save({ ...concluded.body, loot: [] }).body.loot).toEqual([])
  expect(() => saveEncounter({ ...later, status: 'awarded' }, { revision: 3, encounter: fight() })).toThrow('read-only')
})

test.each<[string, (was: Encounter) => Encounter, (was: Encounter) => Encounter, Partial<Encounter> | undefined]>([
  [
    'a removal and a passing turn',
    removing('a'),
    nextTurn,
    { activeId: 'b', combatants: [three[1], three[2]] as never },
  ],
  ['a removal of whoever the turn passes to', removing('b'), nextTurn, { activeId: '' }],
  ['coins of two kinds', withCoins({ cp: 5 }), withCoins({ gp: 1 }), { coins: { cp: 5, sp: 0, ep: 0, gp: 1, pp: 0 } }],
  ['coins of one kind', withCoins({ cp: 5 }), withCoins({ cp: 6 }), undefined],
  ['the same change', withCoins({ cp: 5 }), withCoins({ cp: 5 }), { coins: { cp: 5, sp: 0, ep: 0, gp: 0, pp: 0 } }],
  ['two hits on one creature', wounded, wounded, undefined],
])('%s come together, or are refused', (_, mine, theirs, merged) => {
  const was = fight({ combatants: three, activeId: 'a' })
  const merge = () => mergeEncounter(was, mine(was), theirs(was))
  if (merged) expect(merge()).toMatchObject(merged)
  else expect(merge).toThrow('Encounter changed in another tab.')
})

function wounded(was: Encounter): Encounter {
  return { ...was, combatants: was.combatants.map((one) => (one.id === 'a' ? { ...one, hp: one.hp - 7 } : one)) }
}

function removing(id: string) {
  return (was: Encounter): Encounter => ({
    ...was,
    activeId: was.activeId === id ? '' : was.activeId,
    combatants: was.combatants.filter((one) => one.id !== id),
  })
}

function withCoins(coins: Partial<Encounter['coins']>) {
  return (was: Encounter): Encounter => ({ ...was, coins: { ...was.coins, ...coins } })
}

test('sorting here keeps the order, and whoever joined elsewhere', () => {
  const was = fight({ combatants: three })
  const sorted = { ...was, combatants: three.toReversed() }
  const joined = { ...was, combatants: [...three, enemy('d')] }
  expect(mergeEncounter(was, sorted, joined).combatants.map(({ id }) => id)).toEqual(['c', 'b', 'a', 'd'])
  expect(mergeEncounter(was, joined, sorted).combatants.map(({ id }) => id)).toEqual(['c', 'b', 'a', 'd'])
})

const filters: EncounterBuilderFilters = {
  partySize: 4,
  level: 1,
  difficulty: 'medium',
  mode: 'difficulty',
  cr: 1,
  count: 3,
  enemy: '',
  environment: '',
}

test('enemies are made up near what the party can take, or by their challenge', () => {
  let ids = 0
  const make = (xp: number, drawn: number, changes: Partial<EncounterBuilderFilters> = {}) => {
    const chance = { random: draws(drawn), newId: () => `n${ids++}` }
    return generateEncounterEnemies([enemy('wolf', { name: 'Wolf', xp, cr: 1 })], { ...filters, ...changes }, chance)
  }
  expect([0, 1, 2].map((drawn) => make(50, drawn).length)).toEqual([2, 3, 2])
  expect([0, 1].map((drawn) => make(25, drawn).length)).toEqual([4, 4])
  expect(make(0, 0, { mode: 'cr' }).map(({ name }) => name)).toEqual(['Wolf 1', 'Wolf 2', 'Wolf 3'])
  expect(make(200, 0, { mode: 'cr', count: 1 })[0]?.name).toBe('Wolf')
  expect(() => make(0, 0)).toThrow('No creatures with XP match these filters.')
  expect(() => make(50, 0, { mode: 'cr', cr: 2 })).toThrow('No enemies match these filters.')
})

const goblin = `Goblin
Small humanoid
Armor Class 15 (leather armor, shield)
Hit Points 7 (2d6)
STR DEX CON INT WIS CHA
8 (−1) 14 (+2) 10 (+0) 10 (+0) 8 (−1) 8 (−1)
Challenge 1/4 (50 XP)`

test.each([
  [goblin, { name: 'Goblin', ac: 15, hp: 7, maxHp: 7, cr: 0.25, xp: 50, initiativeBonus: 2 }],
  [
    'Giant\nArmor Class: 9\nHit Points: 90\nDEX 9 (−1)\nChallenge 10 (5,900 XP)',
    { cr: 10, xp: 5900, initiativeBonus: -1 },
  ],
  ['Ooze\narmor class 6\nhit points 22\nChallenge 10', { cr: 10, xp: 0, initiativeBonus: 0 }],
])('a statblock’s numbers are found, and all of it stays readable (%#)', (text, numbers) => {
  const read = parseStatblock(text, 'id')
  expect(read).toMatchObject(numbers)
  expect(read.notes.split('\n')).toHaveLength(text.split('\n').length)
})

test.each(['', 'Goblin\nArmor Class 15', 'Goblin\nArmor Class 15\nHit Points 0', `${'x'.repeat(121)}\n${goblin}`])(
  'a statblock that can’t be read is refused (%#)',
  (text) => expect(() => parseStatblock(text, 'id')).toThrow('Name, Armor Class and Hit Points must be readable.'),
)

test('a file is imported without recipients and results of its old campaign', () => {
  const mine = { ...loot('Sword'), purseId: 'ana' }
  const body = fight({
    loot: [mine, { ...loot('Gem'), sourceTableId: 't' }],
    tables: [{ ...table, selected: 2, entries: [{ weight: 1, loot: mine }, ...table.entries] }],
    coinPurseId: 'ana',
    combatants: [enemy('a', { hp: 3 })],
  })
  const imported = encounterFromFile({ body, status: 'awarded', award: {} })
  expect(imported).toEqual(encounterFromFile(body))
  expect(imported).toMatchObject({
    coinPurseId: '',
    loot: [{ name: 'Sword', purseId: '' }],
    tables: [{ selected: null }],
  })
  expect(imported.combatants).toEqual(body.combatants)
  expect(encounterCopy(body, 'Copy')).toMatchObject({ name: 'Copy', combatants: [{ hp: 10 }], loot: body.loot })
  expect(encounterFileName('Goblin Ambush!')).toBe('Goblin_Ambush_.json')
  expect(() => encounterFromFile({ body: { ...body, combatants: [enemy('a', { hp: 11 })] } })).toThrow(
    'HP cannot exceed maximum HP.',
  )
  for (const junk of [null, [], 'text', {}]) expect(() => encounterFromFile(junk)).toThrow()
})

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
  const pack = { title: 'Caves', entries: [{ ...entry, stats }, den] } as unknown as ResourcePack
  expect(creatureEntryToCombatant(pack, { ...entry, stats, relatedIds: ['den', 'gone'] }, 'id')).toMatchObject({
    hp: 5,
    maxHp: 5,
    source: 'Caves · PDF p. 7 (print 5)',
    sourceKey: 'bat',
    notes: 'It bites.\n\nDen\nDark.\n\nA related source reference is missing.',
  })
  expect(() => creatureEntryToCombatant(pack, { ...entry, stats: { ...stats, hp: null } }, 'id')).toThrow(
    'Bat: Missing hp;',
  )
})

test('what waits for the DM comes first, and only a single fight under way opens by itself', () => {
  const rows = (['draft', 'active', 'review', 'awarded'] as const).map((status) => ({ code: 'device', status }))
  expect(sortEncountersForReview(rows).map(({ status }) => status)).toEqual(['review', 'active', 'draft', 'awarded'])
  expect(singleOpenEncounter(rows, 'device')).toBeNull()
  expect(singleOpenEncounter(rows.slice(0, 2), 'device')).toBe(rows[1])
  expect(singleOpenEncounter(rows.slice(0, 2), 'ROOM')).toBeNull()
})

test('the party’s summary tells what the estimate can’t know', () => {
  const party = [
    { id: 'a', level: 3, edition: '2014' },
    { id: 'b', level: 4, edition: '2024' },
    { id: 'c', level: undefined },
  ]
  expect(xpPartySummary(party, ['a'], 3)).toMatchObject({
    valid: true,
    partySize: 1,
    mixedLevels: false,
    non2014: false,
  })
  const all = xpPartySummary(party, ['a', 'b', 'c'], 21)
  expect(all).toMatchObject({ valid: false, partySize: 3, mixedLevels: true, unknownLevels: true, non2014: true })
})
