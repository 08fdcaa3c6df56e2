/*
 * Runs DM and player commands against a small campaign and checks the maps, tokens and tabletop
 * state that come out. A test builds a table, sends a command through applyCommand and reads the
 * result back with mapIn or tokenIn. Many cases pass an outdated record as what the sender saw, to
 * tell changes that merge from those that are refused. Tables are often used again after a
 * command, so the tests rely on applyCommand leaving its input as it was.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { combatPresentationSchema } from '../../records/world/combat-presentation.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import { type MapRecord, mapRecordSchema } from '../../records/world/map-record.ts'
import { tabletopSessionSchema } from '../../records/world/tabletop-session.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { emptyWorld, readWorld, type WorldState } from '../../records/world/world-state.ts'
import { mapWithoutScale, mapWithoutTabletop, tokenWithoutTabletopFields } from '../../rules/maps/earlier-forms.ts'
import { campaign, dm, holding, mapRecord, player, purse, shop } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * Coordinates on the picture run from 0 to 1, so a square of this grid is 0.1 wide. The scale
 * makes the full width 50 ft, which gives 5 ft to a column.
 */
const grid = mapGridSchema.parse({ columns: 10, rows: 10, diagonal: 'alternating' })
const scale = { a: { x: 0, y: 0 }, b: { x: 1, y: 0 }, distance: 50, unit: 'ft', aspect: 1 }
/**
 * Extra fields are spread last and can override anything, including the id and the place. The id
 * ends in -token, which tokenIn relies on.
 */
const character = (entityId: string, column: number, fields: object = {}) => {
  const at = { column, row: 0, visibility: 'party' }
  return { id: `${entityId}-token`, label: entityId, kind: 'character' as const, entityId, ...at, ...fields }
}
/**
 * Has no entityId and is anchored at a corner, which sets it apart from the characters wherever
 * identity or position is worked out.
 */
const giant = { ...character('giant', 2), kind: 'other', entityId: undefined, sizeClass: 'huge', anchor: 'corner' }
/**
 * The pin's id comes from the kind alone, so one map can hold one pin of a kind without the ids
 * colliding.
 */
const pinned = (kind: string, id: string, visibility = 'party') => {
  return { id: `${kind}-pin`, x: 0.5, y: 0.5, record: { kind, id }, visibility, style: 'portrait' }
}

/** A field with Ana, Ben and a giant, and a den behind it. */
function table(fields: object = {}, world: Partial<WorldState> = {}): CampaignTable {
  // What both maps share. The fields given to table go to the field map alone and are spread last,
  // so passing grid: undefined takes its squares away.
  const plain = { image: '/art/map.webp', locationId: null, visible: true, anchors: [], markers: [], grid }
  const tokens = [character('ana', 0, { locked: true }), character('ben', 1), giant]
  const maps = [
    mapRecordSchema.parse({ ...plain, id: 'field', name: 'Field', scale, tokens, ...fields }),
    mapRecordSchema.parse({ ...plain, id: 'den', name: 'Den' }),
  ]
  // The purses bear the same ids as the characters' entityId, which ties a player to a token. A
  // maps entry in world replaces both maps built above.
  return campaign({
    purses: ['ana', 'ben'].map((id) => purse({ id, name: id })),
    journal: { world: { ...emptyWorld(), maps, ...world } },
  })
}

/**
 * Stands in for a map that isn't there, so mapIn needs no undefined in its type and a test can
 * recognise a removal by identity with toBe.
 */
const none = mapRecord('none', { name: 'None', visible: false })
const mapIn = ({ journal }: CampaignTable, id = 'field'): MapRecord =>
  readWorld(journal.world).maps.find((map) => map.id === id) ?? none
/**
 * Gives null rather than undefined for a missing token, because the result is also sent as before,
 * where null means that no token was seen.
 */
const tokenIn = (after: CampaignTable, id: string, mapId?: string) =>
  mapIn(after, mapId).tokens?.find((token) => token.id === `${id}-token`) ?? null

/**
 * The command goes in as a loose object, so tests can send odd fields without fighting the types.
 * The id is the same for all commands sent here.
 */
const send = (before: CampaignTable, kind: string, fields: object, actor: Actor = dm) =>
  applyCommand(before, actor, unchecked({ id: 'c', kind, ...fields }))
/**
 * By default the sender saw what is stored now. Passing another record as seen plays a client that
 * is behind, and a null map asks for removal.
 */
const save = (before: CampaignTable, map: MapRecord | null, seen: MapRecord | null = mapIn(before)) =>
  send(before, 'map-save', { mapId: 'field', before: seen, map })

describe('saving a map', () => {
  const picture = { id: 'p', sha256: 'a'.repeat(64), mime: 'image/webp', width: 9, height: 9 } as const
  const frames = [{ id: 'f', audience: 'party', revision: 4, media: picture }]

  // The sender is at revision 3 without frames while the table holds revision 4 with them. A new
  // name leaves 4 in place; a new image raises it to 5. The last save is refused because its
  // before has a name, Moor, that the stored map does not.
  test('keeps the players’ pictures, whoever brought some meanwhile, and has them drawn anew if they show something else', () => {
    const before = table({ tabletop: { revision: 4, frames } })
    const open = mapIn(table({ tabletop: { revision: 3 } }))
    const after = mapIn(save(before, { ...open, name: 'Meadow' }, open))
    expect(after).toMatchObject({ name: 'Meadow', tabletop: { revision: 4, frames } })
    const repainted = mapIn(save(before, { ...open, image: '/art/moor.webp' }, open))
    expect(repainted).toMatchObject({ tabletop: { revision: 5, frames } })
    const renamed = { ...open, name: 'Heath' }
    expect(() => save(before, renamed, { ...open, name: 'Moor' })).toThrow('This map changed. Reload before saving;')
  })

  test('with pins on one device of the DM keeps what another changed on the map meanwhile', () => {
    // One device works from this state while the other saves a marker and party vision, so the
    // second save arrives with an outdated before.
    const seen = mapIn(table({}))
    const marker = { id: 'm', label: 'Well', description: '', x: 0.5, y: 0.5, visibility: 'party' as const }
    const elsewhere = {
      ...seen,
      markers: [marker],
      tabletop: { ...mapTabletopSettings(seen), vision: 'party' as const },
    }
    const now = save(table({}), elsewhere)
    // The pin goes through the schema by way of table, so that it has the stored form when
    // compared with the result.
    const { connected } = mapIn(table({ connected: { placements: [pinned('character', 'ana')] } }))
    const after = mapIn(save(now, { ...seen, ...(connected && { connected }) }, seen))
    expect(after).toMatchObject({ markers: [marker], connected, tabletop: { vision: 'party' } })
    // Adding pins from an outdated view merges, but new artwork from the same view is refused,
    // since markers and vision have changed since then.
    expect(() => save(now, { ...seen, image: '/art/moor.webp' }, seen)).toThrow('This map changed.')
  })

  // Here the sender is behind just in Ana's step from column 0 to 7 and in the frames, and neither
  // stands in the way of new artwork. The empty frames that are sent don't wipe the stored ones.
  test('with other artwork goes past players who move meanwhile, and are drawn what they see', () => {
    const seen = mapIn(table({ tabletop: { revision: 3 } }))
    const tokens = [character('ana', 7), character('ben', 1), giant]
    const before = table({ tokens, tabletop: { revision: 4, frames } })
    const sent = {
      ...seen,
      image: '/art/moor.webp',
      tabletop: { ...mapTabletopSettings(seen), frames: [], media: picture },
    }
    const after = save(before, sent, seen)
    expect(mapIn(after)).toMatchObject({ image: '/art/moor.webp', tabletop: { media: picture, frames } })
    expect(tokenIn(after, 'ana')?.column).toBe(7)
  })

  test('from an earlier client keeps all that it doesn’t know', () => {
    const connected = { placements: [pinned('character', 'ana')] }
    const before = table({ tabletop: { vision: 'party' }, connected })
    // The earlier client's view lacks the scale and the tabletop fields, and its grid says equal
    // diagonals where the stored one alternates. Nothing of this may be taken for a wish to change
    // it.
    const [seen, stored] = [mapWithoutTabletop(mapWithoutScale(mapIn(before))), mapIn(before)]
    const plainGrid = { ...grid, diagonal: 'equal' as const }
    const moved = seen.tokens?.map((token) => ({ ...token, row: 1 }))
    const sent = { ...seen, grid: plainGrid, tokens: moved }
    const after = mapIn(save(before, sent, { ...seen, grid: plainGrid }))
    // Ana and Ben go from row 0 to row 1 and keep their other stored fields, such as Ana's lock.
    const tokens = stored.tokens?.map((token) => ({ ...token, row: 1 }))
    // The giant stood around the square that the earlier client knows, and goes as far as that was moved.
    expect(after).toEqual({
      ...stored,
      tokens: tokens?.map((token) => (token.id === 'giant-token' ? { ...token, row: 0 } : token)),
      tabletop: after.tabletop,
    })
    // The comparison above takes the tabletop from the result itself, so the vision needs a check
    // of its own.
    expect(after.tabletop?.vision).toBe('party')
  })

  const corner = { sizeClass: 'large', anchor: 'corner' } as const
  // A case gives a name, the changed grid fields, the token's place before, the tabletop settings
  // and the place expected after. Column 4 of 10 has its centre at 0.45 of the width: with 20
  // columns that is 0.45 × 20 = 9, with 5 columns 2.25 and so column 2. A grid starting at 0.1
  // gives (0.45 − 0.1) / 0.1 = 3.5, so column 3.
  test.each<[string, object, object, object, object]>([
    ['finer', { columns: 20, rows: 20 }, { column: 4, row: 2 }, {}, { column: 9, row: 5 }],
    ['coarser', { columns: 5, rows: 5 }, { column: 4, row: 2 }, {}, { column: 2, row: 1 }],
    ['beside the picture’s edge', { x: 0.1, width: 0.9, columns: 9 }, { column: 4, row: 2 }, {}, { column: 3, row: 2 }],
    ['under a giant', { x: 0.1, width: 0.9, columns: 9 }, { column: 4, row: 2, ...corner }, {}, { column: 3, row: 2 }],
    ['elsewhere than somebody', { x: 0.5, width: 0.5, columns: 5 }, { column: 1, row: 2 }, {}, { column: 0, row: 2 }],
    [
      'across a wall',
      { columns: 5 },
      { column: 4, row: 2 },
      { walls: [{ id: 'w', a: { x: 0.48, y: 0 }, b: { x: 0.48, y: 1 } }] },
      { column: 2, row: 2, offsetX: -0.25 },
    ],
    [
      'between tokens that stand anywhere',
      { columns: 5 },
      { column: 4, row: 2 },
      { snap: false },
      { column: 2, row: 2, offsetX: -0.25 },
    ],
  ])('with squares that lie %s moves nobody on the picture', (_, squares, at, tabletop, after) => {
    // With 5 columns, column 2 has its centre at 0.5, beyond the wall at 0.48. An offset of −0.25
    // of a square 0.2 wide brings the token back to 0.45, on its own side. The same offset is
    // expected when tokens don't snap.
    const before = table({ tokens: [character('ana', 0, at)], tabletop })
    const saved = save(before, { ...mapIn(before), grid: { ...grid, ...squares } })
    // Ana's other fields must come through unchanged. In the case where the new grid starts at
    // 0.5, her centre at 0.15 lies left of it, and she ends up in its first column.
    expect(tokenIn(saved, 'ana')).toEqual({ ...tokenIn(before, 'ana'), ...after })
    // When the same save changes the grid and sends a new place for the token, the place that was
    // sent holds.
    const moved = [{ ...tokenIn(before, 'ana'), column: 1 }] as MapRecord['tokens']
    const sent = save(before, { ...mapIn(before), grid: { ...grid, rows: 9 }, tokens: moved })
    expect(tokenIn(sent, 'ana')?.column).toBe(1)
  })

  // The centres at 0.45 and 0.55 both fall into column 2 of five, which spans 0.4 to 0.6. Going
  // back to ten columns must still give columns 4 and 5, so the coarse grid may not lose the
  // difference between them.
  test('with squares that are too large for a moment leaves everybody a place of their own', () => {
    const tokens = ['ana', 'ben'].map((name, place) => character(name, 4 + place, { row: 5 }))
    const before = table({ tokens })
    const coarse = save(before, { ...mapIn(before), grid: { ...grid, columns: 5, rows: 5 } })
    expect(mapIn(save(coarse, { ...mapIn(coarse), grid })).tokens).toEqual(mapIn(before).tokens)
  })

  test('that nobody may open any more takes the table away from it', () => {
    const view = { x: 0, y: 0, zoom: 1 }
    // The field is the open map and the camera points at it. Hiding it has to clear both, or the
    // table would go on pointing at a map that players no longer get.
    const tabletop = tabletopSessionSchema.parse({ activeMapId: 'field', camera: { mapId: 'field', view, nonce: 'n' } })
    const before = table({}, { tabletop })
    const after = save(before, { ...mapIn(before), visible: false })
    expect(after.journal.world?.tabletop).toMatchObject({ activeMapId: null, camera: null })
    expect(playerView(after, player('ana')).journal.world?.maps.map(({ id }) => id)).toEqual(['den'])
  })

  // Removal tolerates tokens that have moved since the DM looked, but not another name: a
  // difference in the map itself still refuses.
  test('takes it away as well', () => {
    expect(mapIn(save(table(), null))).toBe(none)
    // Players step on while the DM is asked.
    expect(mapIn(save(table(), null, mapIn(table({ tokens: [character('ana', 7)] }))))).toBe(none)
    expect(() => save(table(), null, mapIn(table({ name: 'Moor' })))).toThrow('This map changed.')
  })

  // Two things that hold on to the field: the party's position on it, and an entrance on the den
  // that leads to it. Either one blocks the removal, and the refusal says what to clear first.
  const road = { mapId: 'field', x: 0, y: 0, environment: 'Roads', description: '' } as const
  const door = { id: 'd', x: 0, y: 0, targetMapId: 'field', label: 'Door', visibility: 'dm' } as const
  test.each<[string, Partial<WorldState>, string]>([
    ['the party is on it', { partyPosition: road }, 'Move or clear the free party position'],
    [
      'another map leads there',
      { maps: [mapIn(table()), { ...mapIn(table(), 'den'), connected: { links: [door], placements: [] } }] },
      '“Door” on Den leads to this map. Remove that entrance first.',
    ],
  ])('is no removal while %s', (_, world, sentence) => {
    expect(() => save(table({}, world), null)).toThrow(sentence)
  })
})

// Ana sells the farm without being able to see its pin, and the pin and the map's propertyId must
// go all the same. Deleting the shop with a patch drops the shop's pin. Both commands start from
// the same table, so the farm's pin is still there in the second result.
test('what is pinned leaves the map with its record, even if only the DM knew of the pin', () => {
  const placements = [pinned('property', 'farm', 'dm'), pinned('character', 'ana'), pinned('shop', 'shop')]
  const before = table({ connected: { placements }, propertyId: 'farm' })
  const farm = holding({ id: 'farm', kind: 'property' as const })
  const market = shop({ acceptAnyCategory: true })
  const owned = campaign({ ...before, holdings: [farm], shops: [market], stock: [] })
  const sold = send(owned, 'sell', { holdingId: 'farm', shopId: 'shop', quantity: 1 }, player('ana'))
  expect(mapIn(sold).connected?.placements.map(({ id }) => id)).toEqual(['character-pin', 'shop-pin'])
  expect(mapIn(sold).propertyId).toBeUndefined()
  const shut = send(owned, 'patch', { changes: [{ store: 'shops', id: 'shop', before: market, after: null }] })
  expect(mapIn(shut).connected?.placements.map(({ id }) => id)).toEqual(['property-pin', 'character-pin'])
})

describe('the DM’s tokens', () => {
  // The token sent is built on what the client saw, so a client with fewer fields also sends
  // fewer. Null fields ask for removal. The tokenId stays fixed even if the fields bring another
  // id, which lets a test try to change it.
  const put = (before: CampaignTable, id: string, fields: object | null, seen: object | null = tokenIn(before, id)) =>
    send(before, 'map-token', {
      mapId: 'field',
      grid,
      tokenId: `${id}-token`,
      before: seen,
      token: fields && { ...seen, ...fields },
    })

  test('keep what an earlier client doesn’t know of them', () => {
    const before = table()
    const [ana, huge] = [tokenIn(before, 'ana'), tokenIn(before, 'giant')]
    if (!ana || !huge) throw new Error('They stand there.')
    const renamed = put(before, 'ana', { label: 'Anna' }, tokenWithoutTabletopFields(ana))
    expect(tokenIn(renamed, 'ana')).toEqual({ ...ana, label: 'Anna' })
    // An earlier client knows the giant by another square than its stored corner. What counts is
    // the distance it was moved: two columns on from stored column 2 gives 4.
    const seen = tokenWithoutTabletopFields(huge)
    expect(tokenIn(put(before, 'giant', { column: seen.column + 2 }, seen), 'giant')).toEqual({ ...huge, column: 4 })
    expect(() => put(before, 'ana', { entityId: 'ben' }, tokenWithoutTabletopFields(ana))).toThrow(
      'Open the updated website',
    )
  })

  // Ana leaves the field and arrives on the den at column 5 in a single command, and the field's
  // tabletop revision rises to 1 although it isn't the target.
  test('go from one map to another in one step', () => {
    const before = table({ tabletop: { vision: 'party' } })
    const ana = tokenIn(before, 'ana')
    const remove = [{ mapId: 'field', grid, tokenId: 'ana-token', before: ana }]
    const place = [{ tokenId: 'ana-token', before: null, token: { ...ana, column: 5 } }]
    const after = send(before, 'map-tokens-place', { mapId: 'den', grid, place, remove })
    expect([tokenIn(after, 'ana'), tokenIn(after, 'ana', 'den')]).toEqual([null, { ...ana, column: 5 }])
    expect(mapIn(after).tabletop?.revision).toBe(1)
    // Sent again, the removal finds no Ana on the field any more and refuses before anything is
    // placed.
    expect(() => send(after, 'map-tokens-place', { mapId: 'den', grid, place, remove })).toThrow('moved or changed')
    expect(() => send(before, 'map-tokens-place', { mapId: 'den', grid, place: [] })).toThrow('Choose tokens to place.')
    // Another token id does not help: Ana's entity already stands on the field, so a second token
    // for her is refused.
    const again = [{ tokenId: 'second', before: null, token: { ...ana, id: 'second' } }]
    expect(() => send(before, 'map-tokens-place', { mapId: 'field', grid, place: again })).toThrow(
      'already has a token',
    )
  })

  test('stay who they are', () => {
    const before = table()
    const ben = tokenIn(before, 'ben')
    // The edit goes out with the stored token as before, so the merge succeeds and a refusal comes
    // from the identity check after it.
    const edit = (fields: object) =>
      send(before, 'map-tokens-edit', {
        mapId: 'field',
        edits: [{ tokenId: 'ben-token', before: ben, token: { ...ben, ...fields } }],
      })
    expect(tokenIn(edit({ locked: true }), 'ben')).toEqual({ ...ben, locked: true })
    expect(() => edit({ kind: 'other' })).toThrow('Token identity cannot change.')
    expect(() => put(before, 'ben', { id: 'other' })).toThrow('Token identity cannot change.')
    // Ben stands in column 1, so a before with column 9 matches neither the full record nor its
    // earlier form.
    expect(() => put(before, 'ben', {}, { ...ben, column: 9 })).toThrow('This combat token moved or changed.')
  })
})

/**
 * Begins in theatre mode on the field and names the den as the map to return to, so the tests can
 * tell both a change of mode and the way back.
 */
const fight = combatPresentationSchema.parse({
  id: 'fight',
  encounterId: 'ambush',
  encounterRevision: 0,
  mapId: 'field',
  mode: 'theatre',
  phase: 'prepared',
  scaleConfirmed: false,
  showPlayers: true,
  returnMapId: 'den',
  returnCamera: { x: 0, y: 0, zoom: 1 },
})
/**
 * Sends the current combat and session as what was seen, so a refusal in these tests comes from
 * the binding and not from an outdated view. A null binding ends the encounter.
 */
const turn = (before: CampaignTable, binding: object | null) => {
  const { combat = null, tabletop = null } = readWorld(before.journal.world)
  return send(before, 'map-combat-transition', { before: combat, binding, beforeSession: tabletop })
}

test('an encounter takes the table to its map and back', () => {
  const prepared = turn(table(), fight)
  // A fight that is merely prepared must not show up in the events that players see.
  expect(playerView(prepared, player('ana')).journal.events).toEqual([])
  const open = turn(prepared, { ...fight, phase: 'active' })
  expect(open.journal.world?.tabletop).toMatchObject({
    activeMapId: 'field',
    presentation: { id: 'fight', mapId: 'field', mode: 'theatre' },
  })
  expect(mapIn(open).encounterId).toBe('ambush')
  // Once active, the fight can't go back to its prepared form, and a fight with another id can't
  // take its place.
  expect(() => turn(open, fight)).toThrow('cannot change its identity or destination.')
  expect(() => turn(open, { ...fight, id: 'other' })).toThrow('Finish or return from the current encounter map')
  // Ending the fight clears the combat and the presentation and opens the den, the return map that
  // the fight named.
  const back = turn(open, null).journal.world
  expect([back?.combat, back?.tabletop?.activeMapId, back?.tabletop?.presentation]).toEqual([undefined, 'den', null])
})

test('a fight that began without figures or squares shows them as soon as there are some, and goes on when these change', () => {
  // Holds only if the combat and the table's presentation both say grid, so a change that reaches
  // just one of them fails.
  const isShown = ({ journal }: CampaignTable) =>
    [journal.world?.combat?.mode, journal.world?.tabletop?.presentation?.mode].every((mode) => mode === 'grid')
  const open = (fields: object) => turn(turn(table(fields), fight), { ...fight, phase: 'active' })
  // Without squares the fight stays in theatre mode; saving a grid switches it, and a later change
  // to 8 columns leaves it switched. A field that has squares but no tokens also begins in theatre
  // mode, until Ben is put on it.
  const onPhoto = open({ grid: undefined, tokens: [] })
  const withSquares = save(onPhoto, { ...mapIn(onPhoto), grid })
  const withFewer = save(withSquares, { ...mapIn(withSquares), grid: { ...grid, columns: 8 } })
  const onField = open({ tokens: [] })
  const ben = character('ben', 1)
  const withBen = send(onField, 'map-token', { mapId: 'field', grid, tokenId: ben.id, before: null, token: ben })
  expect([onPhoto, withSquares, withFewer, onField, withBen].map(isShown)).toEqual([false, true, true, false, true])
})
