/*
 * Checks the encounter rules from planning and rolling initiative through turns, difficulty,
 * wounds and loot to merging two windows' changes. Most tests build a small fight with the helpers
 * at the top, run one rule on it and compare the parts that matter. Chance and time are passed in
 * as fixed values, so results repeat. The last group follows one character from an unfilled sheet
 * to a fight under way.
 */
import { describe, expect, test } from 'vitest'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import { type Combatant, hurt, newCustomEnemy } from '../../records/encounters/combatant.ts'
import { type Encounter, type EncounterBuilderFilters, newEncounter } from '../../records/encounters/encounter.ts'
import { type EncounterLootTable, newLootRow } from '../../records/encounters/encounter-loot.ts'
import type { EncounterStatus } from '../../records/encounters/kept-encounter.ts'
import { campaign, purse } from '../../testing/campaign.ts'
import { sampleNames } from '../party/sample-characters.ts'
import { concludeEncounter, saveEncounter, startEncounter } from './change-encounter.ts'
import { estimateEncounterDifficulty } from './difficulty.ts'
import { changeOfToday, encounterOfToday } from './encounter-of-today.ts'
import { encounterXp, withRating } from './encounter-xp.ts'
import { generateEncounterEnemies } from './generate-enemies.ts'
import { mergeEncounter } from './merge-encounter.ts'
import { partyCombatants, untoldWounds } from './party-combatants.ts'
import { planForParty } from './party-plan.ts'
import { rolledInitiative, withInitiative } from './rolled-initiative.ts'
import { rollLootTable } from './roll-loot-table.ts'
import { giveTurn, nextTurn, previousTurn, sortInitiative, withoutCombatants, withoutTieBreaks } from './turns.ts'
import { withCombatants } from './with-combatants.ts'

/**
 * The id serves as the name, too, unless the fields bring another.
 */
const enemy = (id: string, fields: Partial<Combatant> = {}): Combatant => ({ ...newCustomEnemy(id), ...fields })
const fight = (fields: Partial<Encounter> = {}): Encounter => ({ ...newEncounter(), ...fields })
const three = [enemy('a'), enemy('b'), enemy('c')]
/**
 * Hands out the given numbers one after another in place of chance, then 0 for good. Each call of
 * draws has its own list, which it uses up.
 */
const draws =
  (...values: number[]) =>
  () =>
    values.shift() ?? 0

// In the first row, 2, 2 and 4 average about 2.67 and give level 3, while the character without a
// sheet still counts towards the size of 4. In the second, the two sheets at level 1 don't pull
// the 5 down.
test.each([
  ['the party by its sheets', [2, 2, 4, undefined], { partySize: 4, level: 3 }],
  ['those who have filled in theirs', [5, 1, 1], { partySize: 3, level: 5 }],
  ['as many as there are while nobody has', [1, 1, 1], { partySize: 3, level: 1 }],
  ['anybody while no sheet tells a level', [undefined], { partySize: 4, level: 1 }],
])('a new encounter is planned for %s', (_, levels, plan) => {
  const purses = levels.map((level, index) =>
    purse({ id: `p${index}`, ...(level && { sheet: { ...blankCharacterSheet(), level } }) }),
  )
  // At level 20, this character would raise the planned level if the dead were counted, just as
  // the sample would raise the party size.
  const dead = { ...blankCharacterSheet(), level: 20, hp: 0, deathFailures: 3 }
  const aside = [purse({ id: 'sample', name: sampleNames[0] }), purse({ id: 'dead', sheet: dead })]
  expect(newEncounter(planForParty(campaign({ purses: [...purses, ...aside] })))).toMatchObject(plan)
})

test('initiative sorts highest first, equal ones as they stood unless a fraction breaks the tie, and who hasn’t rolled last', () => {
  const scores = { a: 15, b: null, c: 15, d: 20, e: 15.5 }
  const combatants = Object.entries(scores).map(([id, initiative]) => enemy(id, { initiative }))
  const sorted = sortInitiative(fight({ combatants })).combatants.map(({ id, initiative }) => [id, initiative])
  // Comparing entries rather than objects makes the order count. The 15.5 puts e ahead of a and c
  // and is then cut to 15.
  expect(sorted).toEqual(Object.entries({ d: 20, e: 15, a: 15, c: 15, b: null }))
})

test('what players have just rolled on their sheets is entered for those who have no initiative yet', () => {
  // Times count back from 3,600,000, the moment that the test passes as now: 20 minutes ago is
  // 2,400,000.
  const roll = (characterId: string, total: number, minutesAgo: number, label = 'Initiative') => ({
    characterId,
    total,
    label,
    at: 3_600_000 - minutesAgo * 60_000,
  })
  // For a, the newer 17 beats the 3 of a minute before. The 9 of b is too old, c already has a 5,
  // and d rolled for something else, so b and d stay without initiative.
  const rolls = [roll('a', 17, 0), roll('a', 3, 1), roll('b', 9, 20), roll('c', 12, 1), roll('d', 8, 1, 'Stealth')]
  const joined = fight({
    combatants: [...three, enemy('d')].map((one) => ({ ...one, initiative: one.id === 'c' ? 5 : null })),
  })
  const rolled = rolledInitiative(joined, rolls, 3_600_000)
  expect(withInitiative(joined, rolled).combatants.map(({ initiative }) => initiative)).toEqual([17, null, 5, null])
})

// Both c and d move ahead of a, as 15.5 and 15.2 beat 15, and all three end at 15. The newcomer's
// 20 would put them on top in a full sort, but here they stay last until the DM sorts.
test('a tie that is broken during a fight moves nobody else: whoever has just joined keeps their turn', () => {
  const scores = { a: 15, onTurn: 10, c: 15.5, joined: 20, d: 15.2 }
  const combatants = Object.entries(scores).map(([id, initiative]) => enemy(id, { initiative }))
  const broken = withoutTieBreaks(fight({ combatants, activeId: 'onTurn' })).combatants
  expect(broken.map(({ id, initiative }) => [id, initiative])).toEqual(
    Object.entries({ c: 15, d: 15, a: 15, onTurn: 10, joined: 20 }),
  )
})

// The fight starts as a 18, b 15, c 10 in round 1. If a drops to 12, b comes next; at 16, a is
// still first and keeps the turn. When c, the last of the round, rises to 16 or 20, the round is
// over and a begins round 2.
test.each([
  ['a', 12, 'b', 1],
  ['a', 5, 'b', 1],
  ['a', 16, 'a', 1],
  ['b', 12, 'b', 1],
  ['b', 5, 'c', 1],
  ['c', 16, 'a', 2],
  ['c', 20, 'a', 2],
])(
  'when %s delays to %i, it goes on with %s in round %i, and everybody keeps one turn',
  (activeId, to, next, round) => {
    const scores = { a: 18, b: 15, c: 10 }
    const combatants = Object.entries(scores).map(([id, was]) => enemy(id, { initiative: id === activeId ? to : was }))
    expect(sortInitiative(fight({ combatants, activeId }), true)).toMatchObject({ activeId: next, round })
    // The added half crosses no other score, for instance 12.5 still lies between 15 and 10, so
    // both functions must agree on whose turn it is.
    const halved = combatants.map((one) => (one.id === activeId ? { ...one, initiative: to + 0.5 } : one))
    expect(withoutTieBreaks(fight({ combatants: halved, activeId }))).toMatchObject({ activeId: next, round })
  },
)

// Here a has acted and b is on turn with 14.5 against 14. If b simply moved ahead of a, the next
// turn would go to a for a second time in the round; it has to go to c.
test('who breaks a tie in their own turn, after the other one acted, keeps it, and nobody comes twice', () => {
  const scores = { a: 14, b: 14.5, c: 10 }
  const combatants = Object.entries(scores).map(([id, initiative]) => enemy(id, { initiative }))
  const tied = fight({ combatants, activeId: 'b' })
  for (const kept of [sortInitiative(tied, true), withoutTieBreaks(tied)]) {
    expect([kept.activeId, nextTurn(kept).activeId]).toEqual(['b', 'c'])
    expect(kept.combatants.map(({ initiative }) => initiative)).toEqual([14, 14, 10])
  }
})

test('the first turn puts a fight in order, whoever gets it; later scores wait for the DM', () => {
  // By score the order is b with 12, a with 7, then c, who hasn't rolled.
  const rolled = ([7, 12, null] as const).map((initiative, index) => enemy('abc'.charAt(index), { initiative }))
  const order = ({ activeId, combatants }: Encounter) => [activeId, combatants.map(({ id }) => id).join('')]
  const unbegun = fight({ combatants: rolled })
  // All three ways to begin sort first. After that, forwards takes the first in order, backwards
  // the last, and giveTurn whoever was named.
  expect(
    [nextTurn, previousTurn, (was: Encounter) => giveTurn(was, 'a')].map((begin) => order(begin(unbegun))),
  ).toEqual([
    ['b', 'bac'],
    ['c', 'bac'],
    ['a', 'bac'],
  ])
  // With a turn already given, the list stays abc although b has the higher score.
  expect(order(nextTurn({ ...unbegun, activeId: 'a' }))).toEqual(['b', 'abc'])
})

// Passing the end of the list adds a round and passing its start takes one off, but never below 1.
// From nobody's turn, the round stays as it is in both directions.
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

test('turns pass over defeated enemies and summoned creatures, but not over characters, nor where nobody else is left', () => {
  const down = { hp: 0 }
  // A summoned ally differs from the fallen character d by the challenge rating that is set here.
  // At 0 hit points, s is passed over and d is not.
  const summoned = enemy('s', { ...down, side: 'ally', cr: 0.25 })
  const combatants = [enemy('a', down), enemy('b'), enemy('c', down), summoned, enemy('d', { ...down, side: 'ally' })]
  const turns = (pass: typeof nextTurn, was: Encounter) => {
    const [first, second] = [pass(was), pass(pass(was))]
    return [first, second].map(({ activeId, round }) => `${activeId}${round}`)
  }
  // From b, the turn skips c and s and reaches d; then it skips a on the way round and returns to
  // b in round 2.
  expect(turns(nextTurn, fight({ combatants, activeId: 'b' }))).toEqual(['d1', 'b2'])
  expect(turns(previousTurn, fight({ combatants, activeId: 'b', round: 3 }))).toEqual(['d2', 'b2'])
  // With nobody left standing, the defeated take turns after all, so passing a turn still moves
  // on.
  expect(turns(nextTurn, fight({ combatants: [enemy('a', down), enemy('c', down)] }))).toEqual(['a1', 'c1'])
  const after = (...leaving: string[]) =>
    withoutCombatants(fight({ combatants, activeId: 'b' }), new Set(leaving)).activeId
  // If b leaves, c and s are skipped and d follows. If d leaves as well, those who remain are all
  // down, and the turn goes to c, the next in the list.
  expect([after('b'), after('b', 'd')]).toEqual(['d', 'c'])
})

// When whoever is on turn leaves, the next one who stays takes over, and a round is added if that
// means starting at the top again. An emptied fight has nobody on turn and keeps its round.
test.each([
  [['b'], 'b', 'c', 2],
  [['b'], 'a', 'a', 2],
  [['c'], 'c', 'a', 3],
  [['b', 'c'], 'b', 'a', 3],
  [['a', 'b', 'c'], 'b', '', 2],
])('when %j leave in the turn of %s, it is the turn of “%s” in round %i', (leaving, activeId, next, round) => {
  const after = withoutCombatants(fight({ combatants: three, activeId, round: 2 }), new Set(leaving))
  expect(after).toMatchObject({ activeId: next, round })
})

test('one alone takes every turn, and nobody’s turn never passes', () => {
  expect(nextTurn(fight({ combatants: [enemy('a')], activeId: 'a' }))).toMatchObject({ activeId: 'a', round: 2 })
  expect(nextTurn(fight())).toEqual(fight())
})

// Four enemies of 50 make 200, doubled to 400, which just meets the deadly limit of 4 × 100. A
// party of two raises the factor for one enemy to 1.5, a party of six lowers it to 0.5: 300
// becomes 150, exactly the easy limit of 6 × 25. Level 25 is treated as 20, where 15,000 × 4 is
// above 50,800.
test.each([
  [4, 1, [50, 50, 50, 50], 400, 'deadly'],
  [2, 1, [25], 37.5, 'trivial'],
  [6, 1, [300], 150, 'easy'],
  [4, 25, Array.from({ length: 15 }, () => 1000), 60_000, 'deadly'],
  [4, 1, [], 0, 'trivial'],
] as const)('for %i of level %i, %o is %d XP: %s', (partySize, level, xps, adjusted, label) => {
  // The ally's 1000 XP must not show up in any of the sums.
  const combatants = [...xps.map((xp, index) => enemy(`${index}`, { xp })), enemy('ally', { side: 'ally', xp: 1000 })]
  expect(estimateEncounterDifficulty({ partySize, level, combatants })).toMatchObject({ adjusted, label })
})

// In the last row, 450 is just what rating 2 gives, so it isn't kept as an own figure, and rating
// 2.5 has none to offer.
test.each([
  ['a new creature', { cr: 0, xp: 0 }, 5, 1800],
  ['one whose rating is typed on, from 1 to 1/8', { cr: 1, xp: 200 }, 0.125, 25],
  ['one with a figure of its own', { cr: 1, xp: 350 }, 2, 350],
  ['one with a rating that no book has', { cr: 2, xp: 450 }, 2.5, 0],
])('a challenge rating brings its experience: %s', (_, creature, cr, xp) => {
  expect(withRating(creature, cr)).toEqual({ cr, xp })
})

test('a charmed character who falls rolls against death, is no enemy to overcome, and has wounds for the sheet', () => {
  const sheet = { ...blankCharacterSheet(), hp: 30, maxHp: 30, tempHp: 8 }
  const people = [purse({ sheet }), purse({ id: 'vex', name: 'Vex', control: 'npc', sheet })]
  // Both are put on the enemies' side at 0 hit points, so what tells them apart afterwards is that
  // one is a player's character and the other an NPC.
  const fallen = partyCombatants(campaign({ purses: people }), []).map((one) => ({
    ...one,
    hp: 0,
    side: 'enemy' as const,
  }))
  const combatants = [enemy('wolf', { xp: 50 }), ...fallen]
  // The turn reaches ana although she is down and on the other side, whereas vex is passed over
  // like any defeated enemy.
  expect(nextTurn(fight({ combatants, activeId: 'wolf' })).activeId).toBe('ana')
  expect(nextTurn(fight({ combatants, activeId: 'ana' })).activeId).toBe('wolf')
  expect(encounterXp(combatants).rows.map(({ id }) => id)).toEqual(['wolf', 'vex'])
  // The temporary hit points go to 0 along with the 30 that the sheet still had.
  expect(untoldWounds(campaign({ purses: people }), combatants)).toMatchObject([
    { id: 'ana', told: { sheet: { hp: 0, tempHp: 0 } } },
  ])
})

// The last column holds one entry per wound: false is written at once, true is asked for first,
// and an empty list means no wound. Different maximums, such as 17 against 34, call for asking,
// and so does a sheet at 13 that stood at 17 when the fight took it over. A sheet at 0 is no
// reason to ask.
test.each([
  ['hurt', { hp: 8, maxHp: 17 }, { hp: 17, maxHp: 17 }, [false]],
  ['whole, on a sheet that was filled in meanwhile', { hp: 10, maxHp: 10 }, { hp: 24, maxHp: 24 }, []],
  ['hurt, and a bear on the sheet', { hp: 8, maxHp: 17 }, { hp: 34, maxHp: 34 }, [true]],
  ['hurt as a bear', { hp: 8, maxHp: 34 }, { hp: 17, maxHp: 17 }, [true]],
  ['hurt, and healed on a sheet that counts', { hp: 7, maxHp: 17, sheetHp: 17 }, { hp: 13, maxHp: 17 }, [true]],
  ['up again, and still down on the sheet', { hp: 5, maxHp: 17, sheetHp: 17 }, { hp: 0, maxHp: 17 }, [false]],
])('whoever is %s after a fight has a wound to write, or to ask for first', (_, fought, said, isAskedFor) => {
  const ana = purse({ sheet: { ...blankCharacterSheet(), ...said } })
  const wounds = untoldWounds(campaign({ purses: [ana] }), [enemy('ana', { side: 'ally', ...fought })])
  expect(wounds.map(({ isChanged }) => isChanged)).toEqual(isAskedFor)
})

test('a sheet that nobody has filled in takes what the DM typed in the fight, also of whoever is whole', () => {
  const sheet = blankCharacterSheet()
  // A class is enough for a sheet to count as filled in, so cleo's 24 of 24 is not written over
  // it.
  const wizard = { ...sheet, classes: 'Wizard' }
  const people = Object.entries({ ana: sheet, ben: sheet, cleo: wizard }).map(([id, sheet]) => purse({ id, sheet }))
  const unwritten = [...['dora', 'eli'].map((id) => purse({ id })), purse({ id: 'sample', name: sampleNames[0] })]
  const fought = {
    ana: { hp: 22, maxHp: 31 },
    ben: { hp: 24, maxHp: 24, ac: 17 },
    cleo: { hp: 24, maxHp: 24 },
    dora: { hp: 6 },
    eli: {},
    sample: { hp: 6 },
  }
  const combatants = Object.entries(fought).map(([id, fields]) => enemy(id, { side: 'ally', ...fields }))
  // The three are ana, ben and dora. Ben is included although he is whole, since his sheet is
  // blank. Nothing was typed for eli, and the sample is left out in spite of its 6 hit points.
  expect(untoldWounds(campaign({ purses: [...people, ...unwritten] }), combatants)).toMatchObject([
    { isChanged: false, told: { sheet: { hp: 22, maxHp: 31, ac: 10 } } },
    { isChanged: false, told: { sheet: { hp: 24, maxHp: 24, ac: 17 } } },
    { isChanged: false, told: { sheet: { hp: 6, maxHp: 10, ac: 10 } } },
  ])
})

const loot = (name: string) => ({ ...newLootRow(name), name })
/**
 * The weights add up to 4, so the table rolls 1d4: 1 is the Ring, 2 the Rope, 3 and 4 the Gem.
 */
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
    rollLootTable(table, { manual: total !== null, total, random: draws(...drawn) })
  expect([1, 2, 3, 4].map((total) => roll(total).selected)).toEqual([0, 1, 2, 2])
  // A draw of 3 shows as a 4 on the die, as faces count from 1.
  expect(roll(null, 3)).toMatchObject({ formula: '1d4', dice: [4], total: 4, resultName: 'Gem', source: 'app' })
  for (const total of [0, 5, 2.5]) expect(() => roll(total)).toThrow('physical table total from 1 to 4.')
})

test('an encounter is concluded once each table has its result, which joins the loot', () => {
  const kept = (selected: number | null) =>
    ({ body: fight({ tables: [{ ...table, selected }] }), revision: 3, status: 'active' }) as const
  expect(() => concludeEncounter(kept(null), 3, undefined, 7)).toThrow('Choose or roll a result for Hoard')
  // Result 2 is the Gem. Its line takes over the table's id, and as no notes were there before,
  // the trimmed note is just where it came from.
  const concluded = concludeEncounter(kept(2), 3, undefined, 7)
  const found = { id: 't', name: 'Gem', sourceTableId: 't', notes: 'Loot table: Hoard' }
  expect(concluded).toMatchObject({ status: 'review', body: { loot: [found] } })
  const later = { ...kept(2), ...concluded }
  const save = (encounter: Encounter) => saveEncounter(later, { revision: 3, encounter })
  // This table has no result chosen while the kept one has 2, so it counts as a change to the
  // tables, which a concluded encounter refuses. Its loot can still be edited, even emptied.
  expect(() => save({ ...concluded.body, tables: [table] })).toThrow('Loot tables are resolved.')
  expect(save({ ...concluded.body, loot: [] }).body.loot).toEqual([])
  expect(() => saveEncounter({ ...later, status: 'awarded' }, { revision: 3, encounter: fight() })).toThrow('read-only')
  // It was too early: the fight goes on as it stood, and the tables give their loot at its end.
  const again = startEncounter(later, 3, undefined)
  // Reopening drops the lines that came from tables and the time of the end, but the table keeps
  // its result. That is why concluding once more gives the same encounter and not a second Gem.
  expect(again).toEqual({ body: kept(2).body, status: 'active' })
  expect(concludeEncounter({ ...later, ...again }, 3, undefined, 7)).toEqual(concluded)
})

// Each row has this window's change, the other window's, and what has to come of both; undefined
// stands for a refusal. Turns aren't added up: the one further on counts, so b in round 2 beats c
// in round 1. Hits do add up: 7 and 2 leave 1 of 10. Of two different typed numbers, this window's
// counts, but two different amounts of one coin are refused.
test.each<[string, (was: Encounter) => Encounter, (was: Encounter) => Encounter, Partial<Encounter> | undefined]>([
  [
    'a removal and a passing turn',
    removing('a'),
    nextTurn,
    { activeId: 'b', combatants: [three[1], three[2]] as never },
  ],
  ['a removal and two turns', removing('a'), (was) => nextTurn(nextTurn(was)), { activeId: 'c' }],
  ['a removal of whoever the turn passes to', removing('b'), nextTurn, { activeId: 'c' }],
  ['one turn and a whole round', nextTurn, passing(3), { activeId: 'a', round: 2 }],
  ['a turn of the next round and two of this one', passing(4), passing(2), { activeId: 'b', round: 2 }],
  ['a removal and a hit', removing('a'), wounded(7), { combatants: [three[1], three[2]] as never }],
  ['coins of two kinds', withCoins({ cp: 5 }), withCoins({ gp: 1 }), { coins: { cp: 5, sp: 0, ep: 0, gp: 1, pp: 0 } }],
  ['coins of one kind', withCoins({ cp: 5 }), withCoins({ cp: 6 }), undefined],
  ['the same change', withCoins({ cp: 5 }), withCoins({ cp: 5 }), { coins: { cp: 5, sp: 0, ep: 0, gp: 0, pp: 0 } }],
  ['two hits on one creature', wounded(7), wounded(2), { combatants: [{ hp: 1 }, {}, {}] as never }],
  ['more hits than one creature bears', wounded(7), wounded(7), { combatants: [{ hp: 0 }, {}, {}] as never }],
  ['one number that both typed', typing({ hp: 5 }), typing({ hp: 5 }), { combatants: [{ hp: 5 }, {}, {}] as never }],
  ['a typed number and a hit', typing({ hp: 5 }), wounded(2), { combatants: [{ hp: 3 }, {}, {}] as never }],
  ['a hit and a typed number', wounded(2), typing({ hp: 5 }), { combatants: [{ hp: 3 }, {}, {}] as never }],
  [
    'a condition and another one',
    typing({ conditions: 'prone' }),
    typing({ conditions: 'hexed' }),
    { combatants: [{ conditions: 'hexed, prone' }, {}, {}] as never },
  ],
  [
    'somebody whom both add, rolled for in one place and hit in both',
    joining({ hp: 9, taken: 1 }),
    joining({ hp: 7, taken: 3, initiative: 12 }),
    { combatants: [{}, {}, {}, { hp: 6, initiative: 12 }] as never },
  ],
  [
    'two typed numbers, of which the later counts,',
    typing({ hp: 5 }),
    typing({ hp: 7 }),
    { combatants: [{ hp: 5 }, {}, {}] as never },
  ],
])('%s come together, or are refused', (_, mine, theirs, merged) => {
  const was = fight({ combatants: three, activeId: 'a' })
  // Wrapped in a function, so that the expectation can catch the refusal.
  const merge = () => mergeEncounter(was, mine(was), theirs(was))
  if (merged) expect(merge()).toMatchObject(merged)
  else expect(merge).toThrow('Encounter changed in another tab.')
})

/**
 * The changes from here to withCoins must remain function declarations: the table above calls them
 * while the module loads, and constants would not be ready by then.
 */
function wounded(by: number) {
  return (was: Encounter): Encounter => ({
    ...was,
    combatants: was.combatants.map((one) => (one.id === 'a' ? hurt(one, by) : one)),
  })
}

/**
 * Counted from a among three, 3 passes lead back to a in round 2 and 4 lead to b.
 */
function passing(count: number) {
  return (was: Encounter): Encounter => (count === 0 ? was : nextTurn(passing(count - 1)(was)))
}

/**
 * Overwrites fields directly instead of going through hurt. The merge has to keep the two apart: a
 * typed 5 and a hit of 2 leave 3, in whichever window each happened.
 */
function typing(fields: Partial<Combatant>) {
  return (was: Encounter): Encounter => ({
    ...was,
    combatants: was.combatants.map((one) => (one.id === 'a' ? { ...one, ...fields } : one)),
  })
}

function joining(fields: Partial<Combatant>) {
  return (was: Encounter): Encounter => ({ ...was, combatants: [...was.combatants, enemy('late', fields)] })
}

function removing(id: string) {
  return (was: Encounter) => withoutCombatants(was, new Set([id]))
}

function withCoins(coins: Partial<Encounter['coins']>) {
  return (was: Encounter): Encounter => ({ ...was, coins: { ...was.coins, ...coins } })
}

// Both windows go from nobody to a. Adding the two passes up would skip a and land on b.
test('the first turn that both pass is the first one’s', () => {
  const was = fight({ combatants: three })
  expect(mergeEncounter(was, nextTurn(was), nextTurn(was))).toMatchObject({ activeId: 'a', round: 1 })
})

test('sorting here keeps the order, and whoever joined elsewhere', () => {
  const was = fight({ combatants: three })
  const sorted = { ...was, combatants: three.toReversed() }
  const joined = { ...was, combatants: [...three, enemy('d')] }
  // The sorted order wins whichever window did the sorting, and d, unknown to that window, is put
  // at the end.
  expect(mergeEncounter(was, sorted, joined).combatants.map(({ id }) => id)).toEqual(['c', 'b', 'a', 'd'])
  expect(mergeEncounter(was, joined, sorted).combatants.map(({ id }) => id)).toEqual(['c', 'b', 'a', 'd'])
  // Whoever joined at a chosen place, here the front, stays there if the other window didn't touch
  // the order.
  const sortedIn = { ...was, combatants: [enemy('d'), ...three] }
  expect(mergeEncounter(was, sortedIn, wounded(7)(was)).combatants.map(({ id }) => id)).toEqual(['d', 'a', 'b', 'c'])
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
  // A medium fight for four at level 1 is 200 XP. Two wolves of 50 weigh 150 and three weigh 300,
  // so the draw decides between these. With 25 XP, four wolves weigh exactly 200, and the draw
  // changes nothing.
  expect([0, 1, 2].map((drawn) => make(50, drawn).length)).toEqual([2, 3, 2])
  expect([0, 1].map((drawn) => make(25, drawn).length)).toEqual([4, 4])
  // By challenge, the count is taken as given and creatures without XP will do. Numbers are added
  // to the names when there are several.
  expect(make(0, 0, { mode: 'cr' }).map(({ name }) => name)).toEqual(['Wolf 1', 'Wolf 2', 'Wolf 3'])
  expect(make(200, 0, { mode: 'cr', count: 1 })[0]?.name).toBe('Wolf')
  expect(() => make(0, 0)).toThrow('No creatures with XP match these filters.')
  expect(() => make(50, 0, { mode: 'cr', cr: 2 })).toThrow('No enemies match these filters.')
})

test('enemies of one name are counted on as they join', () => {
  const names = ['Wolf', 'Wolf', 'Wolf 2', 'Ogre']
  const joined = withCombatants(
    fight({ combatants: [enemy('a', { name: 'Wolf' })] }),
    names.map((name) => enemy(name, { name })),
  )
  // A number that a newcomer brings along isn't kept: “Wolf 2” is counted as one more Wolf and
  // becomes the fourth.
  expect(joined.combatants.map(({ name }) => name)).toEqual(['Wolf', 'Wolf 2', 'Wolf 3', 'Wolf 4', 'Ogre'])
})

describe('a fight that is prepared before the players fill in their sheets', () => {
  const sheetOf = (fields: Partial<CharacterSheet>) => ({ ...blankCharacterSheet(), ...fields })
  // The character joins from a purse without a filled-in sheet and under a placeholder name; the
  // tests then compare with the campaign of today, where both have been filled in.
  const joined = partyCombatants(campaign({ purses: [purse({ name: 'New character' })] }), [])
  const kept = (body: Partial<Encounter> = {}, status: EncounterStatus = 'draft') => ({
    status,
    body: fight({ combatants: joined, ...body }),
  })
  const today = campaign({
    purses: [purse({ name: 'Ana the Wise', sheet: sheetOf({ hp: 20, maxHp: 22, ac: 16, initiative: 3 }) })],
  })
  // Unlike the helper of the same name outside, this one changes every combatant. Even without
  // fields it makes new objects, so untouched values must be recognised by comparing them.
  const typing = (fields: Partial<Combatant>) => (now: Encounter) => ({
    ...now,
    combatants: now.combatants.map((combatant) => ({ ...combatant, ...fields })),
  })
  const read = (body: Encounter) => {
    // The made-up enemy steps in if the list is empty, so that reading the fields can't fail.
    const [{ name, hp, maxHp, ac, initiativeBonus } = enemy('nobody')] = body.combatants
    return [name, hp, maxHp, ac, initiativeBonus].join(' ')
  }

  // In the last row, the typed 10s equal what the blank sheet had, but the DM was shown 20 and 16
  // when typing them. They therefore count as typed and don't follow the sheet.
  test.each([
    ['nothing', {}, 'Ana the Wise 20 22 16 3'],
    ['a name', { name: 'A masked guest' }, 'A masked guest 20 22 16 3'],
    ['a wound', { hp: 7 }, 'Ana the Wise 7 22 16 3'],
    ['what the sheet said at first', { hp: 10, ac: 10 }, 'Ana the Wise 10 22 10 3'],
  ])('has what the sheets say when it begins, where the DM typed %s', (_, typed, told) => {
    const body = changeOfToday(kept(), today, typing(typed))
    expect(read(encounterOfToday({ status: 'draft', body }, today))).toBe(told)
    // Once the fight is active, new hit points on the sheet no longer matter and armor class still
    // does.
    const levelled = campaign({ purses: [purse({ sheet: sheetOf({ hp: 30, maxHp: 30, ac: 18 }) })] })
    const started = startEncounter({ status: 'draft', revision: 0, body }, 0, today)
    expect(read(started.body)).toBe(told)
    // A shield is taken up while the fight goes on.
    const now = told.replace(' 16 ', ' 18 ')
    // A typed armor class of 10 is left alone by the replacement, as it must be by the shield. The
    // names are cut off because this purse doesn't carry the earlier one.
    expect(read(encounterOfToday(started, levelled)).split(' ').slice(-4)).toEqual(now.split(' ').slice(-4))
  })

  test('begins with its first turn, started or not', () => {
    // The status stays a draft on purpose: having somebody on turn is enough to fix the hit points
    // at 20, although the sheet says 22 after a rest. The new name is still taken over.
    const begun = { status: 'draft' as const, body: changeOfToday(kept(), today, nextTurn) }
    const rested = purse({ name: 'Ana', sheet: sheetOf({ hp: 22, maxHp: 22, ac: 16 }) })
    expect(read(encounterOfToday(begun, campaign({ purses: [rested] })))).toBe('Ana 20 22 16 3')
  })

  test('is merged with what another window changed in the same character', () => {
    const { body } = kept()
    const hit = (by: number) =>
      changeOfToday(kept(), today, (now) => ({ ...now, combatants: now.combatants.map((one) => hurt(one, by)) }))
    const armed = changeOfToday(kept(), today, typing({ ac: 12 }))
    // Both hits start from today's 20 hit points, not from those kept in the draft: 20 − 13 − 2
    // leaves 5. The typed 12 survives both merges, and the name and the maximum of 22 go on
    // following the sheet.
    const merged = mergeEncounter(body, mergeEncounter(body, hit(13), armed), hit(2))
    expect(read(encounterOfToday({ status: 'draft', body: merged }, today))).toBe('Ana the Wise 5 22 12 3')
  })
})
