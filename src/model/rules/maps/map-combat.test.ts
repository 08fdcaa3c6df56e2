/*
 * Checks what players learn of a fight on a map and how their figures may move meanwhile. Some
 * tests write an order by hand; others let mapCombatOrder make one out of a fight and a campaign
 * for a single viewer. Wherever turnMovement gets an order, it has gone through
 * mapCombatOrderSchema first. The last test turns to the tokens of a map that a list of combatants
 * leaves out.
 */
import { expect, test } from 'vitest'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import { newCustomEnemy } from '../../records/encounters/combatant.ts'
import { combatPresentationSchema } from '../../records/world/combat-presentation.ts'
import { mapCombatOrderSchema } from '../../records/world/map-combat.ts'
import { mapRecordSchema } from '../../records/world/map-record.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { campaign, mapRecord, position, purse } from '../../testing/campaign.ts'
import { mapCombatOrder, tokensToFight, tokensWithoutTurn, turnMovement } from './map-combat.ts'

const map = mapRecord('field', { name: 'Field' })

/** Those in capitals are the player's own; a star stands before who acts. */
const order = (names: string, fields: object = {}) =>
  mapCombatOrderSchema.parse({
    mapId: 'field',
    status: 'active',
    round: 2,
    entries: names.split(' ').map((name) => {
      // Without its star the name serves as both id and label, and a difference between the two
      // marks who acts: "*ANA" becomes ANA, active and own, while "orc" is neither.
      const label = name.replace('*', '')
      return { tokenId: label, label, initiative: 1, active: name !== label, own: label === label.toUpperCase() }
    }),
    ...fields,
  })

// The order wraps round: after *ANA, orc and ben it is ANA again, so "after" names ben. Where
// nobody visible acts, or the only entry is acting already, no "next" is expected.
test.each<[string, string, object, object]>([
  ['their own turn', '*ANA orc ben', {}, { myTurn: true, next: { label: 'ANA', after: 'ben' } }],
  ['another one’s turn', 'ANA *orc BEN', {}, { myTurn: false, next: { label: 'BEN', after: 'orc' } }],
  ['the turn of somebody unseen', 'ANA orc BEN', {}, { myTurn: false }],
  ['a fight with nobody else in it', '*ANA', {}, { myTurn: true }],
  ['a fight of others', 'ben *orc', {}, { myTurn: false }],
  ['a fight before its first turn', 'ANA orc', { waiting: true }, { myTurn: false, waiting: true }],
])('players know what comes next on %s', (_, names, fields, expected) => {
  const { mode, combat, round, acting, ...rest } = turnMovement(map, order(names, fields))
  // The name behind the star is read from the same string, so rows without a star expect no one
  // acting.
  expect([mode, combat, round, acting?.label]).toEqual(['auto', true, 2, /\*(\w+)/.exec(names)?.[1]])
  expect(rest).toEqual(expected)
})

// The columns are the case, the mode, the map that holds the figure, whether Ben hears of the
// turn, and the figure's visibility, "dm" where left out. A hidden figure on another map silences
// the turn in grid mode, but not in theatre mode.
test.each<[string, string, string, boolean, string?]>([
  ['stands round a corner', 'grid', 'field', true, 'party'],
  ['stands on another floor', 'grid', 'attic', true, 'party'],
  ['hides on another floor', 'grid', 'attic', false],
  ['was left on another map', 'theatre', 'attic', true],
  ['lies in wait', 'theatre', 'field', false],
  ['has no figure', 'grid', '', true],
])(
  'while a character %s, its player hears of its turn (%s), and others may',
  (_, mode, place, isHeard, visibility = 'dm') => {
    const token = { id: 'a', label: 'Ana', kind: 'character', entityId: 'ana', column: 1, row: 1, visibility }
    // An empty place matches neither id, so both maps stay without a token.
    const maps = ['field', 'attic'].map((id) => mapRecord(id, { name: id, tokens: id === place ? [token] : [] }))
    const combat = combatPresentationSchema.parse({
      id: 'shown',
      encounterId: 'ambush',
      encounterRevision: 0,
      mapId: 'field',
      mode,
      phase: 'active',
      scaleConfirmed: false,
      showPlayers: true,
      returnMapId: 'field',
      returnCamera: { x: 0, y: 0, zoom: 1 },
    })
    const hidden = purse({ id: 'thief', name: 'Thief', control: 'npc', nonParty: true })
    const purses = [purse(), purse({ id: 'ben', name: 'Ben' }), hidden]
    const table = campaign({ purses, journal: { world: { ...readWorld(undefined), maps, combat } } })
    // The goblin and the thief fight too, yet neither may turn up in the entries that a player
    // gets.
    const combatants = ['goblin', 'thief', 'ana', 'ben'].map((id) => newCustomEnemy(id))
    const fight = { id: 'ambush', status: 'active', body: { round: 1, activeId: 'ana', combatants } } as const
    const heard = (purseId: string) => {
      const told = mapCombatOrder(map, fight, { role: 'player', purseIds: [purseId] }, table)
      const { myTurn, acting } = turnMovement(map, mapCombatOrderSchema.parse(told))
      // Hit points are read from the order as told, before parsing, so the test sees just what is
      // handed out: a number for the viewer's own character, undefined for the other.
      return [myTurn, acting?.label, told.entries.map(({ label, hp }) => [label, hp])]
    }
    // This holds in every row: however well Ana is hidden, her own player hears of her turn.
    expect(heard('ana')).toEqual([
      true,
      'Ana',
      [
        ['Ana', 10],
        ['Ben', undefined],
      ],
    ])
    // Where Ben may not hear, Ana's entry is gone altogether and nobody is named as acting, though
    // the turn is still hers.
    expect(heard('ben')).toEqual(
      isHeard
        ? [
            false,
            'Ana',
            [
              ['Ana', undefined],
              ['Ben', 10],
            ],
          ]
        : [false, undefined, [['Ben', 10]]],
    )
  },
)

test('players read which of the creatures that they see are dead, and of no character how they fare', () => {
  const token = { encounterId: 'ambush', row: 1, visibility: 'party' }
  // The given fields come last, so that the lurker's "dm" replaces the shared "party".
  const figure = (id: string, fields: object) => ({ ...token, id, label: id, combatantId: id, ...fields })
  const field = mapRecord('field', {
    tokens: [
      figure('orc', { kind: 'creature', column: 1 }),
      figure('lurker', { kind: 'creature', column: 2, visibility: 'dm' }),
      figure('ogre', { kind: 'creature', column: 3 }),
      figure('ana', { kind: 'character', entityId: 'ana', column: 4 }),
    ],
  })
  // Only the ogre has a hit point left. Of the three at 0, the lurker is unseen and Ana is a
  // character, which leaves the orc as the only one fallen.
  const combatants = ['orc', 'lurker', 'ogre', 'ana'].map((id) => ({
    ...newCustomEnemy(id),
    hp: id === 'ogre' ? 1 : 0,
  }))
  for (const status of ['active', 'review'] as const) {
    const fight = { id: 'ambush', status, body: { round: 1, activeId: 'ogre', combatants } }
    const told = mapCombatOrder(field, fight, { role: 'player', purseIds: ['ben'] }, campaign())
    expect(turnMovement(field, mapCombatOrderSchema.parse(told)).fallen).toEqual(['orc'])
  }
})

test('who fights without figures for a hidden group, only those hear who fight beside it', () => {
  const purses = ['ana', 'ben', 'cleo'].map((id) => purse({ id, name: id }))
  const spies = { id: 'g', name: 'Spies', colour: 'blue', status: 'active', hidden: true } as const
  const groups = [{ ...spies, locationId: null, createdAt: 1 }]
  // This position alone ties Ben to the hidden group; Ana and Cleo have none.
  const characterPositions = [position({ purseId: 'ben', groupId: 'g' })]
  const table = campaign({ purses, journal: { world: { ...readWorld(undefined), groups, characterPositions } } })
  const combatants = ['ana', 'ben'].map((id) => newCustomEnemy(id))
  const fight = { id: 'duel', status: 'active', body: { round: 1, activeId: 'ana', combatants } } as const
  const heard = (id: string) =>
    mapCombatOrder(map, fight, { role: 'player', purseIds: [id] }, table).entries.map(({ label }) => label)
  // Ana hears of Ben because she fights as well. Cleo is no combatant and hears of Ana only.
  expect(['ana', 'ben', 'cleo'].map(heard)).toEqual([['ana', 'ben'], ['ana', 'ben'], ['ana']])
})

test.each([undefined, { status: 'draft' }, { status: 'concluded' }, { mapId: 'den' }])(
  'players move freely with the order %j',
  (fields) => {
    // With undefined no order is built at all. In the other rows the orc is acting, so myTurn can
    // only be true because the order doesn't count.
    expect(turnMovement(map, fields && order('ana *orc', fields))).toEqual({
      mode: 'auto',
      combat: false,
      myTurn: true,
    })
  },
)

test.each([
  ['', ['ana', 'wolf', 'goblin']],
  ['ana wolf', ['goblin']],
  // What a player was given to move could never move either.
  ['ana goblin', ['wolf']],
  // Whoever else stands there takes no part, and neither do the dead.
  ['ana wolf goblin', []],
])('a fight of "%s" leaves out %j', (fighters, left) => {
  const token = { column: 1, row: 1, visibility: 'party' }
  const tokens = [
    { ...token, id: 'ana', label: 'ana', kind: 'character', entityId: 'ana' },
    { ...token, id: 'wolf', label: 'wolf', kind: 'other', controllerPurseIds: ['ana'] },
    { ...token, id: 'goblin', label: 'goblin', kind: 'other' },
    { ...token, id: 'ben', label: 'ben', kind: 'character', entityId: 'ben' },
  ]
  // No hit points and three failed death saves make Ben dead, which keeps him out of all four
  // results.
  const dead = { ...blankCharacterSheet(), hp: 0, deathFailures: 3 }
  const table = campaign({ purses: [purse(), purse({ id: 'ben', sheet: dead })] })
  const field = mapRecordSchema.parse({ ...map, tokens })
  // Splitting an empty string gives one empty name; dropping it makes the first row a fight with
  // no combatants.
  const combatants = fighters.split(' ').flatMap((id) => (id ? { id } : []))
  // Both lists are joined in this order, so a token found by both would appear twice and fail the
  // comparison.
  const found = [tokensWithoutTurn, tokensToFight].flatMap((who) => who(table, field, combatants))
  expect(found.map(({ id }) => id)).toEqual(left)
})
