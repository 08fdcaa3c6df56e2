/*
 * Puts a town on a picture that shows more around it, then back on the old one, and checks that
 * what is tied to the picture keeps its place. `mapOnNextPicture` reworks the map's own record,
 * while the `map-save` command with its `lastPicture` takes along what refers to the town from
 * outside: the party, quest areas and another map's entrance. The second save starts from the
 * result of the first, so the order counts.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import { type MapRecord, mapRecordSchema } from '../../records/world/map-record.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { campaign, dm, mapRecord, quest } from '../../testing/campaign.ts'
import { applyFogDiff, isFogRevealed } from './fog.ts'
import { mapOnNextPicture, type PicturePlace, placeBack } from './picture-place.ts'
import { tokenImagePoint } from './tokens.ts'

const at = (x: number, y: number) => ({ x, y })
const stroke = (id: string, reveal: boolean, ...points: MapPoint[]) => {
  return { id, kind: 'brush' as const, reveal, radius: 0.1, points }
}
/**
 * The path bends at a right angle, and the pit hides a spot on its second leg. The pit must come
 * after the path to cover it.
 */
const shapes = [stroke('path', true, at(0.2, 0.3), at(0.7, 0.3), at(0.7, 0.8)), stroke('pit', false, at(0.7, 0.5))]
const map = mapRecord('town', {
  name: 'Town',
  markers: [{ ...at(0.25, 0.5), id: 'inn', label: 'Inn', description: '', visibility: 'party' }],
  grid: { columns: 20, rows: 10 },
  scale: { a: at(0, 0), b: at(0.5, 0), distance: 50, unit: 'ft', aspect: 2 },
  tokens: [{ id: 'guard', label: 'Guard', kind: 'other', column: 4, row: 2, visibility: 'party' }],
  tabletop: {
    fog: { enabled: true, shapes },
    fogUndo: [{ kind: 'fog-diff', keep: 1, add: [], enabled: true, base: 'concealed' }],
    walls: [{ id: 'wall', a: at(0, 0.5), b: at(1, 0.5) }],
  },
})
const partyPosition = { ...at(0.5, 0.5), mapId: 'town', environment: 'Roads' as const, description: '' }
const area = { id: 'hunt', mapId: 'town', ...at(0.4, 0.4), r: 0.1 }
const way = { id: 'way', label: 'Up', targetMapId: 'town', ...at(0.4, 0.4), visibility: 'party' }
/**
 * The link's own point lies on the den and must stay; its `entry` is a view of the town and must
 * move.
 */
const connected = { links: [{ ...way, entry: { ...at(0.5, 0.5), zoom: 2 } }] }
const den = mapRecordSchema.parse({ ...map, id: 'den', tokens: [], tabletop: {}, connected })
const quests = { quests: [quest({ areas: [area, { ...area, id: 'far', mapId: 'den' }] })] }
const before = campaign({ journal: { quests, world: { ...emptyWorld(), maps: [map, den], partyPosition } } })
/**
 * Relies on the town being first in the list of maps.
 */
const townIn = ({ journal }: CampaignTable) => readWorld(journal.world).maps[0] as MapRecord

const save = (table: CampaignTable, next: MapRecord, lastPicture: PicturePlace) =>
  applyCommand(table, dm, { id: 'c', kind: 'map-save', mapId: 'town', before: townIn(table), map: next, lastPicture })

// Squares of 0.04 × 0.05, of which five stand left of the last picture, and five above it.
const place: PicturePlace = { x: 0.2, y: 0.25, width: 0.8, height: 0.5 }
/**
 * Works out the expected point apart from the tested code: (0.5, 0.5) becomes 0.2 + 0.5 × 0.8 =
 * 0.6 and 0.25 + 0.5 × 0.5 = 0.5.
 */
const there = ({ x, y }: MapPoint) => at(place.x + x * place.width, place.y + y * place.height)
const near = ({ x, y }: MapPoint) => at(expect.closeTo(x, 6) as number, expect.closeTo(y, 6) as number)

test('on a picture with more around it, all that is on a map keeps its place, and comes back to it', () => {
  const table = save(before, mapOnNextPicture(map, place), place)
  const town = townIn(table)
  const { fog, fogUndo, walls } = mapTabletopSettings(town)
  // Five columns are added on the left, and five rows both above and below: 25 × 20.
  // `mapOnNextPicture` leaves a token's square as it is, so saving has to count the guard on from
  // (4, 2) to (9, 7). The aspect becomes 2 × 0.5 / 0.8 = 1.25.
  expect(town).toMatchObject({
    markers: [near(there(at(0.25, 0.5)))],
    grid: { columns: 25, rows: 20, x: expect.closeTo(0, 6), width: expect.closeTo(1, 6) },
    scale: { b: near(there(at(0.5, 0))), distance: 50, aspect: expect.closeTo(1.25, 6) },
    tokens: [{ column: 9, row: 7 }],
  })
  expect(walls).toMatchObject([{ a: near(there(at(0, 0.5))), b: near(there(at(1, 0.5))) }])
  expect(readWorld(table.journal.world).partyPosition).toMatchObject(near(there(partyPosition)))
  // A radius follows the width: 0.1 × 0.8 = 0.08. The second area is on the den, whose picture
  // didn't change.
  expect(table.journal.quests?.quests[0]?.areas).toMatchObject([
    { ...near(there(area)), r: expect.closeTo(0.08, 6) },
    at(0.4, 0.4),
  ])
  const viewIn = ({ journal }: CampaignTable) => readWorld(journal.world).maps[1]?.connected?.links[0]
  // The same stretch of the town is now a smaller share of the picture, so the zoom grows: 2 / 0.8
  // = 2.5.
  expect(viewIn(table)).toMatchObject({ ...at(0.4, 0.4), entry: { ...near(there(at(0.5, 0.5))), zoom: 2.5 } })
  const [guard, guardBefore] = [town, map].map(
    ({ grid, tokens }) => grid && tokens?.[0] && tokenImagePoint(grid, tokens[0]),
  )
  // The middle of the guard's square was (0.225, 0.25) and is now (9.5 × 0.04, 7.5 × 0.05) =
  // (0.38, 0.375), the same spot.
  expect(guard).toEqual(guardBefore && near(there(guardBefore)))

  const { fog: fogBefore } = mapTabletopSettings(map)
  // The undo step kept one shape, the path. That now takes two strokes, so the step must have been
  // told anew to leave the whole path and no pit.
  const undone = applyFogDiff(fog, fogUndo[0] ?? fog)
  const pathAlone = { ...fogBefore, shapes: fogBefore.shapes.slice(0, 1) }
  let other = 0
  for (let x = 0.005; x < 1; x += 0.01)
    for (let y = 0.005; y < 1; y += 0.01)
      for (const [was, now] of [
        [fogBefore, fog],
        [pathAlone, undone],
      ] as const) {
        const [open, isOpen] = [isFogRevealed(at(x, y), was), isFogRevealed(there(at(x, y)), now)]
        // The strict half of the check: no point that was hidden may be open now. Hiding slightly
        // more is tolerated, and counted below.
        expect(isOpen && !open, `${x} ${y}`).toBe(false)
        if (open !== isOpen) other += 1
      }
  // Of 20,000 points, a few beside the strokes' round ends.
  expect(other).toBeLessThan(200)

  // The way back is x -0.25, y -0.5, width 1.25, height 2. The tokens are those of the larger
  // grid, so saving must count their squares back.
  const back = save(table, { ...map, tokens: town.tokens }, placeBack(place))
  expect(townIn(back).tokens).toEqual(map.tokens)
  expect(readWorld(back.journal.world).partyPosition).toMatchObject(near(partyPosition))
  expect(mapTabletopSettings(townIn(back))).toMatchObject({ fog: fogBefore, fogUndo: map.tabletop?.fogUndo })
})
