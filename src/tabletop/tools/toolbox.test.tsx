/*
 * Drives the tools of an opened map as a user would, with drags, keys and buttons, and checks what
 * is stored as well as what the tools report. `openTools` sets up the scene and hands back the
 * helpers; `places` gives column and row of each token, followed by the offsets where a token
 * stands off the middle. Points are shares of the picture, which is ten squares wide here, so x
 * 0.37 lies in column 3. Commands finish later than the gesture that sent them, hence the many
 * `waitFor` calls before a place or `busy` is checked.
 */
import { act, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { showNewest } from '#ledger/snapshot.ts'
import { mapTokenSchema } from '#model/records/world/map-token.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { openTools, type Scene, square } from '../testing/open-tools.tsx'

beforeEach(emptyDevice)
// Tests that play as a player change the seat, which would otherwise carry over into the next
// test.
afterEach(() => setSeat(defaultSeat))

const token = (id: string, column: number, row: number, fields: object = {}) => ({
  id,
  label: id,
  kind: 'other',
  column,
  row,
  visibility: 'party',
  ...fields,
})
/**
 * The `entityId` equals the token's id, which ties the token to the character of that name. A
 * plain `token` belongs to nobody.
 */
const hero = (id: string, column: number, row: number) => token(id, column, row, { kind: 'character', entityId: id })

// The second way strays by 0.002 and crosses the line between columns 1 and 2, yet the token
// stays, as so short a way is a click. The large token covers columns 1 and 2 and is held by its
// far square: from (2, 2) to (5, 5) is three squares on, so its corner goes from (1, 1) to (4, 4).
// Without snapping, x 0.37 is 3.7 squares, which is column 3 and 0.2 past its middle.
test.each([
  [
    'a token goes to the square where it is let go',
    [hero('ana', 1, 1)],
    {},
    [square(1, 1), square(4, 3)],
    { ana: [4, 3] },
  ],
  [
    'a press that hardly moves is a click',
    [hero('ana', 1, 1)],
    {},
    [
      { x: 0.199, y: 0.15 },
      { x: 0.201, y: 0.15 },
    ],
    { ana: [1, 1] },
  ],
  ['nobody leaves the grid', [hero('ana', 1, 1)], {}, [square(1, 1), square(3, 3), { x: 1, y: 0.5 }], { ana: [1, 1] }],
  [
    'a large one is held where it was taken',
    [token('ana', 1, 1, { sizeClass: 'large', anchor: 'corner' })],
    {},
    [square(2, 2), square(5, 5)],
    { ana: [4, 4] },
  ],
  [
    'without squares it stands where it is left',
    [hero('ana', 1, 1)],
    { tabletop: { snap: false } },
    [square(1, 1), { x: 0.37, y: 0.15 }],
    { ana: [3, 1, 0.2, 0] },
  ],
])('%s', async (_, tokens, map, way, after) => {
  const { drag, places, tools } = await openTools({ tokens, map })
  expect(await drag('ana', way)).toBe(true)
  await waitFor(async () => expect(await places()).toEqual(after))
  await waitFor(() => expect(tools().busy).toBe(false))
  // The shown move must go once the stored place has taken over, or the token would still count as
  // a draft.
  expect(tools().moving.moves.read()).toEqual([])
})

// The first drag strays by 0.005 but stays inside column 1, and the second ends where it began.
// Neither may leave a request, so the count after the third drag has to be exactly 1.
test('a player asks for a move where it leads somewhere: not with a thumb that trembles, nor with a token brought back', async () => {
  const map = { tabletop: { movement: 'approval' } }
  const { drag } = await openTools({ tokens: [hero('ana', 1, 1)], map, player: true })
  const asked = async () => readWorld((await readCampaign()).journal.world).moveRequests?.length
  const [at, there] = [square(1, 1), square(4, 3)]
  await drag('ana', [at, { ...at, x: at.x + 0.005 }])
  await drag('ana', [at, there, at])
  await drag('ana', [at, there])
  await waitFor(async () => expect(await asked()).toBeGreaterThan(0))
  expect(await asked()).toBe(1)
})

// One long story, in which each step builds on the places and the selection that the last one
// left. The box from (0, 0) to (3, 2) takes in ana and wolf and leaves out bat.
test('a selection moves together, by pointer and by keyboard, and a refused move stays in sight', async () => {
  const tokens = [hero('ana', 1, 1), token('wolf', 2, 1), token('bat', 8, 8)]
  const { drag, press, places, tools, view, count } = await openTools({ tokens })
  expect(await drag(undefined, [square(0, 0), square(3, 2)], true)).toBe(true)
  expect(tools().selection.ids).toEqual(['ana', 'wolf'])

  act(() => void tools().press.down(square(1, 1), 'ana'))
  act(() => void tools().press.move(square(2, 2)))
  // Twenty pointer moves may not raise the count: what follows the pointer stands in stores, so
  // the tools as a whole needn't be drawn again.
  const before = count()
  for (let step = 0; step < 20; step += 1) act(() => void tools().press.move({ x: 0.25 + step / 100, y: 0.45 }))
  expect(count()).toBe(before)
  // The point of release doesn't count. The last move was at x 0.44 and y 0.45, which is column 4
  // and row 4, so both tokens go three columns and three rows on, though the pointer is let go
  // over column 2.
  await act(async () => void tools().press.up(square(2, 4)))
  await waitFor(async () => expect(await places()).toEqual({ ana: [4, 4], wolf: [5, 4], bat: [8, 8] }))

  await waitFor(() => expect(tools().busy).toBe(false))
  const button = document.createElement('button')
  // Arrow keys on an ordinary button are left to that button. Marked as a map token, the same
  // button passes them on to the selection.
  expect(await press('ArrowUp', { target: button })).toBe(false)
  button.dataset.mapToken = 'ana'
  expect(await press('ArrowUp', { target: button })).toBe(true)
  await waitFor(async () => expect(await places()).toMatchObject({ ana: [4, 3], wolf: [5, 3] }))
  await waitFor(() => expect(tools().busy).toBe(false))

  // Now bat is selected too. The first step down takes it from row 8 to row 9, the last of the
  // grid; the second would lead to row 10 and is refused for the whole group, so ana and wolf stay
  // in row 4 as well.
  await press('a', { ctrlKey: true, target: button })
  for (const row of [9, 10]) {
    await press('ArrowDown')
    await waitFor(() => expect(tools().busy).toBe(false))
    if (row === 10) await view.findByText('Keep every selected token inside the grid.')
  }
  expect(await places()).toEqual({ ana: [4, 4], wolf: [5, 4], bat: [8, 9] })
  // Shift takes one out again, and a press on another token begins anew.
  await drag('wolf', [square(5, 4)], true)
  expect(tools().selection.ids).toEqual(['ana', 'bat'])
  await drag('wolf', [square(5, 4)])
  expect(tools().selection.ids).toEqual(['wolf'])
})

// The three drags follow each other without waiting for a save, so the second and third begin
// while `busy` is true. All three must still arrive, and none may be lost or overwrite another.
test('while one token is on its way, the next can be taken', async () => {
  const names = ['ana', 'wolf', 'bat']
  const { places, tools } = await openTools({ tokens: names.map((id, row) => token(id, 1, row)) })
  for (const [row, id] of names.entries()) {
    act(() => void tools().press.down(square(1, row), id))
    act(() => void tools().press.move(square(5, row)))
    act(() => void tools().press.up(square(5, row)))
    expect(tools().busy).toBe(true)
  }
  await waitFor(async () => expect(await places()).toEqual({ ana: [5, 0], wolf: [5, 1], bat: [5, 2] }))
  await waitFor(() => expect(tools().moving.moves.read()).toEqual([]))
})

// The single point is a click, which selects ana for the keys. The step right goes from column 3
// to column 4 and drops the offset of 0.2, so `places` gives two numbers.
test('a token that stood between squares walks on by keys once the map keeps to them', async () => {
  const { drag, press, places } = await openTools({ tokens: [{ ...hero('ana', 3, 1), offsetX: 0.2 }] })
  await drag('ana', [square(3, 1)])
  expect(await press('ArrowRight')).toBe(true)
  await waitFor(async () => expect(await places()).toEqual({ ana: [4, 1] }))
})

/**
 * Runs from top to bottom through the middle of column 3. A way from column 1 to column 5 crosses
 * it, from x 0.15 to 0.55; one from column 1 to column 2 ends at 0.25 and doesn't.
 */
const wall = { id: 'wall', a: { x: 0.35, y: 0 }, b: { x: 0.35, y: 1 }, blocksMovement: true }

// A player is offered another try but no way through the wall, so the second attempt fails like
// the first.
test('a move that didn’t get through can be tried again, or is taken back', async () => {
  const { drag, places, tools, view } = await openTools({
    tokens: [hero('ana', 1, 1)],
    map: { tabletop: { movement: 'auto', walls: [wall] } },
    player: true,
  })
  const press = (name: string) => act(async () => view.getByRole('button', { name }).click())
  await drag('ana', [square(1, 1), square(5, 1)])
  await view.findByText('Not moved.')
  await press('Try again')
  await view.findByText('Not moved.')
  // The second attempt has to be over before the move is put back.
  await waitFor(() => expect(tools().busy).toBe(false))
  await press('Put back')
  // Checked without waiting: putting back is a matter of the screen alone and takes effect at
  // once.
  expect([tools().moving.moves.read(), view.queryByText('Not moved.')]).toEqual([[], null])
  expect(await places()).toEqual({ ana: [1, 1] })
  await drag('ana', [square(1, 1), square(2, 1)])
  await waitFor(async () => expect(await places()).toEqual({ ana: [2, 1] }))
  await waitFor(() => expect(tools().moving.moves.read()).toEqual([]))
})

// The consent holds for one move. The way back crosses the same wall and is held up again, with
// ana still in column 5.
test('a wall holds up what the DM moves until they mean it, and the next move again', async () => {
  const { drag, places, view } = await openTools({ tokens: [hero('ana', 1, 1)], map: { tabletop: { walls: [wall] } } })
  await drag('ana', [square(1, 1), square(5, 1)])
  const force = await view.findByRole('button', { name: 'Move anyway' })
  await act(async () => force.click())
  await waitFor(async () => expect(await places()).toEqual({ ana: [5, 1] }))
  await waitFor(() => expect(view.queryByText('Not moved.')).toBeNull())
  await drag('ana', [square(5, 1), square(1, 1)])
  await view.findByRole('button', { name: 'Move anyway' })
  expect(await places()).toEqual({ ana: [5, 1] })
})

test.each<[string, Scene, string, object]>([
  ['moves the own character', {}, 'ana', { ana: [4, 4] }],
  ['only selects another one', {}, 'wolf', { wolf: [2, 1] }],
  ['moves nothing where the DM does', { map: { tabletop: { movement: 'off' } } }, 'ana', { ana: [1, 1] }],
  [
    "waits for the character's turn",
    { turn: { combat: true, myTurn: false, acting: { tokenId: 'wolf', label: 'Wolf' } } },
    'ana',
    { ana: [1, 1] },
  ],
])('a player %s', async (_, scene, id, after) => {
  // `scene` is spread last, so a case can replace the map or add a turn.
  const { drag, places, tools } = await openTools({
    tokens: [hero('ana', 1, 1), token('wolf', 2, 1)],
    player: true,
    ...scene,
  })
  await drag(id, [id === 'ana' ? square(1, 1) : square(2, 1), square(4, 4)])
  await waitFor(async () => expect(await places()).toMatchObject(after))
  // A press selects the token even where it may not move it.
  expect(tools().selection.ids).toEqual([id])
  // `notTurn` names the token that was held back for its turn; the other refusals leave it empty.
  expect(tools().moving.notTurn).toBe(scene.turn ? 'ana' : '')
  // Players draw no box: the press moves the map.
  expect(await drag(undefined, [square(0, 0), square(9, 9)], true)).toBe(false)
})

// Out of turn the DM is held up, while a player may still move tokens.
test.each([
  ['the DM waits', false, true],
  ['a player goes on', true, false],
])("on somebody else's turn in a shared room, %s", async (_, player, busy) => {
  const { tools } = await openTools({ player })
  // The room link is shared by all tests in the file, so it is reset even when an expectation
  // fails.
  onTestFinished(() => setRoomLink())
  act(() => setRoomLink({ joined: true, mine: false, live: false, who: 'Bo' }))
  expect(tools().busy).toBe(busy)
})

// The tool is taken up while the player may still use it, and the turn passes to somebody else
// afterwards. The tool stays in hand, but a press with it is no longer taken and no area is added.
test('a player lays areas only in turn', async () => {
  const map = { tabletop: { movement: 'auto', playerTemplates: true } }
  const { tools, drag, view } = await openTools({ player: true, map })
  onTestFinished(() => setRoomLink())
  act(() => void tools().activateTool('template'))
  await view.findByText(/^Tap an origin/)
  act(() => setRoomLink({ joined: true, mine: false, live: false, who: 'Bo' }))
  expect(await drag(undefined, [square(4, 4)])).toBe(false)
  await view.findByText('No area can be laid just now.')
  expect(tools().scene.templates).toEqual([])
})

// No pointer is involved: Enter sets the character down at the centre of the view, here square (5,
// 5), and that ends the claim. Values are compared because the id of the new token isn't fixed by
// the test.
test('a player puts the own character on the map by keyboard', async () => {
  const { press, places, tools } = await openTools({ player: true })
  act(() => tools().claim.start('ana'))
  expect(await press('Enter')).toBe(true)
  await waitFor(async () => expect(Object.values(await places())).toEqual([[5, 5]]))
  await waitFor(() => expect(tools().claim.purseId).toBe(''))
})

// The rider covers two squares each way, so pointing at (9, 9) puts its corner at (8, 8), and it
// ends with the grid. For the cat, 0.99 is column 9 and 0.4 past its middle; the offset is held at
// 0.25, so the small body stays within the square.
test.each([
  ['a rider', { sizeClass: 'large', anchor: 'corner' }, square(9, 9), [8, 8]],
  ['a cat', { sizeClass: 'tiny', offsetX: -0.25, offsetY: -0.25 }, { x: 0.99, y: 0.99 }, [9, 9, 0.25, 0.25]],
])('%s comes from another map as large as before, to the very corner', async (_, body, point, place) => {
  const { places, tools } = await openTools({})
  const tokens = [mapTokenSchema.parse({ ...hero('ana', 2, 2), ...body })]
  // Puts a second map with the token into the stored campaign, while the open map has none. The
  // size can therefore come from nowhere but `den`.
  await changeCampaign(({ journal, ...table }) => {
    const { maps, ...world } = readWorld(journal.world)
    const den = maps.map((map) => ({ ...map, id: 'den', tokens }))
    return { ...table, journal: { ...journal, world: { ...world, maps: [...maps, ...den] } } }
  })
  // The change was written straight to storage, so the tools see it only after the newest state is
  // shown.
  await act(showNewest)
  await act(async () => tools().menu.claimAt('ana', point))
  await waitFor(async () => expect(Object.values(await places())).toEqual([place]))
})

// A drag while placing isn't taken by the tools, so it is left to the view and the claim survives.
// Once the open map has a token for ana, there is nothing left to place and the claim ends by
// itself.
test('the map moves on under who looks for a square, until the DM has put the character there', async () => {
  const { drag, tools } = await openTools({ player: true })
  act(() => tools().claim.start('ana'))
  expect(await drag(undefined, [square(1, 1), square(5, 5)])).toBe(false)
  expect(tools().claim.purseId).toBe('ana')
  const tokens = [mapTokenSchema.parse(hero('ana', 2, 2))]
  await changeCampaign(({ journal, ...table }) => {
    const { maps, ...world } = readWorld(journal.world)
    return { ...table, journal: { ...journal, world: { ...world, maps: maps.map((map) => ({ ...map, tokens })) } } }
  })
  await act(showNewest)
  await waitFor(() => expect(tools().claim.purseId).toBe(''))
})

// The point (2, 2) lies outside the picture, whose shares end at 1. Cancelling must clear the
// error together with the claim.
test('who gives up placing a character hears no more of the square that was refused', async () => {
  const { tools, view } = await openTools({ player: true })
  act(() => tools().claim.start('ana'))
  await act(async () => tools().menu.claimAt('ana', { x: 2, y: 2 }))
  await view.findByText('Choose a square inside the grid.')
  act(() => tools().claim.cancel())
  expect(view.queryByText('Choose a square inside the grid.')).toBeNull()
})

// The way leads over four squares. By the grid that is 4 times 5 ft; by the scale bar, 10 mi span
// the whole width, so 0.4 of it is 4.0 mi. With neither, the distance stays at zero.
test.each([
  ['by the grid', {}, '20.0 ft'],
  [
    'by the scale bar',
    { grid: undefined, scale: { a: { x: 0, y: 0 }, b: { x: 1, y: 0 }, distance: 10, unit: 'mi', aspect: 1 } },
    '4.0 mi',
  ],
  ['by nothing', { grid: undefined }, '0.0 ft'],
])('a way is measured %s', async (_, map, text) => {
  const { drag, press, tools, view } = await openTools({ map })
  act(() => void tools().activateTool('measure'))
  // Each drag has a single point and so is a tap, which adds a corner to the way: 0 to 2 to 4.
  for (const column of [0, 2, 4]) expect(await drag(undefined, [square(column, 0)])).toBe(true)
  expect(tools().measurement.read()).toBe(text)
  expect(view.getByRole('status', { name: 'Measured distance' }).textContent).toBe(text)
  await press('Escape')
  expect([tools().tool, tools().measurement.read()]).toEqual(['select', ''])
})
