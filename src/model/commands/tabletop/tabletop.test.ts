/*
 * Map commands are run here through applyCommand on a small table: Ana, Ben and a wolf in the top
 * row of a grid of ten by ten. The helpers build such a table, send one command and give back the
 * table that results, so changes can be chained. Results are read from that table, or from
 * playerView where it matters what a player receives. Refusals are recognised by their sentences,
 * so rewording a message means changing its test as well.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { defaultShipConfig } from '../../records/fleet/default-ship-config.ts'
import { emptyFleet } from '../../records/fleet/fleet-state.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import { type MapRecord, mapRecordSchema } from '../../records/world/map-record.ts'
import { type TabletopSession, tabletopSessionSchema } from '../../records/world/tabletop-session.ts'
import { emptyWorld, readWorld, type WorldState } from '../../records/world/world-state.ts'
import { campaign, combatOn, dm, holding, player, position, purse } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'
import { missingFrameAudiences } from '../../view/world/missing-frames.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * Where the grid covers the whole picture, one square is a tenth of it: the middle of column 2 is
 * at x 0.25, that of column 4 at 0.45. Walls, fog and lamps below are placed in such fractions.
 */
const grid = mapGridSchema.parse({ columns: 10, rows: 10, diagonal: 'alternating' })

/**
 * The token's id is the entity's with "-token" behind it; tokenIn and move count on that. Extra
 * fields come last and win.
 */
const character = (entityId: string, column: number, fields: object = {}) => ({
  id: `${entityId}-token`,
  label: entityId,
  kind: 'character' as const,
  entityId,
  column,
  row: 0,
  visibility: 'party',
  ...fields,
})
/**
 * The wolf belongs to no purse, so it is nobody's character, but its id is still "wolf-token".
 */
const monster = { ...character('wolf', 5), kind: 'other', entityId: undefined }

/** Ana and Ben on a field with a wolf. */
const field = {
  id: 'field',
  name: 'Field',
  image: '/art/field.webp',
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  grid,
  tokens: [character('ana', 0), character('ben', 2), monster],
}

const ana = player('ana')

/**
 * Settings that are given, even an empty object, let players move unless they say otherwise. The
 * further fields change only the field; the den stays a hidden map without tokens. What is given
 * for the world comes last and may replace anything, the maps included.
 */
function table(tabletop?: object, fields: object = {}, world: Partial<WorldState> = {}): CampaignTable {
  const maps = [
    mapRecordSchema.parse({ ...field, tabletop: tabletop && { movement: 'auto', ...tabletop }, ...fields }),
    mapRecordSchema.parse({ ...field, id: 'den', tokens: [], visible: false }),
  ]
  return campaign({
    purses: ['ana', 'ben'].map((id) => purse({ id, name: id })),
    journal: { world: { ...emptyWorld(), maps, ...world } },
  })
}

/**
 * The field is the first map in the list. The fallback merely satisfies the type.
 */
const fieldIn = ({ journal }: CampaignTable): MapRecord =>
  readWorld(journal.world).maps[0] ?? mapRecordSchema.parse(field)
const tokenIn = (after: CampaignTable, id: string) => fieldIn(after).tokens?.find((token) => token.id === `${id}-token`)
const revision = (after: CampaignTable) => fieldIn(after).tabletop?.revision

/**
 * The fields are loosely typed, so that tests can send forms that a command should refuse. The DM
 * is the sender unless somebody else is named.
 */
const send = (before: CampaignTable, kind: string, fields: object, actor: Actor = dm, options: object = {}) =>
  applyCommand(before, actor, unchecked({ id: 'c', kind, mapId: 'field', ...fields }), options)

/**
 * Grid and ignoreWalls become part of the command; actor and options go to applyCommand beside it.
 */
interface MoveFields {
  actor?: Actor
  options?: object
  grid?: string
  ignoreWalls?: boolean
}

/** Moves tokens along their row. */
function move(before: CampaignTable, to: Record<string, number>, { actor = dm, options, ...fields }: MoveFields = {}) {
  // The starting square is read from the table, so `before` is right for any token that exists: {
  // ana: 3 } becomes a step from column 0 to column 3 in row 0.
  const moves = Object.entries(to).map(([id, column]) => {
    // A token that isn't there starts at 0, 0, so that a command can still be built for a map
    // without tokens.
    const { column: from = 0, row = 0 } = tokenIn(before, id) ?? {}
    return { tokenId: `${id}-token`, before: { column: from, row }, after: { column, row } }
  })
  return send(before, 'map-token-move', { moves, ...fields }, actor, options)
}

/**
 * Cases that give a turn order must name the same encounter, "e".
 */
const fight = combatOn('field', 'e')

describe('moving tokens', () => {
  // The wall starts at y 0.05, which is the middle of row 0. Ben's way from x 0.25 to 0.45 thus
  // only touches its end, and that has to count as crossing.
  const door = { id: 'door', a: { x: 0.35, y: 0.05 }, b: { x: 0.35, y: 0.3 }, blocksMovement: true }

  test('is told, and leaves all others the very same', () => {
    const before = table()
    // Ana's device has a grid that counts diagonals otherwise than the stored one. She may move
    // all the same, since a player's grid need not match in that.
    const after = move(before, { ana: 3 }, { actor: ana, grid: canonicalJson({ ...grid, diagonal: 'equal' }) })
    expect(tokenIn(after, 'ana')).toMatchObject({ column: 3, row: 0 })
    // Compares identity, not content: a token that didn't move must not even be copied.
    expect(tokenIn(after, 'ben')).toBe(tokenIn(before, 'ben'))
    expect(after.journal.events).toMatchObject([{ summary: 'Combat map tokens moved' }])
    const hidden = send(table({}, { visible: false }), 'map-fog', { before: {}, action: 'enable' })
    expect(hidden.journal.events).toMatchObject([{ dmOnly: true }])
  })

  test('stops where a closed wall ends, but not at an open door or for the DM', () => {
    // Both tables differ only in whether the door is open. The DM makes all three moves, so it is
    // ignoreWalls that passes the wall, not the role.
    const [closed, open] = [table({ walls: [door] }), table({ walls: [{ ...door, open: true }] })]
    expect(() => move(closed, { ben: 4 })).toThrow('A configured map barrier blocks this move')
    for (const after of [move(open, { ben: 4 }), move(closed, { ben: 4 }, { ignoreWalls: true })])
      expect(tokenIn(after, 'ben')?.column).toBe(4)
  })

  // Each row holds a name, a table, the move, who sends it and how, and the start of the refusal.
  // The first check that fails gives the sentence, so a row has to pass all earlier ones. Column
  // 10 is the first beyond the grid, whose columns run from 0 to 9. In the preview, a map beside
  // the scene is refused as well, because opening the map comes before any test of sight.
  test.each<[string, CampaignTable, Record<string, number>, MoveFields, string]>([
    ['without a grid', table({}, { grid: undefined, tokens: [] }), { ana: 1 }, {}, 'Configure a combat grid'],
    ['on another grid', table(), { ana: 1 }, { grid: canonicalJson(field) }, 'The combat grid changed.'],
    ['on a hidden map', table({}, { visible: false }), { ana: 1 }, { actor: ana }, 'This map is unavailable.'],
    [
      'beside the scene',
      table({}, {}, { tabletop: tabletopSessionSchema.parse({ playerBrowsing: false, activeMapId: 'den' }) }),
      { ana: 1 },
      { actor: ana, options: { preview: true } },
      'This map is unavailable.',
    ],
    ['through walls', table(), { ana: 1 }, { actor: ana, ignoreWalls: true }, 'Only the DM can override'],
    ['of somebody else', table(), { ben: 3 }, { actor: ana }, 'You cannot move one of these tokens.'],
    ['where only the DM moves', table({ movement: 'off' }), { ana: 1 }, { actor: ana }, 'You cannot move one of these'],
    [
      'that is locked',
      table({ lockedPurseIds: ['ana'] }),
      { ana: 1 },
      { actor: player('ana', 'ben') },
      'You cannot move one of these',
    ],
    ['off the grid', table(), { ana: 10 }, {}, 'Keep tokens inside the combat grid.'],
    ['into the fog', table({ fog: { enabled: true } }), { ana: 1 }, { actor: ana }, 'Choose a visible destination.'],
    [
      'out of turn',
      table({}, {}, { combat: fight }),
      { ana: 1 },
      { actor: ana },
      'The turn order is unavailable — ask the DM.',
    ],
    [
      "in another's turn",
      table({}, {}, { combat: fight }),
      { ana: 1 },
      { actor: ana, options: { mapCombat: { encounterId: 'e', status: 'active', activeId: 'ben' } } },
      'Not your turn — ben is acting.',
    ],
    [
      'before the first turn',
      table({}, {}, { combat: fight }),
      { ana: 1 },
      { actor: ana, options: { mapCombat: { encounterId: 'e', status: 'active' } } },
      'Not your turn — nobody is acting yet.',
    ],
  ])('is refused %s', (_, before, to, fields, sentence) => {
    expect(() => move(before, to, fields)).toThrow(sentence)
  })

  test('is refused when a token went elsewhere or is moved twice', () => {
    // This step starts at column 0, so it is outdated as soon as Ana stands elsewhere.
    const step = { tokenId: 'ana-token', before: { column: 0, row: 0 }, after: { column: 1, row: 0 } }
    expect(() => send(table(), 'map-token-move', { moves: [step, step] })).toThrow('Select each token only once.')
    // Ana is at column 2 now. The same step is refused when she sends it herself, but not when the
    // DM does.
    const gone = move(table(), { ana: 2 })
    expect(() => send(gone, 'map-token-move', { moves: [step] }, ana)).toThrow('moved or changed')
    // The DM says where they stand.
    expect(tokenIn(send(gone, 'map-token-move', { moves: [step] }), 'ana')?.column).toBe(1)
    // What they did without a connection, others may have gone on from.
    const waited = { doneAt: Date.now() - 60_000 }
    // The step was made a minute before it arrived, and Ana has gone on to column 2. It is passed
    // over without a refusal, and she stays there.
    expect(tokenIn(send(gone, 'map-token-move', { moves: [step] }, dm, waited), 'ana')?.column).toBe(2)
    // The same late step counts if she still stands where it began.
    expect(tokenIn(send(table(), 'map-token-move', { moves: [step] }, dm, waited), 'ana')?.column).toBe(1)
    // A fifth of a square beside the column isn't allowed while tokens snap to the grid.
    const half = { ...step, after: { column: 1, row: 0, offsetX: 0.2 } }
    expect(() => send(table(), 'map-token-move', { moves: [half] })).toThrow('requires movement snapped to the grid')
  })

  test('a ship takes along whoever is aboard', () => {
    // Two squares wide and placed by its corner, the ship covers columns 5 and 6, so Ben at 6
    // stands on deck.
    const ship = { ...character('gull', 5), kind: 'ship', footprint: 2, anchor: 'corner' }
    const vessel = {
      ...defaultShipConfig(),
      propertyId: 'gull',
      mode: 'docked',
      facilityId: null,
      installed: [],
      arrearsCopper: 0,
      expenseRemainder: 0,
      dmNotes: '',
    } satisfies Vessel
    const base = table({}, { tokens: [character('ana', 1), character('ben', 6), ship] })
    // Ship token, holding, vessel and the entry for Ben aboard are tied together by the id "gull".
    // Ana has no entry and counts as ashore.
    const sea = campaign({
      ...base,
      holdings: [holding({ id: 'gull', kind: 'property' as const })],
      journal: {
        ...base.journal,
        fleet: {
          ...emptyFleet(),
          vessels: [vessel],
          aboard: [{ purseId: 'ben', propertyId: 'gull', returnInParty: true }],
        },
      },
    })
    // The ship goes from 5 to 7, two columns on. Ben follows from 6 to 8, while Ana stays at 1.
    expect(['gull', 'ben', 'ana'].map((id) => tokenIn(move(sea, { gull: 7 }), id)?.column)).toEqual([7, 8, 1])
    // Ben's own step from 6 to 5 matches the ship's from 5 to 4. The whole token is compared, so
    // no offset of zero may be left on it.
    expect(tokenIn(move(sea, { gull: 4, ben: 5 }), 'ben')).toEqual({ ...tokenIn(sea, 'ben'), column: 5 })
    // Here Ben would stay at 6 although the ship takes him to 5.
    expect(() => move(sea, { gull: 4, ben: 6 })).toThrow('must retain its relative ship position')
    // Ben stands in the last column. One step of the ship would take him to 10, while the ship
    // itself would still fit on columns 6 and 7.
    const stern = table({}, { tokens: [character('ben', 9), ship] })
    expect(() =>
      move(campaign({ ...sea, journal: { ...sea.journal, world: stern.journal.world } }), { gull: 6 }),
    ).toThrow('outside the grid.')
  })
})

describe('pictures of what players see', () => {
  // Both helpers give the field's revision after one move. It starts at 0, and a rise to 1 means
  // that earlier pictures are out of date.
  const wolfMoves = (before: CampaignTable) => revision(move(before, { wolf: 7 }))
  const anaMoves = (before: CampaignTable) => revision(move(before, { ana: 1 }))

  // The last value is the expected revision. Only changes to what characters can see may raise it.
  // If the party shares its sight, Ana and Ben changing places leaves the same two points to look
  // from, so it stays 0; if each sees alone, both views change.
  test.each<[string, object, (before: CampaignTable) => number | undefined, number]>([
    ['a character moves', { vision: 'party' }, anaMoves, 1],
    ['a character moves where nobody sees by eyes', { vision: 'off' }, anaMoves, 0],
    ['a monster moves', { vision: 'party' }, wolfMoves, 0],
    ['two who see alike change places', { vision: 'party' }, (before) => revision(move(before, { ana: 2, ben: 0 })), 0],
    [
      'they change places, and each sees alone',
      { vision: 'individual' },
      (before) => revision(move(before, { ana: 2, ben: 0 })),
      1,
    ],
    [
      'a character is hidden',
      { vision: 'party' },
      (before) => {
        const seen = { ...position({ purseId: 'ben' }), shipId: undefined }
        const { shipId: _, ...known } = seen
        // Only `visible` is meant to matter here: Ben stays in the party and his sheet stays open,
        // but the others no longer see by his eyes.
        const hide = {
          purseId: 'ben',
          before: known,
          inParty: true,
          visible: false,
          sheetVisible: true,
          locationId: null,
        }
        return revision(applyCommand(before, dm, { id: 'c', kind: 'character-position', ...hide }))
      },
      1,
    ],
    [
      'somebody buys',
      { vision: 'party' },
      (before) =>
        revision(applyCommand(before, dm, { id: 'c', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 })),
      0,
    ],
  ])('are drawn anew when %s: %j', (_, tabletop, change, expected) => {
    expect(change(table(tabletop))).toBe(expected)
  })

  // A picture for one audience, drawn at revision 0. Id and hash are fixed, so two calls give the
  // same picture unless a field is replaced.
  const frame = (audience: string, fields: object = {}) => ({
    id: '0b0d7b8e-4c1f-4a4e-9d53-0f3a6c1f7a11',
    audience,
    revision: 0,
    media: { id: 'p', sha256: 'a'.repeat(64), mime: 'image/webp', width: 9, height: 9 },
    ...fields,
  })
  // With null as the earlier picture, the sender claims that there is none yet. The audience only
  // shapes the default picture; a frame among the fields replaces it whole.
  const bring = (before: CampaignTable, audience = 'party', fields: object = {}) =>
    send(before, 'map-render', { revision: 0, beforeFrameId: null, frame: frame(audience), ...fields })

  test('come once for each revision, and refuse no form that is open', () => {
    const start = table({ vision: 'party' })
    const drawn = bring(start)
    expect(playerView(drawn, ana).journal.world?.maps[0]).toMatchObject({ tabletop: { frames: [frame('party')] } })
    // Still claims that there was no picture, but one has arrived since.
    expect(() => bring(drawn)).toThrow('This player view was already updated.')
    // Names the picture that it replaces, so it is accepted, and the audience still has one
    // picture instead of two.
    const again = bring(drawn, 'party', {
      beforeFrameId: frame('').id,
      frame: frame('party', { id: '4f9d7f5c-8a54-4f3b-8a0e-6a1de5b0b2c3' }),
    })
    expect(fieldIn(again).tabletop?.frames).toHaveLength(1)
    // The map is still at revision 0, so nobody can have drawn it at 1.
    expect(() => bring(drawn, 'party', { revision: 1 })).toThrow('Visibility changed while rendering.')
    // No picture is stored for this audience, so the null is right, and the refusal comes from the
    // purse alone.
    expect(() => bring(drawn, 'purse:fund')).toThrow("Choose an existing character's view.")
    // These settings were read before the picture came. Saving them must neither clash with it nor
    // lose it, or each new picture would spoil the form that the DM has open.
    const seen = fieldIn(start).tabletop
    const saved = send(drawn, 'map-tabletop', { before: seen, settings: { ...seen, gridHidden: true, revision: 0 } })
    expect(fieldIn(saved).tabletop).toMatchObject({
      gridHidden: true,
      revision: 0,
      frames: [frame('party')],
      movement: 'auto',
    })
  })

  // Like the other helpers here, this returns a change, a function from one table to the next, so
  // that rows can list several in order. Two strokes in one row need different ids.
  const stroke = (reveal: boolean, id = 's') => {
    const shape = { id, kind: 'ellipse', reveal, a: { x: 0, y: 0 }, b: { x: 0.2, y: 0.2 } }
    // The fog is read from the table at hand when the change runs, so a chain of changes never
    // clashes with itself.
    return (before: CampaignTable) =>
      send(before, 'map-fog', { before: fieldIn(before).tabletop?.fog, action: 'shape', shape })
  }
  // Covers a small round spot on the diagonal of the map: 0.95 reaches from 0.92 to 0.98 both
  // ways.
  const fogTap = (x: number) => (before: CampaignTable) => {
    const shape = { id: 'tap', kind: 'brush', reveal: false, points: [{ x, y: x }], radius: 0.03 }
    return send(before, 'map-fog', { before: fieldIn(before).tabletop?.fog, action: 'shape', shape })
  }
  const fog = (action: string) => (before: CampaignTable) =>
    send(before, 'map-fog', { before: fieldIn(before).tabletop?.fog, action })
  // Starts from the settings of the moment and replaces only those given.
  const set = (settings: object) => (before: CampaignTable) => {
    const { tabletop } = fieldIn(before)
    return send(before, 'map-tabletop', { before: tabletop, settings: { ...tabletop, ...settings } })
  }
  const save = (fields: object) => (before: CampaignTable) =>
    send(before, 'map-save', { before: fieldIn(before), map: { ...fieldIn(before), ...fields } })
  // Covers the last tenth of the map in both directions, far from the characters in the top row.
  const corner = { id: 'corner', kind: 'rectangle', reveal: false, a: { x: 0.9, y: 0.9 }, b: { x: 1, y: 1 } } as const
  // Runs along the whole left edge and is shut unless a row opens it.
  const door = { id: 'door', kind: 'door', a: { x: 0, y: 0 }, b: { x: 0, y: 1 } } as const
  const lamp = { id: 'lamp', at: { x: 0, y: 0 }, radiusFeet: 20, color: '#ffffff' }
  // Fog without any uncovered shape hides the whole map.
  const hidden = { fog: { enabled: true } }
  const seen = { vision: 'party' }

  test('may be a little behind while the DM uncovers more, but show nothing that was covered', () => {
    // Uncovering a place raised the revision to 1, yet a picture drawn at 0 is still taken: it
    // shows less than players may see, never more.
    const painted = stroke(true)(table(hidden))
    const late = playerView(bring(painted), ana).journal.world?.maps[0]?.tabletop
    expect(late).toMatchObject({ revision: 1, frames: [{ revision: 0 }] })
    // After a second stroke that covers, the same picture could show what is hidden now, so it is
    // refused.
    expect(() => bring(stroke(false, 't')(painted))).toThrow('Visibility changed while rendering.')
  })

  // A picture is brought first, then the changes follow. The last value says whether players still
  // get that picture. It may stay as long as it can't show more than is allowed now: opening a
  // door or taking a step keeps it, shutting the door or darkness withdraws it. A change without
  // effect on sight, such as a lamp going out by day, keeps it too.
  test.each<[string, object, ((before: CampaignTable) => CampaignTable)[], boolean]>([
    ['a place was uncovered', hidden, [stroke(true)], true],
    ['a place was covered again', hidden, [stroke(true), stroke(false, 't')], false],
    ['a place that was covered anyway', hidden, [stroke(false), stroke(true, 't')], true],
    ['that was taken back', { fog: { enabled: true, shapes: [] } }, [stroke(true), fog('undo')], false],
    ['all is uncovered but one place', hidden, [fog('reveal-all'), stroke(false)], false],
    ['all was covered', hidden, [fog('conceal-all')], true],
    ['all was covered that was open in part', hidden, [stroke(true), fog('conceal-all')], false],
    ['a character took a step', seen, [(before) => move(before, { ana: 3 })], true],
    ['a door opened', { ...seen, walls: [door] }, [set({ walls: [{ ...door, open: true }] })], true],
    ['a door shut', { ...seen, walls: [{ ...door, open: true }] }, [set({ walls: [door] })], false],
    ['a lamp went out', { ...seen, ambientLight: false, lights: [lamp] }, [set({ lights: [] })], false],
    ['a lamp went out by day', { ...seen, lights: [lamp] }, [set({ lights: [] })], true],
    ['it grew dark', seen, [set({ ambientLight: false })], false],
    ['squares are larger', seen, [save({ grid: { ...grid, feetPerTile: 10 } })], false],
    ['squares are larger, where nobody measures sight', hidden, [save({ grid: { ...grid, feetPerTile: 10 } })], true],
    [
      'the map has another picture',
      { fog: { enabled: true, base: 'revealed', shapes: [corner] } },
      [save({ image: '/art/other.webp' })],
      false,
    ],
    ['it has another name', hidden, [save({ name: 'Meadow' })], true],
  ])('once %s, show to players until there are new ones: %j', (_, tabletop, changes, isShown) => {
    const after = changes.reduce((before, change) => change(before), bring(table(tabletop)))
    const frames = playerView(after, ana).journal.world?.maps[0]?.tabletop?.frames
    // A withheld picture is missing from the player's view; no other one takes its place.
    expect(frames).toHaveLength(isShown ? 1 : 0)
  })

  // Divides the map from top to bottom at x 0.5. Ana and Ben stand at 0.05 and 0.25, so nobody
  // sees what lies to the right.
  const wall = { ...door, kind: 'wall', a: { x: 0.5, y: 0 }, b: { x: 0.5, y: 1 } } as const
  // Lies wholly behind the first wall, from x 0.6 to 0.9.
  const further = { ...wall, id: 'further', a: { x: 0.6, y: 0.2 }, b: { x: 0.9, y: 0.1 } }
  // Each change here happens where players can't see it: the tap at 0.95 falls into the covered
  // corner, the one at 0.8 behind the wall. Had their view changed in any way, even by a new
  // number, they could tell that something is there.
  test.each<[string, object, (before: CampaignTable) => CampaignTable]>([
    ['fog over fog', { fog: { enabled: true, base: 'revealed', shapes: [corner] } }, fogTap(0.95)],
    ['fog where no character looks', { ...seen, walls: [wall] }, fogTap(0.8)],
    ['a wall behind a wall', { ...seen, walls: [wall] }, set({ walls: [wall, further] })],
    ['another picture of a map that is all covered', hidden, save({ image: '/art/other.webp' })],
    ['a character who comes into the fog', { ...hidden, ...seen }, (before) => move(before, { ana: 3 })],
  ])('leave no trace of %s, though they are drawn again: %j', (_, tabletop, change) => {
    const start = bring(table(tabletop))
    const after = change(start)
    const view = (now: CampaignTable) => playerView(now, ana).journal.world?.maps[0]?.tabletop
    // The player's view is compared as a whole, so a changed revision or picture id would fail
    // here.
    expect(view(after)).toEqual(view(start))
    // The DM's device, on the other hand, does learn that the party's picture has to be drawn
    // again.
    expect(missingFrameAudiences(after, fieldIn(after))).toEqual(['party'])
    // Another id and drawing, but the same image. The stored picture keeps its old id then, so
    // players don't notice the exchange.
    const anew = frame('party', { id: '4f9d7f5c-8a54-4f3b-8a0e-6a1de5b0b2c3', drawing: 1 })
    const drawn = bring(after, 'party', { beforeFrameId: frame('').id, frame: anew })
    expect(view(drawn)).toEqual(view(start))
    // The new drawing counts as delivered, or the DM's device would be asked for it again and
    // again.
    expect(missingFrameAudiences(drawn, fieldIn(drawn))).toEqual([])
  })
})

test('two devices of the DM paint and build at once, and nothing is lost', () => {
  const door = { id: 'door', kind: 'door', a: { x: 0, y: 0 }, b: { x: 0, y: 1 } } as const
  const start = table({ walls: [door] })
  // Both devices start from these settings and keep sending them as `before`, however far the
  // table has moved on.
  const before = fieldIn(start).tabletop
  const build = (on: CampaignTable, settings: object) =>
    send(on, 'map-tabletop', { before, settings: { ...before, ...settings } })
  const paint = (on: CampaignTable, id: string) =>
    send(on, 'map-fog', {
      before: before?.fog,
      action: 'shape',
      shape: { id, kind: 'ellipse', reveal: true, a: { x: 0, y: 0 }, b: { x: 0.2, y: 0.2 } },
    })
  // The first device paints and then opens the door.
  const opened = build(paint(start, 'one'), { walls: [{ ...door, open: true }] })
  // The second one still believes the door shut and adds a wall. It didn't touch the door itself,
  // so the merge keeps it open and takes over only the new wall and the hidden grid.
  const built = build(paint(opened, 'two'), { walls: [door, { ...door, id: 'wall' }], gridHidden: true })
  expect(fieldIn(built).tabletop).toMatchObject({
    walls: [{ id: 'door', open: true }, { id: 'wall' }],
    gridHidden: true,
    fog: { shapes: [{ id: 'one' }, { id: 'two' }] },
    fogUndo: { length: 2 },
  })
  // Both change the same label, once to "m" and once to "yd". No merge can keep both, so the
  // second is refused.
  expect(() => build(build(start, { unitLabel: 'm' }), { unitLabel: 'yd' })).toThrow('Map configuration changed.')
})

test('the DM turns grid mode on with every token on a square, and takes it back', () => {
  // Ana stands a fifth of a square beside column 0, which is possible while grid mode is off.
  const loose = table({ snap: false }, { tokens: [character('ana', 0, { offsetX: 0.2 })] })
  const [astray, square] = [
    { column: 0, row: 0, offsetX: 0.2 },
    { column: 1, row: 0 },
  ]
  // Sends the exact grid and the current settings, so that a test fails only for what it changes
  // itself.
  const snap = (before: CampaignTable, fields: object) =>
    send(before, 'map-grid-snap', { grid: canonicalJson(grid), before: fieldIn(before).tabletop, ...fields })
  const snapped = snap(loose, { snap: true, moves: [{ tokenId: 'ana-token', before: astray, after: square }] })
  // The token equals one that was placed on column 1 from the start, with no offset left over, and
  // the pictures stay valid at revision 0.
  expect(fieldIn(snapped)).toMatchObject({ tabletop: { snap: true, revision: 0 }, tokens: [character('ana', 1)] })
  // The same step backwards with grid mode off restores the offset, and the token is as it was at
  // first.
  const back = snap(snapped, { snap: false, moves: [{ tokenId: 'ana-token', before: square, after: astray }] })
  expect(tokenIn(back, 'ana')).toEqual(tokenIn(loose, 'ana'))
  // Moves her by a whole column but keeps the offset of 0.2, so she still isn't on a square.
  const astrayStill = [{ tokenId: 'ana-token', before: astray, after: { ...astray, column: 1 } }]
  expect(() => snap(loose, { snap: true, moves: astrayStill })).toThrow(
    'Grid mode needs every moved token on a square.',
  )
  // A grid that differs only in its diagonals is good enough for a player's move, but is refused
  // here, even without any moves.
  const older = canonicalJson({ ...grid, diagonal: 'equal' })
  expect(() => snap(loose, { snap: true, moves: [], grid: older })).toThrow('The combat grid changed.')
})

describe('an area template', () => {
  // Belongs to Ana, who is also the one who lays it unless a test names another.
  const burst = { id: 'burst', kind: 'circle', origin: { x: 0.1, y: 0.1 }, distanceFeet: 20, controllerPurseId: 'ana' }
  // With null as `before`, the template is new; with null as the template, it is taken away.
  const lay = (before: CampaignTable, template: object | null, fields: object = {}, actor: Actor = ana) =>
    send(before, 'map-template', { templateId: 'burst', before: null, template, ...fields }, actor)
  const open = table({ playerTemplates: true })

  test('is laid by a player, changed and taken away', () => {
    const laid = lay(open, burst)
    const before = fieldIn(laid).tabletop?.templates[0]
    // Changing a template needs the one that is stored, as the sender knows it.
    const larger = lay(laid, { ...burst, distanceFeet: 30 }, { before })
    // The revision stays 0: templates don't affect sight, so no picture has to be drawn again.
    expect(fieldIn(larger).tabletop).toMatchObject({ templates: [{ distanceFeet: 30 }], revision: 0 })
    expect(fieldIn(lay(laid, null, { before })).tabletop?.templates).toEqual([])
    // This still names the template with 20 feet, but 30 are stored by now.
    expect(() => lay(larger, null, { before })).toThrow('This area template changed.')
  })

  // In each row one thing stands in the way: the map's setting, the template's visibility, its
  // controller, the fog or its id. The others are as in the test above, where laying succeeds.
  test.each<[string, CampaignTable, object, object, string]>([
    ['where players lay none', table({}), burst, {}, 'You cannot edit this area template.'],
    ['that is secret', open, { ...burst, visibility: 'dm' }, {}, 'You cannot edit this area template.'],
    ['of somebody else', open, { ...burst, controllerPurseId: 'ben' }, {}, 'You cannot edit this area template.'],
    [
      'in the fog',
      table({ playerTemplates: true, fog: { enabled: true } }),
      burst,
      {},
      'Choose a visible template origin.',
    ],
    ['under another name', open, { ...burst, id: 'b' }, {}, 'Template identity cannot change.'],
  ])('is refused %s', (_, before, template, fields, sentence) => {
    expect(() => lay(before, template, fields)).toThrow(sentence)
  })
})

describe('the table’s scene', () => {
  const session: TabletopSession = { tvEnabled: true, activeMapId: 'field', playerBrowsing: false, camera: null }
  // Unless told otherwise, the sender has seen the session that is stored. Only leaving `seen` out
  // does that; null is passed on and means that they knew of none.
  const show = (
    before: CampaignTable,
    fields: Partial<TabletopSession>,
    seen: TabletopSession | null = before.journal.world?.tabletop ?? null,
  ) => applyCommand(before, dm, { id: 'c', kind: 'tabletop-session', before: seen, session: { ...session, ...fields } })

  test('is the one that players may open', () => {
    const two = table({}, {}, {})
    const shared = applyCommand(two, dm, { id: 'c', kind: 'tabletop-session', before: null, session })
    // Ana receives the shared scene and the field, but not the hidden den, and the TV is off in
    // her view though the DM turned it on.
    const view = playerView(shared, ana).journal.world
    expect(view).toMatchObject({ tabletop: { activeMapId: 'field', tvEnabled: false }, maps: [{ id: 'field' }] })
  })

  test('keeps the fight that is shown on it, and lets go of one elsewhere', () => {
    const presentation = { id: 'p', mapId: 'field', mode: 'grid' as const }
    const fighting = show(table(), { presentation })
    // Earlier clients don't know `presentation`, so what they send back as seen lacks it. That
    // must not count as a clash, nor remove the fight from the scene.
    const { presentation: _, ...older } = { ...session, presentation }
    expect(show(fighting, { tvEnabled: false }, older).journal.world?.tabletop?.presentation).toEqual(presentation)
    // The fight is shown on the field, and the table now looks at no map, so it is let go.
    expect(show(fighting, { activeMapId: null }).journal.world?.tabletop?.presentation).toBeNull()
    // A session is stored, so claiming to have seen none is refused.
    expect(() => show(fighting, { playerBrowsing: true }, null)).toThrow('Tabletop session controls changed.')
  })

  test('shows the fight again that it comes back to, unless only the DM knows of it', () => {
    // The DM leaves the field and clears what is shown, then returns to it without naming a fight.
    // What is shown after that comes from the combat alone.
    const back = (showPlayers: boolean) => {
      const away = show(table({}, {}, { combat: { ...fight, showPlayers } }), { activeMapId: null, presentation: null })
      return show(away, {}).journal.world?.tabletop
    }
    expect(back(true)?.presentation).toEqual({ id: 'at-e', mapId: 'field', mode: 'theatre' })
    // With the fight kept from players, coming back to its map must not give it away.
    expect(back(false)?.presentation).toBeNull()
  })

  // The den exists but is hidden, and the map "gone" doesn't exist at all; neither the scene nor
  // the camera may point to such a map.
  test.each<[Partial<TabletopSession>, string]>([
    [{ activeMapId: 'den' }, 'The active player scene must be a shared map.'],
    [{ camera: { mapId: 'gone', view: { x: 0, y: 0, zoom: 1 }, nonce: 'n' } }, 'A synchronized camera must refer'],
  ])('is refused on a map that players can’t open: %j', (fields, sentence) => {
    expect(() => show(table(), fields)).toThrow(sentence)
  })
})

test('a character whose purse a room’s DM deletes leaves the maps', () => {
  // Ben appears twice: by his own token, and as one of two who control the wolf.
  const start = table(
    { vision: 'party' },
    { tokens: [character('ana', 0), character('ben', 2), { ...monster, controllerPurseIds: ['ben', 'ana'] }] },
  )
  const before = start.purses.find(({ id }) => id === 'ben')
  // The purse is deleted by a plain patch of the store, not by a command about maps, and the maps
  // have to follow all the same.
  const after = applyCommand(start, dm, {
    id: 'c',
    kind: 'patch',
    changes: [{ store: 'purses', id: 'ben', before, after: null }],
  })
  // Ben's token is gone and the wolf is left to Ana. The party lost a pair of eyes, so the
  // revision rises and its picture has to be drawn again.
  expect(fieldIn(after)).toMatchObject({
    tokens: [{ id: 'ana-token' }, { id: 'wolf-token', controllerPurseIds: ['ana'] }],
    tabletop: { revision: 1 },
  })
})
