/*
 * Moves tokens on a small map by finger, keyboard and mouse, and checks that the view stays, or
 * comes back, as it was left. Gestures are aimed and judged by screen boxes, so a new measurement
 * is needed once the map has been shifted or enlarged. The tests share two maps: the Bridge, which
 * has a grid, and The Vale around it. Touches are sent through the browser's devtools protocol,
 * which can hold two fingers down at once.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { type MapRecord, mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { harbour } from '#model/testing/ship.ts'
import { seatKey } from '#storage/device/seat.ts'
import { findBarriers } from './find-barriers.ts'
import { goTo, onPhone, tapOn, travel } from './travel.ts'

/** A picture of a single pixel. */
const dot =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const map = (fields: Partial<MapRecord> & { id: string; name: string }) =>
  mapRecordSchema.parse({
    image: dot,
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    ...fields,
  })

/**
 * Columns and rows count from zero here but from one on the screen, where this square reads column
 * 6, row 5.
 */
const token = { id: 'guard', label: 'Guard', kind: 'other', column: 5, row: 4, visibility: 'party' } as const

/**
 * The Bridge names The Vale as its parent, which is where the button back and the Backspace key
 * lead.
 */
const maps = [
  map({ id: 'vale', name: 'The Vale' }),
  map({
    id: 'bridge',
    name: 'Bridge',
    grid: { columns: 8, rows: 8, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 },
    tokens: [token],
    connected: { parentMapId: 'vale', links: [], placements: [] },
  }),
]
const found = campaign({ purses: [purse()], journal: { world: { ...readWorld(undefined), maps } } })

async function openBridge(device: object): Promise<Page> {
  const { page } = await travel('/maps?map=bridge', { asDm: true, ...device, campaign: found })
  await page.getByRole('button', { name: 'Guard', exact: true }).waitFor()
  return page
}

const guard = (page: Page) => page.getByRole('button', { name: 'Guard', exact: true })

async function placeOf(page: Page) {
  // These are pixels on the page, not squares; a token that isn't visible gives zeros.
  const { x = 0, y = 0, width = 0 } = (await guard(page).boundingBox()) ?? {}
  return { x, y, width }
}

test('a token is moved by touch on a phone, and the map lies as it was left', async () => {
  const page = await openBridge(onPhone)
  const first = await placeOf(page)
  const inspect = async () => {
    await guard(page).tap()
    await page.getByRole('dialog', { name: 'Map inspector' }).waitFor()
    // With the inspector open, the guard is seen higher up than before. Closing it, or leaving the
    // page and coming back, has to undo that shift.
    await expect.poll(async () => (await placeOf(page)).y).toBeLessThan(first.y)
  }
  await inspect()
  await page.getByRole('button', { name: 'Close inspector' }).tap()
  await expect.poll(() => placeOf(page)).toEqual(first)
  await inspect()
  await goTo(page, '/party')
  await goTo(page, '/maps?map=bridge')
  await expect.poll(() => placeOf(page)).toEqual(first)

  const devtools = await page.context().newCDPSession(page)
  // The index serves as the finger's id, so the browser can tell from one event to the next which
  // finger moved.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: { x: number; y: number }[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: points.map((point, id) => ({ ...point, id })) })
  // Two fingers spread beside the token: the map grows around it.
  const before = await placeOf(page)
  const [middle, height] = [before.x + before.width / 2, before.y + before.width / 2]
  // The number is half the gap: 50 puts the fingers 100 apart, with the token's centre between
  // them. Going on to 90 spreads them 1.8 times, and the check asks for more than 1.5.
  const fingers = (apart: number) => [-apart, apart].map((side) => ({ x: middle + side, y: height }))
  await touch('touchStart', ...fingers(50))
  for (const apart of [60, 75, 90]) await touch('touchMove', ...fingers(apart))
  await touch('touchEnd')
  await expect.poll(async () => (await placeOf(page)).width).toBeGreaterThan(before.width * 1.5)
  // The second finger comes late, when the first one drags the token already.
  const [grown, at] = [await placeOf(page), { x: middle, y: height }]
  await touch('touchStart', at)
  for (const way of [20, 40]) await touch('touchMove', { ...at, x: middle - way })
  await page.getByText(/^Drop: col/).waitFor()
  // The first finger stays where its drag had come to, 40 to the left. The gap grows from 100 to
  // 160, or 1.6 times, and the check asks for more than 1.3.
  const late = (apart: number) => [
    { ...at, x: middle - 40 },
    { ...at, x: middle + apart },
  ]
  await touch('touchStart', ...late(60))
  for (const apart of [90, 120]) await touch('touchMove', ...late(apart))
  await touch('touchEnd')
  await expect.poll(async () => (await placeOf(page)).width).toBeGreaterThan(grown.width * 1.3)
  // The second finger has to end the drag, leaving neither a drop hint nor a selection behind.
  await expect.poll(() => page.getByText(/^Drop: col|\d selected/).count()).toBe(0)

  const { x, y, width } = await placeOf(page)
  // From the token's centre to 0.7 widths left of its edge are 1.2 widths, so the finger goes from
  // about 5.5 to 4.3 in squares. That is column 4 counted from zero, shown as col 5.
  const [from, to] = [
    { x: x + width / 2, y: y + width / 2 },
    { x: x - width * 0.7, y: y + width / 2 },
  ]
  const drag = async () => {
    await touch('touchStart', from)
    await touch('touchMove', { ...from, x: from.x - 20 })
    await touch('touchMove', to)
    await page.getByText('Drop: col 5, row 5').waitFor()
  }
  await drag()
  // A tablet has keys, too.
  await page.keyboard.press('Escape')
  // The finger is still down after Escape. Moving and lifting it must neither take up the drag
  // again nor drop the token elsewhere.
  await touch('touchMove', { ...to, x: to.x - 5 })
  await touch('touchEnd')
  await expect.poll(() => placeOf(page)).toEqual({ x, y, width })
  await drag()
  await touch('touchEnd')
  await expect.poll(async () => (await placeOf(page)).x).toBeLessThan(x - width)
  await expect.poll(() => findBarriers(page)).toEqual([])

  // Beside the map, two fingers enlarge the whole page. Once nothing but map is in sight, they have to lead back there.
  const pinch = async (y: number, spread: readonly number[]) => {
    // Each number is half the gap between two fingers around x 180. The first pair is sent twice,
    // as the start and as a move that goes nowhere.
    const places = spread.map((apart) => [-apart, apart].map((side) => ({ x: 180 + side, y })))
    await touch('touchStart', ...(places[0] ?? []))
    for (const place of places) await touch('touchMove', ...place)
    await touch('touchEnd')
  }
  // At height 24 the fingers are beside the map, and their gap grows sevenfold. The second pinch,
  // at 370, closes them on the map itself and has to bring the page back to its size.
  await pinch(24, [20, 60, 100, 140])
  await page.locator('[data-enlarged=true]').waitFor()
  await pinch(370, [170, 120, 70, 20])
  await page.locator('[data-enlarged=false]').waitFor()

  // Measured after the zooming and the move, so the reload has to bring back both the view and the
  // new square.
  const left = await placeOf(page)
  await page.reload()
  await guard(page).waitFor()
  await expect.poll(() => placeOf(page)).toEqual(left)
  await page.getByRole('button', { name: 'Back to The Vale' }).tap()
  await page.getByRole('heading', { level: 1, name: 'The Vale' }).waitFor()
})

test('the same works by keyboard alone', async () => {
  const page = await openBridge({})
  const { x, y } = await placeOf(page)
  await guard(page).focus()
  await page.keyboard.press('Enter')
  await page.keyboard.press('ArrowLeft')
  // A second press comes before the first one is stored.
  await page.keyboard.press('ArrowUp')
  await expect
    .poll(async () => {
      // Both directions are checked on one measurement. Had the second press started from the
      // stored square, it would have lost the step to the left.
      const now = await placeOf(page)
      return now.x < x && now.y < y
    })
    .toBe(true)
  // On a tablet's keyboard, “delete” is the key that leads to the map around this one elsewhere.
  await page.evaluate(() => Object.defineProperty(navigator, 'platform', { value: 'iPad' }))
  await page.keyboard.press('Backspace')
  await page.getByRole('alertdialog', { name: 'Remove Guard?' }).waitFor()
  await page.keyboard.press('Escape')
  // A panel that came with its tool goes with it.
  await page.keyboard.press('Shift+T')
  await page.getByRole('dialog', { name: 'Combat token' }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog', { name: 'Combat token' }).waitFor({ state: 'detached' })
  // From a tool, the focus goes on in what it opens, and not past all that lies on the map.
  await page.getByRole('button', { name: 'Layers', exact: true }).press('Enter')
  // The dialog itself must hold the focus; being open isn't enough.
  await page.locator('[role=dialog]:focus', { hasText: 'Layers' }).waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.press('/')
  await page.keyboard.type('vale')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { level: 1, name: 'The Vale' }).waitFor()
  await page.keyboard.press('/')
  await page.keyboard.type('bridge')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { level: 1, name: 'Bridge' }).waitFor()
  // While the guard was selected, this key asked to remove him. On the map opened anew by search,
  // it leads to the parent map.
  await page.keyboard.press('Backspace')
  await page.getByRole('heading', { level: 1, name: 'The Vale' }).waitFor()
})

test('a token is dragged while the DM places others', async () => {
  const page = await openBridge({})
  await page.getByRole('button', { name: 'Combat token' }).click()
  // Measured once the tool is chosen, in case its panel shifts the map.
  const { x, y, width } = await placeOf(page)
  await page.mouse.move(x + width / 2, y + width / 2)
  await page.mouse.down()
  await page.mouse.move(x - width * 0.7, y + width / 2, { steps: 3 })
  await page.mouse.up()
  // The guard's first column would read 6 here, so 5 shows that he went one square to the left,
  // although a tool for placing was active.
  await expect.poll(() => page.getByLabel('Token column').inputValue()).toBe('5')
})

test('a ship is dragged to another square, and has the menu of a token', async () => {
  const port = harbour()
  const ship = { ...token, id: 'gull', label: 'Gull', kind: 'ship', entityId: 'gull' } as const
  // Of the two maps, the Bridge alone has a grid, so the ship is put there and not on The Vale as
  // well.
  const world = {
    ...readWorld(port.journal.world),
    maps: maps.map((each) => ({ ...each, tokens: each.grid && [ship] })),
  }
  const { page } = await travel('/maps?map=bridge', {
    asDm: true,
    campaign: { ...port, journal: { ...port.journal, world } },
  })
  const icon = page.getByTitle('Ship: Gull')
  const { x = 0, y = 0, width = 0, height = 0 } = (await icon.boundingBox()) ?? {}
  const [across, down] = [x + width / 2, y + height / 2]
  await page.mouse.move(across, down)
  await page.mouse.down()
  await page.mouse.move(across - 200, down, { steps: 3 })
  await page.getByText('Drop:').waitFor()
  await page.mouse.up()
  // Half of the 200 pixels dragged is enough, as the ship settles on a square and not exactly
  // under the pointer.
  await expect.poll(async () => (await icon.boundingBox())?.x).toBeLessThan(x - 100)
  await icon.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Send to map' }).waitFor()
})

test('a player drags the map until the square is in sight where their character shall stand', async () => {
  const page = await openBridge(onPhone)
  // The page was opened as the DM's. The seat is written to the device's storage and takes effect
  // with the reload, which makes this Ana's player.
  await page.evaluate(([key, seat]) => window.localStorage.setItem(key, seat), [
    seatKey('main'),
    JSON.stringify({ role: 'player', purseIds: ['ana'], shopIds: [] }),
  ] as const)
  await page.reload()
  await page.getByRole('button', { name: 'Place my token' }).tap()
  await page.getByText('Tap a square to place Ana.').waitFor()
  const { x, y } = await placeOf(page)
  // The drag starts below the guard, on the map. Although a square is being asked for, it has to
  // shift the map and not set Ana down.
  await page.mouse.move(x, y + 100)
  await page.mouse.down()
  await page.mouse.move(x + 30, y + 130, { steps: 3 })
  await page.mouse.up()
  await expect.poll(async () => (await placeOf(page)).x).toBeGreaterThan(x + 20)
  // The guard moved along with the map, so the earlier box no longer tells where to tap.
  const at = await placeOf(page)
  // So close beside the guard, the browser gives a finger's press to him.
  await tapOn(page.getByRole('application'), at.x + at.width / 2, at.y + at.width + 3)
  await page.getByRole('button', { name: 'Ana, you' }).waitFor()
})
