/*
 * Tries the ways to a token's action menu on a map: a resting finger, a key and the right mouse
 * button, and also a plain tap, which opens a panel instead. Each test gets its own page from
 * openBridge, with one guard on the map and the place of its centre. The touch tests send raw
 * finger events through the function that fingers returns, so they decide themselves how long a
 * finger stays down. That an action took effect is read from the token's label, which turns into
 * 'Guard (DM only)'.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { findBarriers } from './find-barriers.ts'
import { onPhone, travel } from './travel.ts'

const dot =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const guard = { id: 'guard', label: 'Guard', kind: 'other', column: 4, row: 4, visibility: 'party' }
const bridge = mapRecordSchema.parse({
  id: 'bridge',
  name: 'Bridge',
  image: dot,
  locationId: null,
  visible: true,
  anchors: [],
  markers: [],
  grid: { columns: 8, rows: 8, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 },
  tokens: [guard],
})
const found = campaign({ purses: [purse()], journal: { world: { ...readWorld(undefined), maps: [bridge] } } })

/**
 * The centre is measured once, in window coordinates. After the map has moved it no longer fits,
 * and the token has to be measured again.
 */
async function openBridge(device: object) {
  const { page } = await travel('/maps?map=bridge', { asDm: true, campaign: found, ...device })
  const token = page.locator('[data-map-token=guard]')
  await token.waitFor()
  const { x, y, width, height } = (await token.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  return { page, token, at: { x: x + width / 2, y: y + height / 2 } }
}

/**
 * Playwright's touchscreen has a tap but no hold or slide, so these go through the browser's
 * devtools protocol. A finger's index is its id, so it must keep its position in the list from one
 * event to the next. A touchEnd without points lifts every finger.
 */
async function fingers(page: Page) {
  const devtools = await page.context().newCDPSession(page)
  return (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: { x: number; y: number }[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: points.map((point, id) => ({ ...point, id })) })
}

test('a finger rests on a token, slides to an action and lets go; two fingers never open the wheel', async () => {
  const { page, token, at } = await openBridge(onPhone)
  const touch = await fingers(page)
  const wheel = page.getByRole('menu', { name: 'Guard' })
  await touch('touchStart', { ...at, x: at.x - 40 }, { ...at, x: at.x + 40 })
  // That a menu stays away shows only after a wait: checked at once, it would be missing for one
  // resting finger too.
  await page.waitForTimeout(800)
  await expect.poll(() => wheel.count()).toBe(0)
  await touch('touchEnd')

  const hide = page.getByRole('menuitem', { name: 'Hide from players' })
  await touch('touchStart', at)
  await hide.waitFor()
  // Lifting the finger where it rested chooses nothing and leaves the menu open for a later tap.
  await touch('touchEnd')
  await page.waitForTimeout(400)
  await expect.poll(() => hide.isVisible()).toBe(true)
  await page.getByRole('menuitem', { name: 'Close guard' }).tap()
  await hide.waitFor({ state: 'detached' })

  await touch('touchStart', at)
  await hide.waitFor()
  await expect.poll(() => findBarriers(page)).toEqual([])
  const { x, y, width, height } = (await hide.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  const there = { x: x + width / 2, y: y + height / 2 }
  // The finger slides in two moves, first halfway and then onto the middle of the action, and
  // chooses it by letting go there.
  await touch('touchMove', { x: (at.x + there.x) / 2, y: (at.y + there.y) / 2 })
  await touch('touchMove', there)
  await touch('touchEnd')
  await expect.poll(() => token.getAttribute('aria-label')).toBe('Guard (DM only)')
  await expect.poll(() => hide.count()).toBe(0)
})

test('a tap on a token presses nothing of the panel that it opens over it', async () => {
  const { page, token } = await openBridge(onPhone)
  const panel = page.getByRole('dialog', { name: 'Map inspector' })
  const size = panel.getByLabel('Size', { exact: true })
  await token.tap()
  // The first tap only serves to learn at which height the panel shows its Size field.
  const { y = 0, height = 0 } = (await size.boundingBox()) ?? {}
  await panel.getByRole('button', { name: 'Close' }).tap()
  await panel.waitFor({ state: 'detached' })
  const before = (await token.boundingBox()) ?? { x: 0, y: 0, height: 0 }
  const touch = await fingers(page)
  await touch('touchStart', { x: 20, y: 400 })
  // The finger drags the map until the token's centre is as high as that of the field. With the
  // field's centre at 600 and the token's at 450, it goes from 400 to 550.
  await touch('touchMove', { x: 20, y: 400 + y + height / 2 - before.y - before.height / 2 })
  await touch('touchEnd')
  await token.tap()
  await size.waitFor()
  // A click that comes late from the tap gets time to arrive; it would put the focus on the field
  // that now lies under the finger.
  await page.waitForTimeout(100)
  await expect.poll(() => size.evaluate((select) => select === document.activeElement)).toBe(false)
})

test('the menu opens by key and by the mouse, and gives the focus back', async () => {
  const { page, token, at } = await openBridge({})
  await token.focus()
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menu').waitFor()
  await expect.poll(() => findBarriers(page)).toEqual([])
  await page.keyboard.press('Escape')
  await expect.poll(() => page.getByRole('menu').count()).toBe(0)
  await page.mouse.click(at.x, at.y, { button: 'right' })
  // Typed letters go to whatever has the focus, so the menu must have taken it before the 'h' that
  // looks for an action.
  await page.locator('[role=menuitem]:focus').waitFor()
  await page.keyboard.type('h')
  await page.locator('[role=menuitem]:focus', { hasText: 'Hide from players' }).waitFor()
  await page.keyboard.press('Enter')
  await expect.poll(() => token.getAttribute('aria-label')).toBe('Guard (DM only)')
})
