/*
 * Uncovers and covers squares of a map with each fog tool and checks after each step that three
 * pages agree: the DM's map, a player's phone and the display for the table. The DM's page lays a
 * canvas of fog over the map, while the other two get a picture with the covered parts left out.
 * For that reason coveredSquares can read either kind and turns both into the same list of
 * squares, which expectCovered compares with the expected one.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, travel } from './travel.ts'
import { white } from './two-rooms.ts'

/**
 * Both counts are odd, so there is a square in the very middle: column 5, row 3. These numbers
 * have to agree with columns and rows below.
 */
const hall = mapRecordSchema.parse({
  id: 'hall',
  name: 'Hall',
  image: white,
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  grid: { columns: 11, rows: 7 },
})
const tabletop = { tvEnabled: true, activeMapId: null, playerBrowsing: true, camera: null }
const found = campaign({
  purses: [purse({ id: 'ada', name: 'Ada' })],
  journal: { world: { ...readWorld(undefined), maps: [hall], tabletop } },
})

/** One of them lies in the middle. */
const [columns, rows] = [11, 7]

/** Which squares of a picture are covered. Runs in the page. */
async function coveredSquares([selector, isCover, across, down]: readonly [string, boolean, number, number]) {
  const shown = document.querySelector<HTMLImageElement | HTMLCanvasElement>(selector)
  if (!shown) return 'nothing there'
  if (shown instanceof HTMLImageElement) await shown.decode()
  // Whatever its own size, the picture is stretched to 20 pixels per square, and each square is
  // judged by one pixel in its middle. Square 2, 2 is read at 50, 50.
  const brush = new OffscreenCanvas(across * 20, down * 20).getContext('2d')
  brush?.drawImage(shown, 0, 0, across * 20, down * 20)
  const isPainted = (x: number, y: number) => (brush?.getImageData(x * 20 + 10, y * 20 + 10, 1, 1).data[3] ?? 0) > 128
  // Squares are listed row by row and each pair turns into text such as '2,2'. The expected lists
  // must keep that order, since the texts are compared as a whole.
  return Array.from({ length: across * down }, (_, square) => [square % across, Math.floor(square / across)] as const)
    .filter(([x, y]) => isPainted(x, y) === isCover)
    .join(' ')
}
/**
 * The function is sent to the page as text and can't see this module, so the numbers of columns
 * and rows travel with it.
 */
const coverOf = (page: Page, selector: string, isCover = false) =>
  page.evaluate(coveredSquares, [selector, isCover, columns, rows] as const)

test('after the smallest gesture of each tool, the DM’s map, a player’s phone and the table’s screen cover the same', async () => {
  const account = await createDmAccount(stage().site, 'hall@example.org')
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: found, expectedFault: /status of 409/ })
  await startRoom(dm)
  const player = await joinRoom(await readLink(dm), 'Ada', onPhone)
  await goTo(player, '/maps?map=hall')
  await goTo(dm, '/maps?map=hall')
  await dm.getByRole('button', { name: 'Map settings' }).click()
  await dm.getByRole('button', { name: 'Player display', exact: true }).click()
  const dialog = dm.getByRole('dialog', { name: 'Player display' })
  await dialog.getByLabel('Display map').selectOption({ label: 'Hall' })
  // The listening starts before the press, or a tab that opens quickly would be missed.
  const opened = dm.context().waitForEvent('page')
  await dialog.getByRole('button', { name: 'Open player tab' }).click()
  const display = await opened
  await dialog.getByRole('button', { name: 'Show display' }).click()
  await display.getByRole('region', { name: 'Player map: Hall' }).waitFor()
  await dialog.getByRole('button', { name: 'Close' }).click()
  await dm.getByRole('button', { name: 'Close settings' }).click()

  const map = dm.getByRole('application')
  // The map is measured once, after the settings have closed. The taps rely on it staying where it
  // is.
  const { x = 0, y = 0, width = 0, height = 0 } = (await dm.locator('.map-layer').boundingBox()) ?? {}
  const tap = (column: number, row: number, options: object = {}) =>
    dm.mouse.click(x + ((column + 0.5) / columns) * width, y + ((row + 0.5) / rows) * height, options)
  const press = (name: string) => dm.getByRole('button', { name, exact: true }).click()
  const all = Array.from(
    { length: columns * rows },
    (_, square) => `${square % columns},${Math.floor(square / columns)}`,
  )
  const expectCovered = async (squares: readonly string[]) => {
    const covered = squares.join(' ')
    await expect.poll(() => coverOf(dm, 'canvas.map-fog', true)).toBe(covered)
    await expect.poll(() => coverOf(player, '.map-art img')).toBe(covered)
    await expect.poll(() => coverOf(display, '.tv-plane img')).toBe(covered)
  }
  // Filtering the full list keeps its order, whatever order the open squares are named in.
  const except = (...open: string[]) => all.filter((square) => !open.includes(square))

  await press('Fog brush')
  await press('Conceal')
  await tap(2, 2)
  await expectCovered(['2,2'])
  await press('Reveal')
  await tap(2, 2)
  await expectCovered([])
  await dm.getByText('Whole map').click()
  await press('Conceal all')
  await tap(3, 1)
  await expectCovered(except('3,1'))
  // With keys there is no pointer, and Enter uses the brush on the middle of the map, which opens
  // 5,3.
  await map.focus()
  await dm.keyboard.press('Enter')
  await expectCovered(except('3,1', '5,3'))
  await press('Fog rectangle')
  // A click without a drag spans no rectangle. It brings a hint and uncovers nothing: 4,5 is still
  // covered in the last check.
  await tap(4, 5)
  await dm.getByText('Drag from one corner of the area to the other.').waitFor()
  await press('Select / move')
  await tap(1, 4, { button: 'right' })
  await dm.getByRole('menuitem', { name: 'Reveal around here' }).click()
  await expectCovered(except('3,1', '5,3', '1,4'))
})
