/*
 * Tests the screen that players look at, from both of its ends. In the first test a DM's window
 * drives it, and the display must follow that window as it shows, pauses, covers, reloads and
 * closes; the order matters, as each wait relies on the state that the step before left behind. In
 * the second there is no DM's window: the display page gets its frames from the test over a
 * broadcast channel, so that a long fight can be laid out at several sizes.
 */
import { expect, test } from 'vitest'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { findBarriers } from './find-barriers.ts'
import { handToPlayer, takeBack } from './hand-device.ts'
import { goTo, travel, wide } from './travel.ts'

const token = { kind: 'other', row: 4, visibility: 'party' } as const
/**
 * Tokens and templates come in pairs, one for the party and one for the DM, so each check on the
 * display has something that must appear and something that must not.
 */
const bridge = mapRecordSchema.parse({
  id: 'bridge',
  name: 'Bridge',
  image:
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  grid: { columns: 8, rows: 8, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 },
  tokens: [
    { ...token, id: 'guard', label: 'Guard', column: 5 },
    { ...token, id: 'troll', label: 'Troll', column: 2, visibility: 'dm' },
  ],
  tabletop: {
    templates: (['party', 'dm'] as const).map((visibility) => ({
      id: visibility,
      kind: 'circle',
      origin: { x: 0.5, y: 0.5 },
      distanceFeet: 10,
      visibility,
    })),
  },
})
/**
 * Has no tokens, so the display can be told apart from the bridge by more than its name.
 */
const cellar = { ...bridge, id: 'cellar', name: 'Cellar', tokens: [] }
const tabletop = { tvEnabled: true, activeMapId: null, playerBrowsing: true, camera: null }
const found = campaign({
  purses: [purse()],
  journal: { world: { ...readWorld(undefined), maps: [bridge, cellar], tabletop } },
})

test('the table’s own screen shows what players may see, for as long as the DM’s window is there', async () => {
  const { page, openWindow } = await travel('/party', { asDm: true, campaign: found })
  await page.getByRole('button', { name: 'Player display' }).click()
  const dialog = page.getByRole('dialog', { name: 'Player display' })
  await dialog.getByLabel('Display map').selectOption({ label: 'Bridge' })
  // The wait begins before the click and is awaited after it, or the new tab could open unnoticed.
  const opened = page.context().waitForEvent('page')
  await dialog.getByRole('button', { name: 'Open player tab' }).click()
  const tv = await opened
  await tv.getByText('Display paused').waitFor()
  await dialog.getByText('Display blanked').waitFor()
  await dialog.getByRole('button', { name: 'Show display' }).click()
  await tv.getByRole('region', { name: 'Player map: Bridge' }).getByText('Guard').waitFor()
  await dialog.getByText('Player display connected').waitFor()
  // Guard has been seen by now, so the map is drawn and a missing Troll isn't just a matter of
  // time.
  await expect.poll(() => tv.locator('body').innerText()).not.toContain('Troll')
  // Of the two circles, the DM's must be left out.
  await expect.poll(() => tv.locator('.tv-areas .map-area').count()).toBe(1)
  expect([await findBarriers(page), await findBarriers(tv)]).toEqual([[], []])
  // It has nothing of the campaign but the picture, nor a way into the room.
  await expect.poll(() => tv.evaluate(() => [window.opener, sessionStorage.length])).toEqual([null, 0])

  // The display keeps nothing in its session storage, so after a reload the picture has to come
  // from the DM's window again.
  await tv.reload()
  await tv.getByText('Guard').waitFor()

  await dialog.getByRole('button', { name: 'Close' }).click()
  // While the DM looks at a player's view, the table waits.
  await page.getByRole('button', { name: 'Preview as player' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Ana' }).click()
  await tv.getByText('Display paused').waitFor()
  await page.getByRole('button', { name: 'Stop preview' }).click()
  await tv.getByText('Guard').waitFor()
  // So it does while a player has the device.
  await handToPlayer(page)
  await tv.getByText('Display paused').waitFor()
  await takeBack(page)
  await tv.getByText('Guard').waitFor()

  // Who opens the controls while they prepare the next room leaves the table what it looks at.
  await goTo(page, '/maps?map=cellar&plan=display')
  await page.getByRole('button', { name: 'Player display', exact: true }).click()
  await dialog.getByText('Player display connected').waitFor()
  // The page stands on the cellar, yet the controls must still name the map that the table has.
  await expect.poll(() => dialog.getByLabel('Display map').inputValue()).toBe('bridge')
  await dialog.getByRole('button', { name: 'Show Cellar instead' }).click()
  await tv.getByRole('region', { name: 'Player map: Cellar' }).waitFor()
  await dialog.getByLabel('Display map').selectOption({ label: 'Bridge' })
  await dialog.getByRole('button', { name: 'Close' }).click()

  // What the DM covers is drawn in the DM's window, for there is no room that could send it.
  await goTo(page, '/maps?map=bridge')
  await page.getByRole('button', { name: 'Fog brush', exact: true }).click()
  await page.getByText('Whole map').click()
  // Shrinks the whole picture into one pixel and reads its alpha, the fourth value: 0 means that
  // nothing of it is visible. The picture is decoded first, as one that hasn't loaded yet would
  // draw nothing and pass for covered.
  const isSeen = () =>
    tv.locator('.tv-plane img').evaluate(async (picture: HTMLImageElement) => {
      await picture.decode()
      const brush = new OffscreenCanvas(1, 1).getContext('2d')
      brush?.drawImage(picture, 0, 0, 1, 1)
      return brush?.getImageData(0, 0, 1, 1).data[3] !== 0
    })
  // Concealing comes first because the map starts open; revealing it at once would change nothing
  // and prove nothing.
  for (const [action, isOpen] of [
    ['Conceal all', false],
    ['Reveal all', true],
  ] as const) {
    // Undoing the concealment would open the map as well, so it asks first. Cancelling leaves it
    // covered, and the reveal that follows still has something to do.
    if (isOpen) {
      // The way back would show everything, too.
      await page.keyboard.press('Control+z')
      await page.getByRole('button', { name: 'Cancel', exact: true }).click()
    }
    await page.getByRole('button', { name: action }).click()
    if (isOpen) await page.getByRole('button', { name: 'Show the whole map' }).click()
    await expect.poll(isSeen).toBe(isOpen)
    // The token goes and returns with the picture: false becomes 0 and true becomes 1 match.
    await expect.poll(() => tv.getByText('Guard').count()).toBe(Number(isOpen))
  }

  // It is found again, and blank: nobody knows what the DM does next.
  await page.reload()
  await tv.getByText('Display paused').waitFor()
  await goTo(page, '/party')
  await page.getByRole('button', { name: 'Player display' }).click()
  await dialog.getByLabel('Display map').selectOption({ label: 'Bridge' })
  await dialog.getByRole('button', { name: 'Show display' }).click()
  await tv.getByText('Guard').waitFor()
  const second = await openWindow('/party')
  await second.getByRole('button', { name: 'Player display' }).click()
  // The first window is still driving the display, so the second is told so and gets no hold on
  // it.
  await second.getByText('Another window of yours drives a player display').waitFor()
  await second.close()
  // Closes without running beforeunload handlers, so no question can hold the window back.
  await page.close({ runBeforeUnload: false })
  await tv.getByText('Waiting for the DM').waitFor()
  // The television may stay open until next week.
  const next = await openWindow('/party')
  // Opening the controls is enough for the display to be found again; it turns from waiting to
  // paused until the DM chooses to show something.
  await next.getByRole('button', { name: 'Player display' }).click()
  await tv.getByText('Display paused').waitFor()

  // No window of the DM's gave out this name, so the page explains how a display is opened.
  const strange = await openWindow('/player-display#nobody')
  await strange.getByText('Open a player display from your DM’s Coinreckoner window.').waitFor()
})

test('the table sees the round, whose turn it is and who is next, whatever size its screen takes on', async () => {
  const { page: tv } = await travel('/player-display#f3a5c2d0-0000-4000-8000-000000000000')
  const wolf = { initiative: null, hp: null, maxHp: null, conditions: '' }
  // Index 13 is the active one, so it is the turn of Wolf 14, and Wolf 15 is next. Both are far
  // down a list of 24, where a small screen would cut them off.
  const combatants = Array.from({ length: 24 }, (_, index) => ({
    ...wolf,
    name: `Wolf ${index + 1}`,
    active: index === 13,
  }))
  const camera = { rotation: 0, zoom: 100, panX: 0, panY: 0, tilePixels: 0 }
  const encounter = { round: 3, status: 'active', combatants }
  const frame = { version: 1, paused: false, camera, map: null, encounter, loot: null }
  const show = (shown: object) =>
    tv.evaluate((next) => {
      // A message reaches other channel objects of the same name, even in the same page, so the
      // page can play the DM's window to itself. The name ends in the id from the address.
      const line = new BroadcastChannel(`coinreckon.player-display.${location.hash.slice(1)}`)
      // A channel doesn't keep messages for later listeners, so the frame is sent again every half
      // second.
      setInterval(() => line.postMessage(next), 500)
    }, shown)
  await show(frame)
  // Both edges must lie within the window's height; a line cut off at the bottom doesn't count as
  // seen.
  const isSeen = (text: string) =>
    tv.getByText(text).evaluate((element) => {
      const { top, bottom } = element.getBoundingClientRect()
      return top >= 0 && bottom <= window.innerHeight
    })
  // The same page goes through all three sizes, the largest in the middle, so the layout has to
  // grow and then shrink back again.
  for (const viewport of [wide, { width: 3840, height: 2160 }, { width: 1280, height: 720 }]) {
    await tv.setViewportSize(viewport)
    await expect.poll(() => Promise.all(['Round 3', 'Wolf 14', 'Wolf 15'].map(isSeen))).toEqual([true, true, true])
  }
  // What they won stands below them all.
  await tv.reload()
  // The reload before this also ended the old interval; otherwise the two frames would take turns
  // on the screen.
  await show({
    ...frame,
    encounter: { round: 3, status: 'awarded', combatants: combatants.map((each) => ({ ...each, active: false })) },
    loot: { receiptId: 'won', text: '', items: [{ name: 'Wolf pelt', quantity: 24 }] },
  })
  await expect.poll(() => isSeen('24 × Wolf pelt')).toBe(true)
})
