import { expect, test } from 'vitest'
import { newCustomEnemy } from '../../records/encounters/combatant.ts'
import { mapCombatOrderSchema } from '../../records/world/map-combat.ts'
import { mapRecordSchema } from '../../records/world/map-record.ts'
import { campaign, mapRecord, purse } from '../../testing/campaign.ts'
import { mapCombatOrder, tokensToFight, tokensWithoutTurn, turnMovement } from './map-combat.ts'

const map = mapRecord('field', { name: 'Field' })

/** Those in capitals are the player's own; a star stands before who acts. */
const order = (names: string, fields: object = {}) =>
  mapCombatOrderSchema.parse({
    mapId: 'field',
    status: 'active',
    round: 2,
    entries: names.split(' ').map((name) => {
      const label = name.replace('*', '')
      return { tokenId: label, label, initiative: 1, active: name !== label, own: label === label.toUpperCase() }
    }),
    ...fields,
  })

test.each<[string, string, object, object]>([
  ['their own turn', '*ANA orc ben', {}, { myTurn: true, next: { label: 'ANA', after: 'ben' } }],
  ['another one’s turn', 'ANA *orc BEN', {}, { myTurn: false, next: { label: 'BEN', after: 'orc' } }],
  ['the turn of somebody unseen', 'ANA orc BEN', {}, { myTurn: false }],
  ['a fight with nobody else in it', '*ANA', {}, { myTurn: true }],
  ['a fight of others', 'ben *orc', {}, { myTurn: false }],
  ['a fight before its first turn', 'ANA orc', { waiting: true }, { myTurn: false, waiting: true }],
])('players know what comes next on %s', (_, names, fields, expected) => {
  const { mode, combat, round, acting, ...rest } = turnMovement(map, order(names, fields))
  expect([mode, combat, round, acting?.label]).toEqual(['auto', true, 2, /\*(\w+)/.exec(names)?.[1]])
  expect(rest).toEqual(expected)
})

test('players hear of their own turn while their character stands on another floor, and of nobody else there', () => {
  const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]
  const combatants = ['goblin', 'ana', 'ben'].map((id) => newCustomEnemy(id))
  const fight = { id: 'ambush', status: 'active', body: { round: 1, activeId: 'ana', combatants } } as const
  const heard = (purseId: string) => {
    const told = mapCombatOrder(map, fight, { role: 'player', purseIds: [purseId] }, purses)
    const { myTurn, acting } = turnMovement(map, mapCombatOrderSchema.parse(told))
    return [myTurn, acting?.label, told.entries.map(({ label }) => label)]
  }
  expect(heard('ana')).toEqual([true, 'Ana', ['Ana']])
  expect(heard('ben')).toEqual([false, undefined, ['Ben']])
})

test.each([undefined, { status: 'draft' }, { status: 'concluded' }, { mapId: 'den' }])(
  'players move freely with the order %j',
  (fields) => {
    expect(turnMovement(map, fields && order('ana *orc', fields))).toEqual({
      mode: 'auto',
      combat: false,
      myTurn: true,
    })
  },
)

test.each([
  ['', ['ana', 'goblin']],
  ['ana', ['goblin']],
  ['goblin', ['ana']],
  // Whoever else stands there takes no part.
  ['ana goblin', []],
])('a fight of "%s" leaves out %j', (fighters, left) => {
  const token = { column: 1, row: 1, visibility: 'party' }
  const tokens = [
    { ...token, id: 'ana', label: 'ana', kind: 'character', entityId: 'ana' },
    { ...token, id: 'goblin', label: 'goblin', kind: 'other' },
  ]
  const table = campaign({ purses: [purse()] })
  const field = mapRecordSchema.parse({ ...map, tokens })
  const combatants = fighters.split(' ').flatMap((id) => (id ? { id } : []))
  const found = [tokensWithoutTurn, tokensToFight].flatMap((who) => who(table, field, combatants))
  expect(found.map(({ id }) => id)).toEqual(left)
})
