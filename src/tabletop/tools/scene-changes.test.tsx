/*
 * Drives the scene tools as a user would: openTools sets up a table with one map, a tool is
 * activated, and taps, drags or keys work it. Most tests then compare the scene, which shows a
 * change while it still waits in the queue, with the settings that come back afterwards. Others
 * change the campaign behind the window's back, to see that undo and queued changes work on the
 * newest record. Positions are fractions of the picture, and pressUndo acts through the newest
 * toast.
 */
import { act, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FogShape } from '#model/records/world/fog.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { TabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { byId } from '#model/base/text.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { toast } from '#platform/toasts.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { openTools, type Scene, square } from '../testing/open-tools.tsx'
import type { SceneToolId } from './tool-table.ts'

beforeEach(emptyDevice)
// The seat outlives a test, so one that plays as a player would otherwise pass that on to the
// next.
afterEach(() => setSeat(defaultSeat))

/**
 * The tests tap at 0.3, 0.25 to meet the wall that runs from a to b.
 */
const [a, b, c] = [square(1, 1), square(4, 3), square(2, 6)]
const wall = { id: 'w', a, b, kind: 'door', open: false, blocksSight: true, blocksMovement: false }
/**
 * At 0.3 units to the foot, the 100 feet expected of the light come to 30 m.
 */
const metres = { tabletop: { unitsPerFoot: 0.3, unitLabel: 'm' } }

// The expected settings name only what matters, since toMatchObject ignores further keys. Arrays
// must still agree in length: an empty list of walls proves that none was built, and the brush's
// two points prove that the third, halfway between them, was dropped.
test.each<[string, SceneToolId, MapPoint[][], Partial<TabletopSettings> | object, Scene['map']?]>([
  [
    'the brush leaves a line',
    'fog-brush',
    [[a, { x: 0.3, y: 0.25 }, b]],
    { fog: { enabled: true, base: 'concealed', shapes: [{ kind: 'brush', radius: 0.03, points: [a, b] }] } },
  ],
  ['a tap with the brush leaves a dot', 'fog-brush', [[a]], { fog: { shapes: [{ kind: 'brush', points: [a] }] } }],
  ['a rectangle goes from corner to corner', 'fog-rectangle', [[a, c, b]], { fog: { shapes: [{ a, b }] } }],
  ['a wall joins two points', 'wall', [[a, b]], { walls: [{ a, b, kind: 'wall', blocksSight: true }] }],
  ['a tap builds no wall', 'wall', [[a]], { walls: [] }],
  [
    'a tap on a door opens it',
    'wall',
    [[{ x: 0.3, y: 0.25 }]],
    { walls: [{ ...wall, open: true }] },
    { tabletop: { walls: [wall] } },
  ],
  ['a light reaches as far as the map tells', 'light', [[a]], { lights: [{ at: a, radiusFeet: 100 }] }, metres],
  ['an area lies where it was put', 'template', [[a], [b]], { templates: [{ origin: a }, { origin: b, angle: 90 }] }],
])('%s', async (_, tool, ways, after, map) => {
  const { tools, drag, settings } = await openTools({ map })
  act(() => void tools().activateTool(tool))
  // Each way is a press of its own, so two ways of one point are two taps.
  for (const way of ways) expect(await drag(undefined, way)).toBe(true)
  // The scene is checked without waiting, because a change must show before its turn to be stored
  // comes.
  expect(tools().scene).toMatchObject(after)
  expect(await settings()).toMatchObject(after)
})

// A second tap that counted would leave a trace with each of these: another light, another area,
// or the door toggled back again.
test.each<[SceneToolId, MapPoint]>([
  ['light', a],
  ['template', a],
  ['wall', { x: 0.3, y: 0.25 }],
])('a hasty double tap with the %s tool counts once', async (tool, at) => {
  const { tools, drag, settings } = await openTools({ map: { tabletop: { walls: [wall] } } })
  act(() => void tools().activateTool(tool))
  // Keeps this tap clear of any earlier one, which would make it the second half of a double
  // press.
  await unhurried()
  // However long the machine takes, there is no time between them.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now())
  await drag(undefined, [at])
  const once = await settings()
  // The clock stands still and the point moves by only 0.01, so onceInHaste finds the tap both
  // soon enough and near enough to leave it out.
  await drag(undefined, [{ ...at, x: at.x + 0.01 }])
  expect(await settings()).toEqual(once)
  clock.mockRestore()
  // With the clock running again and the pause over, the same tap must count. Otherwise a tool
  // that ignored every later tap would pass as well.
  await unhurried()
  await drag(undefined, [at])
  expect(await settings()).not.toEqual(once)
})

test('the newest wall is on top of its list, and a tap on another one leads to its row', async () => {
  const shown: (string | null)[] = []
  // A plain function rather than an arrow, as it needs the element in `this` to note which row was
  // scrolled to.
  Element.prototype.scrollIntoView = function scrollIntoView() {
    shown.push(this.textContent)
  }
  const walls = [{ id: 'old', a, b: c }]
  const { tools, drag, view } = await openTools({ map: { tabletop: { walls } } })
  act(() => void tools().activateTool('wall'))
  await view.findByText('Walls & doors (1)')
  await drag(undefined, [b, c])
  const rows = () => view.getAllByRole('listitem')
  // Halfway between a and c lies the old wall, not the one just drawn from b to c.
  await drag(undefined, [{ x: (a.x + c.x) / 2, y: (a.y + c.y) / 2 }])
  // The newer wall takes the first row, so the old one that was tapped is the second.
  expect(rows().map((row) => row.dataset['pointed'])).toEqual([undefined, 'true'])
  // A single entry means that the tap scrolled to a row and drawing the new wall did not.
  expect(shown).toHaveLength(1)
})

function pressUndo() {
  // Throws while there is no toast or it has no action, which lets waitFor call this until the
  // message has come.
  const { action } = toast.getToasts().at(-1) as unknown as { action: { onClick: () => void } }
  act(() => action.onClick())
}

const revealed = { id: 'dot', kind: 'brush', reveal: true, points: [a], radius: 0.1 }

// Both tools turn vision to the party and differ in ambient light. The fog is switched off only
// where no shape was made by hand: the third case has one, so there it stays on.
test.each<[SceneToolId, string, object[], object]>([
  ['wall', 'Show players only what the party sees', [], { ambientLight: true, fog: { enabled: false } }],
  ['light', 'Show players only what is lit', [], { ambientLight: false, fog: { enabled: false } }],
  // What was uncovered by hand goes on counting.
  ['wall', 'Show players only what the party sees', [revealed], { fog: { enabled: true, shapes: [revealed] } }],
])(
  'on a map that came covered, the %s tool lets players see by their characters’ eyes',
  async (tool, offer, shapes, after) => {
    const map = { tabletop: { fog: { enabled: true, base: 'concealed', shapes } } }
    const { tools, view, settings } = await openTools({ map })
    act(() => void tools().activateTool(tool))
    // Taken before the button is pressed, as undo has to bring back these three values.
    const { vision, ambientLight, fog } = await settings()
    const button = await view.findByRole('button', { name: offer })
    await act(async () => button.click())
    expect(await settings()).toMatchObject({ vision: 'party', ...after })
    expect(view.queryByRole('button', { name: offer })).toBeNull()
    pressUndo()
    await waitFor(() => expect(tools().scene).toMatchObject({ vision, ambientLight, fog }))
    expect(await settings()).toMatchObject({ vision, ambientLight, fog })
  },
)

test('a map that players shouldn’t see yet is the DM’s alone again, with what else became of it', async () => {
  const { tools } = await openTools({ map: { visible: false } })
  const stored = async () => readWorld((await readCampaign()).journal.world).maps[0]
  act(() => tools().views.share({ x: 0.5, y: 0.5, zoom: 1 }))
  await waitFor(async () => expect(await stored()).toMatchObject({ visible: true }))
  // Renames the map in storage between the sharing and its undo. An undo that wrote back the whole
  // map from before would lose the name; it may turn only the visibility back.
  await changeCampaign(({ journal, ...table }) => {
    const { maps, ...world } = readWorld(journal.world)
    const renamed = maps.map((map) => ({ ...map, name: 'Ford' }))
    return { ...table, journal: { ...journal, world: { ...world, maps: renamed } } }
  })
  // The toast may come later than the stored change, so this tries again until there is one to
  // press.
  await waitFor(pressUndo)
  await waitFor(async () => expect(await stored()).toMatchObject({ name: 'Ford', visible: false }))
})

test('the DM is told who sees the view that was shared, and brings the others there, each time anew', async () => {
  const { tools } = await openTools({ map: {} })
  const calls = new Set<string>()
  // The zoom doubles as the number of calls expected so far: one after the first round, two after
  // the second.
  for (const zoom of [1, 2]) {
    // Clears the message of the round before, which has the same title and would end the wait
    // below too early.
    toast.dismiss()
    act(() => tools().views.share({ x: 0.5, y: 0.5, zoom }))
    await waitFor(() =>
      expect(toast.getToasts().at(-1)).toMatchObject({ title: 'Players on this map see this view now.' }),
    )
    const call = toast.getToasts().at(-1) as { action?: { onClick: () => void } }
    call.action?.onClick()
    await waitFor(async () => {
      const { tabletop } = readWorld((await readCampaign()).journal.world)
      expect(tabletop).toMatchObject({ activeMapId: 'bridge', camera: { view: { zoom } } })
      // A set, because waitFor may run this more than once for the same call. If the second call
      // kept the activation id of the first, the size would stay at 1 and the test would fail.
      calls.add(tabletop?.activationId ?? '')
      expect(calls.size).toBe(zoom)
    })
  }
})

test('what was removed from a list comes back as it was', async () => {
  const { tools, settings, view } = await openTools({ map: { tabletop: { walls: [wall, { id: 'other', a, b: c }] } } })
  const { walls } = await settings()
  act(() => void tools().activateTool('wall'))
  await view.findByText('Walls & doors (2)')
  // The list shows the newest first, so the second button belongs to the door, and the wall named
  // other remains.
  act(() => view.getAllByRole('button', { name: 'Remove segment' })[1]?.click())
  expect(await settings()).toMatchObject({ walls: [{ id: 'other' }] })
  pressUndo()
  // Both sides are sorted by id, so what returns may take another place in the list.
  expect((await settings()).walls.toSorted(byId)).toEqual(walls.toSorted(byId))
})

test('a polygon is done when the DM says so, and by keyboard too', async () => {
  const { tools, drag, press, settings, view } = await openTools({})
  act(() => void tools().activateTool('fog-polygon'))
  for (const corner of [a, b]) await drag(undefined, [corner])
  // A second finger takes back only the press that it meets, and none that has drawn something.
  act(() => void tools().press.down(c))
  const answers: boolean[] = []
  // The two calls run in this order on one press: the first leaves it alone, the second takes it
  // back. That c is missing from the finished polygon confirms it.
  act(() => void answers.push(...[false, true].map((isEarly) => tools().press.makeWay(isEarly))))
  expect(answers).toEqual([false, true])
  // Two corners enclose nothing, so the polygon can't be applied yet.
  expect(view.getByRole('button', { name: 'Apply polygon (2 points)' })).toHaveProperty('disabled', true)
  // Enter alone sets a third corner in the middle of the view, at 0.55, 0.55; with Ctrl it
  // finishes the polygon.
  await press('Enter')
  await press('Enter', { ctrlKey: true })
  const shapes = [{ kind: 'polygon', reveal: true, points: [a, b, { x: 0.55, y: 0.55 }] }]
  expect((await settings()).fog).toMatchObject({ shapes })
})

test('nothing is drawn anew while the brush moves', async () => {
  const { tools, drag, settings, count } = await openTools({})
  act(() => void tools().activateTool('fog-brush'))
  // One whole stroke first, so that what it causes to be drawn is over before the counting begins.
  await drag(undefined, [a])
  await settings()
  act(() => void tools().press.down(a))
  const before = count()
  for (let step = 0; step < 30; step += 1) act(() => void tools().press.move({ x: 0.2 + step / 100, y: 0.4 }))
  expect(count()).toBe(before)
  // The point of the press and 30 moves make 31. The moves run along one straight line, and still
  // none is left out while the stroke lasts.
  expect(tools().fog.stroke.read()?.points).toHaveLength(31)
})

test('strokes, steps back and forth that wait for nothing are all stored in their order', async () => {
  const { tools, settings } = await openTools({})
  act(() => void tools().activateTool('fog-brush'))
  // dispatchEvent returns false when a listener prevents the default, so false means that the page
  // asks to stay because something isn't stored yet.
  const mayClose = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  // A fixed seed gives the same strokes and steps on each run, so a failure can be repeated.
  const chance = new Chance(11)
  // A small model of the history to compare with: what shows now, the states before it, and those
  // that were undone.
  let [shown, past, undone]: [MapPoint[], MapPoint[][], MapPoint[][]] = [[], [], []]
  for (let step = 0; step < 60; step += 1) {
    const action = chance.pick(['paint', 'paint', 'undo', 'undo', 'redo'] as const)
    if (action === 'paint') {
      // The step goes into y, so no two dots are alike and a wrong order can't go unnoticed.
      const point = { x: chance.below(100) / 100, y: step / 100 }
      act(() => void tools().press.down(point))
      act(() => void tools().press.up(point))
      expect(mayClose()).toBe(false)
      // No more than 20 steps can be taken back, and a new stroke ends what could be redone.
      past = [...past, shown].slice(-20)
      undone = []
      shown = [...shown, point]
    } else if (action) {
      act(() => void tools().fog.step(action))
      // Undo and redo are the same move in opposite directions. Both names refer to the arrays
      // themselves, so pop and push change past and undone.
      const [from, to] = action === 'undo' ? [past, undone] : [undone, past]
      const next = from.pop()
      // With nothing left to step to, the model stays as it is, and the scene must do so too.
      if (next) {
        to.push(shown)
        shown = next
      }
    }
    const seen = tools().scene.fog.shapes.flatMap((shape) => (shape.kind === 'brush' ? shape.points : []))
    expect(seen).toEqual(shown)
    // Waits now and then for a short while, so that storing falls between different steps.
    if (chance.below(6) === 0) await act(() => new Promise((done) => setTimeout(done, chance.below(20))))
  }
  const { fog } = await settings()
  // Each tap is a brush shape of its own with a single point, in the order in which they were
  // made.
  expect(fog.shapes.map((shape) => shape.kind === 'brush' && shape.points)).toEqual(shown.map((point) => [point]))
  // Polled, as the page may go on asking to stay for a moment after the last change is stored.
  await expect.poll(mayClose).toBe(true)
})

test('a stroke comes to a map that another window changed meanwhile', async () => {
  const { tools, drag, settings } = await openTools({})
  act(() => void tools().activateTool('fog-brush'))
  const dot = (id: string): FogShape => ({ id, kind: 'brush', reveal: true, radius: 0.1, points: [c] })
  // This window hasn't heard of it.
  await changeCampaign((table) => {
    const world = readWorld(table.journal.world)
    const fog = { enabled: true, base: 'concealed' as const, shapes: [dot('theirs')] }
    const maps = world.maps.map((map) => ({ ...map, tabletop: { ...tools().scene, fog } }))
    return { ...table, journal: { ...table.journal, world: { ...emptyWorld(), ...world, maps } } }
  })
  await drag(undefined, [a])
  // The other window's dot comes first and the new stroke after it: neither has overwritten the
  // other.
  expect((await settings()).fog.shapes).toMatchObject([{ id: 'theirs' }, { points: [a] }])
})

test('a full map refuses a stroke in words and keeps its fog', async () => {
  // 500 shapes fill the map exactly, so a single further stroke is already too many.
  const shapes = Array.from({ length: 500 }, (_, id) => ({ id: `${id}`, kind: 'rectangle', reveal: true, a, b }))
  const { tools, drag, view } = await openTools({ map: { tabletop: { fog: { enabled: true, shapes } } } })
  act(() => void tools().activateTool('fog-brush'))
  await drag(undefined, [a, b])
  // getByText throws when nothing matches, so this line is a check in itself.
  view.getByText(/^This map already has 500 of 500 fog shapes\. This stroke was not saved/)
  expect(tools().scene.fog.shapes).toHaveLength(500)
})

// The flag opens only the area tool to players: brush, wall and light are refused even where it is
// on.
test.each<[SceneToolId, boolean, boolean]>([
  ['fog-brush', true, false],
  ['wall', true, false],
  ['light', true, false],
  ['template', false, false],
  ['template', true, true],
])('a player with %s, on a map that allows areas: %s', async (tool, playerTemplates, allowed) => {
  const { tools } = await openTools({ map: { tabletop: { playerTemplates } }, player: true })
  act(() => expect(tools().activateTool(tool)).toBe(allowed))
})
