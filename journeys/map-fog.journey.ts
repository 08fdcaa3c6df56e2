/*
 * Lets the DM prepare a cave with fog, a door and a marker, once with the mouse and once with a
 * finger, and then checks in a second window what was stored. The pointer from pointerOn hides the
 * difference between the two devices, so both run the same strokes. Places are given as fractions
 * of the map, and isCovered reads the fog at such a place from the canvas. The strokes build on
 * each other: the undo near the end has to take back the second one and leave the first.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign } from '#model/testing/campaign.ts'
import { findBarriers } from './find-barriers.ts'
import { onPhone, travel } from './travel.ts'

/** A picture of a single pixel. */
const dot =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const cave = mapRecordSchema.parse({
  id: 'cave',
  name: 'Cave',
  image: dot,
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
})

/** Whether players are kept from a point of the map, as the DM sees it. */
const isCovered = (page: Page, x: number, y: number) =>
  page.locator('canvas.map-fog').evaluate(
    (canvas: HTMLCanvasElement, at) => {
      // The fractions have to stay below 1: at 1 the pixel would lie just outside the canvas,
      // where reading gives transparent, and so uncovered.
      const [column, row] = [Math.floor(at.x * canvas.width), Math.floor(at.y * canvas.height)]
      return (canvas.getContext('2d')?.getImageData(column, row, 1, 1).data[3] ?? 0) > 128
    },
    { x, y },
  )

/**
 * Mouse and finger share this shape, so a stroke is written once for both.
 */
type Move = (x: number, y: number) => Promise<unknown>

/** One finger or the mouse: it goes down, moves and is lifted, in fractions of the map's picture. */
async function pointerOn(
  page: Page,
  isTouch: boolean,
): Promise<{ down: Move; move: Move; up: () => Promise<unknown> }> {
  const { x, y, width, height } = (await page.locator('.map-layer').boundingBox()) ?? {
    x: 0,
    y: 0,
    width: 0,
    height: 0,
  }
  // The map's box is measured when the pointer is made. If the map moved or changed its size
  // later, the strokes would land beside their places.
  const place = (across: number, down: number) => ({ x: x + across * width, y: y + down * height })
  if (!isTouch) {
    const { mouse } = page
    const move: Move = (...at) => mouse.move(place(...at).x, place(...at).y, { steps: 4 })
    // The mouse button goes down wherever the mouse is, so it has to travel there first. A finger
    // brings its place along with the touch.
    return { move, down: async (...at) => (await move(...at), mouse.down()), up: () => mouse.up() }
  }
  const devtools = await page.context().newCDPSession(page)
  const touch =
    (type: 'touchStart' | 'touchMove'): Move =>
    (...at) =>
      devtools.send('Input.dispatchTouchEvent', { type, touchPoints: [place(...at)] })
  return {
    down: touch('touchStart'),
    move: touch('touchMove'),
    // The protocol wants no points in a touchEnd: the list holds the fingers that remain.
    up: () => devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }),
  }
}

test.each([
  ['the mouse', false, {}],
  ['a finger on a phone', true, onPhone],
])('the DM readies a map with %s', async (_, isTouch, device) => {
  const { page, openWindow } = await travel('/maps?map=cave', {
    asDm: true,
    ...device,
    campaign: campaign({ journal: { world: { ...readWorld(undefined), maps: [cave] } } }),
  })
  await page.getByRole('button', { name: 'Fog brush', exact: true }).click()
  const options = page.getByRole('dialog', { name: 'Fog brush' })
  await options.getByText('Whole map').click()
  await options.getByRole('button', { name: 'Conceal all' }).click()
  // The whole map has to be covered before the strokes, or the uncovered places below would prove
  // nothing.
  await expect.poll(() => isCovered(page, 0.3, 0.3)).toBe(true)
  await expect.poll(() => findBarriers(page)).toEqual([])

  const { down, move, up } = await pointerOn(page, isTouch)
  // The stroke runs from 0.2 to 0.4 at height 0.3, so the checked place at 0.3 lies on its way and
  // not at an end.
  await down(0.2, 0.3)
  await move(0.25, 0.3)
  await move(0.4, 0.3)
  // The finger is still down.
  await expect.poll(() => isCovered(page, 0.3, 0.3)).toBe(false)
  await up()
  // The next stroke waits for nothing.
  await down(0.2, 0.4)
  await move(0.4, 0.4)
  await up()
  // Both places are read once, without a poll: the strokes have to show at once.
  expect([await isCovered(page, 0.3, 0.3), await isCovered(page, 0.3, 0.4)]).toEqual([false, false])

  await page.getByRole('button', { name: 'Walls & doors', exact: true }).click()
  await page.getByRole('button', { name: 'Door', exact: true, pressed: false }).click()
  // The door stands upright from 0.2 to 0.4, so its middle is at 0.3, just where the marker is
  // put.
  await down(0.5, 0.2)
  await move(0.5, 0.3)
  await move(0.5, 0.4)
  await up()
  // What is noted at a door leaves it shut, and doesn't lie over its handle.
  await page.getByRole('button', { name: 'Place marker' }).click()
  await page.getByText('Marker: press the map to place it').waitFor()
  await down(0.5, 0.3)
  await up()
  await page.getByLabel('Marker name').fill('Trap')
  await page.getByRole('button', { name: 'Save live marker' }).click()
  await page.getByTitle('Marker: Trap').waitFor()
  // The marker tool is given up first, so that the next press works the door instead of placing
  // something.
  await page.getByRole('button', { name: 'Select / move', exact: true }).click()
  const door = page.getByRole('application').getByRole('button', { name: 'Door', exact: true })
  await (isTouch ? door.tap() : door.click())
  await page.getByRole('application').getByRole('button', { name: 'Door', exact: true, pressed: true }).waitFor()

  await page.getByRole('button', { name: 'Fog brush', exact: true }).click()
  if (isTouch) await page.getByRole('button', { name: 'Undo fog' }).tap()
  else await page.keyboard.press('Control+z')
  // The undo passes over the door and the marker, which came later, and takes back the last stroke
  // of fog. The place at height 0.4 is covered again.
  await expect.poll(() => isCovered(page, 0.3, 0.4)).toBe(true)

  // What shows at once is stored in its turn. Another window has it from then on.
  const other = await openWindow()
  await other.getByRole('application').getByRole('button', { name: 'Door', exact: true, pressed: true }).waitFor()
  // The stored fog matches what the first window shows: the first stroke remains and the second is
  // gone.
  await expect
    .poll(async () => [await isCovered(other, 0.3, 0.3), await isCovered(other, 0.3, 0.4)])
    .toEqual([false, true])
})
