/*
 * Sends fog commands to a campaign with a single map and reads its settings back. The long random
 * test keeps a plain record of which sample points are seen, with its own steps back and forth,
 * and compares it with the real fog after each accepted command. Shorter tests pin down what
 * consolidation makes of given shapes, how far undo reaches, which sentence refuses a bad command,
 * and when a late stroke is turned away. Commands return a new table, so a test must carry the
 * result on to its next step.
 */
import { expect, test } from 'vitest'
import { Refusal } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import { commandDefinition } from '../../engine/vocabulary.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { FogShape, FogState } from '../../records/world/fog.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import { mapRecordSchema } from '../../records/world/map-record.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { consolidateFog } from '../../rules/maps/consolidate-fog.ts'
import { fogDiff, fogHistoryBytes, isFogRevealed } from '../../rules/maps/fog.ts'
import { campaign, dm, player } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { someFogShape } from '../../testing/random/fog-shapes.ts'
import { unchecked } from '../../testing/unchecked.ts'

const map = {
  id: 'm',
  name: 'Cave',
  image: '/art/cave.webp',
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
}

/**
 * The schema parses the map, so a test names only the settings it cares about, such as { fog: {
 * shapes: [hall] } }.
 */
const caveWith = (tabletop?: object) =>
  campaign({ journal: { world: { ...emptyWorld(), maps: [mapRecordSchema.parse({ ...map, tabletop })] } } })

const settingsOf = ({ journal }: CampaignTable) => mapTabletopSettings(readWorld(journal.world).maps[0] ?? {})

/**
 * The current fog goes along as `before`, so a command is up to date unless `fields`, spread last,
 * brings another one.
 */
const paint = (table: CampaignTable, action: string, fields: object = {}, actor: Actor = dm) =>
  applyCommand(
    table,
    actor,
    unchecked({ id: 'c', kind: 'map-fog', mapId: 'm', before: settingsOf(table).fog, action, ...fields }),
  )

/**
 * Corners are fractions of the map: 0, 0, 1, 1 covers all of it.
 */
const box = (id: string, reveal: boolean, [x0, y0, x1, y1]: readonly [number, number, number, number]): FogShape => ({
  id,
  kind: 'rectangle',
  reveal,
  a: { x: x0, y: y0 },
  b: { x: x1, y: y1 },
})

const hall = box('hall', true, [0, 0, 0.5, 1])

/** Whether a point is in a shape, as one would work it out by hand. */
function isIn({ x, y }: MapPoint, shape: FogShape): boolean {
  if (shape.kind === 'rectangle' || shape.kind === 'ellipse') {
    const { a, b } = shape
    // Distance from the centre, counted in half widths. For the hall the centre is 0.25 and the
    // half width 0.25, so x = 0.6 gives 0.35 / 0.25 = 1.4 and lies outside. A shape without width
    // divides by zero and holds no point.
    const across = Math.abs(x - (a.x + b.x) / 2) / (Math.abs(a.x - b.x) / 2)
    const down = Math.abs(y - (a.y + b.y) / 2) / (Math.abs(a.y - b.y) / 2)
    return shape.kind === 'rectangle' ? across <= 1 && down <= 1 : across ** 2 + down ** 2 <= 1
  }
  const { points } = shape
  if (shape.kind === 'polygon')
    return (
      points.filter((b, index) => {
        // For the first corner, `at(-1)` is the last one, which closes the outline.
        const a = points.at(index - 1) ?? b
        // Counts the edges that cross the point's height to its right; an odd number means inside.
        // The first comparison also rules out level edges, which would divide by zero. In a unit
        // square the point 0.5, 0.5 has only the right edge beyond it, so the count is 1.
        return a.y > y !== b.y > y && x < a.x + ((y - a.y) * (b.x - a.x)) / (b.y - a.y)
      }).length %
        2 ===
      1
    )
  return points.some((b, index) => {
    // A stroke isn't closed: its first point is paired with itself, so a single point still paints
    // a disc.
    const a = points[index - 1] ?? b
    const [dx, dy] = [b.x - a.x, b.y - a.y]
    // The nearest place on the segment, held between its ends. From 0, 0 to 0.4, 0, the point 0.6,
    // 0 gives 0.24 / 0.16 = 1.5, held to 1, and so lies 0.2 away. The `|| 1` keeps a segment
    // without length from dividing zero by zero.
    const along = Math.min(1, Math.max(0, ((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy || 1)))
    return Math.hypot(x - a.x - along * dx, y - a.y - along * dy) <= shape.radius
  })
}

/** What is seen of some points, without any shapes to remember. */
interface Seen {
  /**
   * While this is false everything shows, but `points` is kept for when the fog is enabled again.
   */
  enabled: boolean
  points: readonly boolean[]
}

test('hundreds of strokes, steps back and forth, and consolidations show what was painted', () => {
  const chance = new Chance(4711)
  const points = Array.from({ length: 60 }, () => ({ x: chance.below(1e9) / 1e9, y: chance.below(1e9) / 1e9 }))
  let table = caveWith()
  let seen: Seen = { enabled: false, points: points.map(() => false) }
  let [undo, redo]: [Seen[], Seen[]] = [[], []]
  const done = new Map<string, number>()
  for (let round = 0; round < 600; round += 1) {
    // Repeated names are weights: five of nine are shapes, so that there is something to undo and
    // join.
    const action =
      chance.pick(['shape', 'shape', 'shape', 'shape', 'shape', 'undo', 'undo', 'redo', 'consolidate']) ?? 'shape'
    const seldom = chance.below(40)
      ? action
      : (chance.pick(['reveal-all', 'conceal-all', 'enable', 'disable']) ?? action)
    // The fog before the step: the result for consolidation and the check for an open map both
    // need this state, not the one after.
    const { fog } = settingsOf(table)
    // The round makes each id new, since a shape with a known id is refused.
    const shape = someFogShape(chance, `s${round}`)
    const continued = chance.below(5) ? undefined : [someFogShape(chance, `t${round}`)]
    // Looked up by action. The other actions find nothing here and `paint` falls back to no
    // fields.
    const fields = { shape: { shape, continued }, consolidate: { result: consolidateFog(fog).fog } }
    try {
      table = paint(table, seldom, fields[seldom as keyof typeof fields])
    } catch (error) {
      // A refusal, as for an undo with no history, leaves both the table and the record as they
      // were. Any other error fails the test.
      if (!(error instanceof Refusal)) throw error
      continue
    }
    const before = seen
    if (seldom === 'undo' || seldom === 'redo') {
      // Undo and redo are one move in opposite directions: take the last state from one pile and
      // put the present one on the other.
      const [from, to] = seldom === 'undo' ? [undo, redo] : [redo, undo]
      seen = from.pop() ?? seen
      to.push(before)
    } else {
      // Whoever covers one place of an open map leaves the rest of it open.
      if (seldom === 'shape' && !seen.enabled && fog.shapes.length === 0 && !shape.reveal)
        seen = { ...seen, points: points.map(() => true) }
      // The strokes are painted in order, so where two overlap the later one decides. Painting
      // also enables the fog.
      if (seldom === 'shape')
        for (const painted of [shape, ...(continued ?? [])])
          seen = {
            enabled: true,
            points: seen.points.map((was, index) =>
              isIn(points[index] ?? { x: 0, y: 0 }, painted) ? painted.reveal : was,
            ),
          }
      if (seldom.endsWith('-all')) seen = { enabled: true, points: points.map(() => seldom === 'reveal-all') }
      if (seldom.endsWith('able')) seen = { ...seen, enabled: seldom === 'enable' }
      // Every other accepted step, even a consolidation that changes nothing to see, can be undone
      // and ends what could be redone. Only the last twenty are kept.
      undo = [...undo, before].slice(-20)
      redo = []
    }
    done.set(seldom, (done.get(seldom) ?? 0) + 1)
    const now = settingsOf(table)
    expect(points.map((point) => isFogRevealed(point, now.fog))).toEqual(seen.points.map((is) => is || !seen.enabled))
    expect([now.fogUndo.length, now.fogRedo.length]).toEqual([undo.length, redo.length])
    const { fogUndo, fogRedo } = now
    // The size must equal the length of the stored text, whatever steps led there.
    expect(fogHistoryBytes(now)).toBe(JSON.stringify({ fog: now.fog, fogUndo, fogRedo }).length)
  }
  // All eight actions must have been accepted at least once, or the run would pass without having
  // tried one.
  expect([...done.keys()]).toHaveLength(8)
})

// Only the named fields are compared, so `{ length: 6 }` asks for six corners in any order. The
// angle has them at 0, 0; 0.9, 0; 0.9, 0.5; 0.5, 0.5; 0.5, 1 and 0, 1.
test.each<[string, FogShape[], FogState['base'], object]>([
  [
    'two halves make a hall',
    [hall, box('rest', true, [0.5, 0, 1, 0.5]), box('last', true, [0.5, 0.5, 1, 1])],
    'concealed',
    { shapes: [{ kind: 'rectangle', reveal: true, a: { x: 0, y: 0 }, b: { x: 1, y: 1 } }] },
  ],
  [
    'an angle is one outline',
    [hall, box('wing', true, [0.5, 0, 0.9, 0.5])],
    'concealed',
    { shapes: [{ kind: 'polygon', points: { length: 6 } }] },
  ],
  [
    'a ring is cut into fewer pieces than it had',
    [
      box('top', true, [0.1, 0.1, 0.9, 0.2]),
      box('left', true, [0.1, 0.2, 0.2, 0.8]),
      box('right-1', true, [0.8, 0.2, 0.9, 0.5]),
      box('right-2', true, [0.8, 0.5, 0.9, 0.8]),
      box('bottom', true, [0.1, 0.8, 0.9, 0.9]),
    ],
    'concealed',
    { shapes: { length: 4 } },
  ],
  ['what covers nothing goes', [hall, box('dark', false, [0.6, 0, 1, 1])], 'concealed', { shapes: [{ id: 'hall' }] }],
  ['what is covered goes', [hall, box('dark', false, [0, 0, 0.6, 1])], 'concealed', { shapes: [] }],
  ['what shows everything is the map', [box('all', true, [0, 0, 1, 1])], 'concealed', { base: 'revealed', shapes: [] }],
])('in a consolidated fog %s', (_, shapes, base, expected) => {
  const fog = { enabled: true, base, shapes }
  expect(consolidateFog(fog).fog).toMatchObject(expected)
})

test('a consolidated fog goes by the same names on every device', () => {
  const [shape] = consolidateFog({ enabled: true, base: 'concealed', shapes: [hall, box('b', true, [0.5, 0, 0.9, 1])] })
    .fog.shapes
  // Compared whole, so that any change in how the name is derived shows up here.
  expect(shape?.id).toBe('fog-merged-wqswhkz8yqg8-0')
})

test('twenty steps go back, and an older history of whole states does too', () => {
  const fog = { enabled: true, base: 'concealed' as const, shapes: [hall] }
  const before = { ...fog, shapes: [] }
  // The stored step is a whole state and not a difference, yet undoing it leaves a difference to
  // redo.
  expect(settingsOf(paint(caveWith({ fog, fogUndo: [before] }), 'undo'))).toMatchObject({
    fog: before,
    fogUndo: [],
    fogRedo: [fogDiff(before, fog)],
    revision: 1,
  })
  let table = caveWith({ fog })
  // One step more than is kept, starting with `disable`. Twenty steps back therefore end after the
  // first one, with the fog disabled, and not at the start.
  for (let step = 0; step < 21; step += 1) table = paint(table, step % 2 ? 'enable' : 'disable')
  for (let step = 0; step < 20; step += 1) table = paint(table, 'undo')
  expect(settingsOf(table).fog).toEqual({ ...fog, enabled: false })
  expect(() => paint(table, 'undo')).toThrow('There is no exploration change to undo.')
})

/**
 * It keeps two shapes, but the map it is tried on has none.
 */
const lost = { kind: 'fog-diff', keep: 2, add: [], enabled: true, base: 'concealed' }
/**
 * One shape short of 500: a stroke with one continuation would make 501.
 */
const many = Array.from({ length: 499 }, (_, index) => box(`s${index}`, true, [0, 0, 0.5, 1]))
const full = 'Choose a new valid exploration shape; consolidate or reset a full fog history.'

interface FogCommand {
  action: string
  actor?: Actor
  [field: string]: unknown
}

test.each<[string, object, FogCommand, string]>([
  ['by players', {}, { action: 'reveal-all', actor: player('ana') }, 'Only the DM can configure tabletop scenes.'],
  [
    'after somebody else',
    {},
    { action: 'reveal-all', before: { shapes: [hall] } },
    'Exploration changed. Refresh before revealing',
  ],
  ['that was never done', {}, { action: 'redo' }, 'There is no exploration change to redo.'],
  ['of a lost history', { fogUndo: [lost] }, { action: 'undo' }, 'This exploration history no longer matches the map.'],
  ['without a shape', {}, { action: 'shape' }, full],
  ['with a known shape', { fog: { shapes: [hall] } }, { action: 'shape', shape: hall }, full],
  [
    'past 500 shapes',
    { fog: { shapes: many } },
    { action: 'shape', shape: hall, continued: [box('on', true, [0, 0, 1, 1])] },
    full,
  ],
  ['that goes on without a stroke', {}, { action: 'disable', continued: [hall] }, 'Only a brush stroke can continue'],
  [
    'with a result of its own',
    {},
    { action: 'enable', result: {} },
    'Only fog consolidation supplies a resulting fog.',
  ],
  ['with nothing to join', { fog: { shapes: [hall] } }, { action: 'consolidate' }, 'already consolidated.'],
  [
    'to another result',
    { fog: { shapes: [hall, { ...hall, id: 'again' }] } },
    { action: 'consolidate', result: {} },
    'Refresh before consolidating fog.',
  ],
])('a change of the fog %s is refused', (_, tabletop, { action, actor, ...fields }, sentence) => {
  // The sentence need only be part of the message, and without an actor the DM acts.
  expect(() => paint(caveWith(tabletop), action, fields, actor)).toThrow(sentence)
})

test('what the DM uncovers without a connection shows nothing that is covered on another device meanwhile', () => {
  // Done long before it arrives, which is what makes a revealing stroke count as late.
  const late = { doneAt: 1, arrivedAt: 99_000 }
  const start = paint(caveWith(), 'conceal-all')
  // `table` is what the command meets on arrival, `shown` what its device had seen when painting.
  const uncover = (table: CampaignTable, id: string, shown: CampaignTable) => {
    const command = unchecked({ id, kind: 'map-fog', mapId: 'm', action: 'shape', shape: { ...hall, id } })
    const seenRecord = commandDefinition(command)?.shown?.(shown, command)
    return applyCommand(table, dm, unchecked({ ...command, seenRecord }), late)
  }
  const once = uncover(start, 'one', start)
  // The second stroke saw the first, so what it saw still matches and both stay.
  expect(settingsOf(uncover(once, 'two', once)).fog.shapes).toHaveLength(2)
  // The same stroke now meets a fog that was covered after it was painted, and is refused.
  expect(() => uncover(paint(once, 'conceal-all'), 'two', once)).toThrow('Exploration changed.')
})
