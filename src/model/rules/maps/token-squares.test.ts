/*
 * Holds the rules for moving tokens: what a move keeps, in whose name it is asked for, and when
 * two places count as the same. Tokens and maps are parsed by their schemas before they reach the
 * functions.
 */
import { expect, test } from 'vitest'
import { mapRecordSchema } from '../../records/world/map-record.ts'
import { mapTokenSchema } from '../../records/world/map-token.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { campaign, player } from '../../testing/campaign.ts'
import { moveTokenTo, tokenActingPurse, tokenAtFingerprint } from './token-squares.ts'

const token = (fields: object) =>
  mapTokenSchema.parse({ id: 't', label: 'T', kind: 'other', column: 2, row: 3, visibility: 'party', ...fields })
const hero = token({ kind: 'character', entityId: 'ana', offsetX: 0.2, controllerPurseIds: ['ben', 'cleo'] })

test('a token that is moved leaves its old offsets behind', () => {
  const moved = moveTokenTo(hero, { column: 4, row: 5, offsetY: 0 })
  // `toEqual` takes an undefined key for a missing one, so it passes though `moveTokenTo` leaves
  // offsetX out. The offsetY of 0 has to survive.
  expect(moved).toEqual({ ...hero, column: 4, row: 5, offsetX: undefined, offsetY: 0 })
})

// The token's own list sets the order, not the asker's: ben stands before cleo there. Dora is in
// neither place, so the entity is named, and her own purse only where the token has no entity.
test.each([
  ['the character itself', hero, ['cleo', 'ana'], 'ana'],
  ['the first that may move it', hero, ['cleo', 'ben'], 'ben'],
  ['whom it stands for', hero, ['dora'], 'ana'],
  ['whoever asks', token({}), ['dora'], 'dora'],
])('a move is asked for in the name of %s', (_, asked, purseIds, purseId) => {
  expect(tokenActingPurse(asked, player(...purseIds))).toBe(purseId)
})

test('a token’s place is told by its square alone', () => {
  const plain = { name: 'Field', image: '/art/map.webp', locationId: null, visible: true, anchors: [], markers: [] }
  const map = (fields: object) => {
    const tokens = [token({ kind: 'character', entityId: 'ana', ...fields })]
    return mapRecordSchema.parse({ ...plain, id: 'field', grid: { columns: 9, rows: 9 }, tokens })
  }
  const at = (fields: object, mapId: string | null = 'field', purseId = 'ana') =>
    tokenAtFingerprint(campaign({ journal: { world: { ...emptyWorld(), maps: [map(fields)] } } }), purseId, mapId)
  // The fingerprint fills a missing offset with 0 and leaves out the label, so both texts agree.
  expect(at({ offsetX: 0, label: 'Anna' })).toBe(at({}))
  expect(at({ column: 3 })).not.toBe(at({}))
  expect([at({}, null), at({}, 'gone'), at({}, 'field', 'ben')]).toEqual(['null', 'null', 'null'])
})
