/*
 * Checks whom a map lists as the party, who among them is meant by it, and what moving them to
 * another map does. The tables start from a harbour with a ship and scouts ashore; `aboard` puts
 * two characters on the ship and adds two maps, while the divided party is built within its own
 * test.
 */
import { expect, test } from 'vitest'
import { refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { partyMoveCommands } from '#model/rules/maps/party-move.ts'
import { checkZoneTravel } from '#model/rules/world/zone-travel.ts'
import { dm, mapRecord, position } from '#model/testing/campaign.ts'
import { afterAtGull, harbour, scouts } from '#model/testing/ship.ts'
import { partyMembers } from './party-members.ts'

const token = { id: 'hero', kind: 'character', entityId: 'ana', label: 'Ana', column: 1, row: 1, visibility: 'party' }
const chart = (id: string, fields: object) => mapRecord(id, { grid: { columns: 9, rows: 9 }, ...fields })
/**
 * The deck belongs to no place and the cabin to the mill, which lets the last test tell a change
 * of map from a change of place.
 */
const deck = chart('deck', { locationId: null, tokens: [token] })
const cabin = chart('cabin', { locationId: 'mill' })

/** Ana and Mira are aboard, each for herself; the scouts stay ashore, or aren't there. */
function aboard(...others: readonly string[]): CampaignTable {
  const board = (purseId: string) => [dm, { kind: 'ship-board', purseId, action: 'board' }] as const
  const table = afterAtGull(harbour(), board('ana'), board('mira'))
  const world = { ...readWorld(table.journal.world), maps: [deck, cabin] }
  // Ben and Cleo drop out unless they are named, so `aboard()` leaves nobody of the two and
  // `aboard('ben')` brings back Ben alone.
  const purses = table.purses.filter(({ id }) => others.includes(id) || !['ben', 'cleo'].includes(id))
  return { ...table, purses, journal: { ...table.journal, world } }
}

test('whoever is aboard together is the party on a map', () => {
  const shown = (table: CampaignTable) =>
    partyMembers(table, deck).map(({ purseId, status, isMeant }) => [purseId, status, isMeant])
  expect(shown(aboard())).toEqual([
    ['ana', 'on map · will move', true],
    ['mira', 'not on this map', true],
  ])
  // With Ben ashore, his group is the one meant. Ana still comes first because she has a token
  // here, but her status tells of the ship, as a group that isn't meant shows its own whereabouts.
  expect(shown(aboard('ben'))).toEqual([
    ['ana', 'Aboard Gull · Port · Docks', false],
    ['ben', 'not on this map', true],
    ['mira', 'Aboard Gull · Port · Docks', false],
  ])
})

test.each<[where: string | null, meant: string[], guards?: string[]]>([
  ['mill', ['ben', 'cleo']],
  ['docks', ['ana', 'mira']],
  [null, ['ana', 'mira']],
  // The main group still has its place there when everybody has left it.
  ['docks', ['ana', 'mira'], ['ana', 'mira']],
])('of a divided party, the map of %s means %j: who is there, or else the first', (locationId, meant, guards = []) => {
  const { journal, ...table } = harbour()
  const place = chart('place', { locationId })
  // The stored positions are taken out so that those of the guards can be added behind them.
  const { characterPositions, ...stored } = readWorld(journal.world)
  const world = {
    ...stored,
    maps: [place],
    groups: [
      { ...scouts, locationId: 'mill' },
      { ...scouts, id: 'guards' },
    ],
    characterPositions: [...characterPositions, ...guards.map((purseId) => position({ purseId, groupId: 'guards' }))],
  }
  const members = partyMembers({ ...table, journal: { ...journal, world } }, place)
  expect(members.flatMap(({ purseId, isMeant }) => (isMeant ? purseId : []))).toEqual(meant)
})

test('the party below deck has its tokens along, and stays where the ship is', () => {
  const table = aboard()
  // Counts up to give the new tokens predictable ids: t1, then t2.
  let ids = 0
  const commands = partyMoveCommands(table, deck, cabin, { follow: false, placeTokens: true }, () => `t${(ids += 1)}`)
  // Just the tokens are placed; no command changes where the party is, although the cabin has a
  // location.
  expect(commands.map(({ kind }) => kind)).toEqual(['map-tokens-place'])
  const [move] = commands
  // Narrows the command to the kind that has `place`, and fails with a clear message if it is
  // another.
  const placed = move?.kind === 'map-tokens-place' ? move.place : refuse('Nobody came along.')
  expect(placed.map((each) => each.token.entityId)).toEqual(['ana', 'mira'])
  expect(checkZoneTravel(table, { id: 'ana', name: 'Ana' }, 'cabin', 'deck')).toEqual({ kind: 'same' })
})
