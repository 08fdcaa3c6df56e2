/*
 * Follows a DM's changes on a phone through to a player's page in the same room: a map gets a new
 * picture and is shared, then a quest's area is moved by touch and by a held key. Changes are
 * judged by what the player sees, so they have to be saved and passed on, not just drawn. The map
 * starts out invisible, so sharing it comes before the player looks for it.
 */
import { expect, test } from 'vitest'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse, quest } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { photographed } from './photographed.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, travel } from './travel.ts'

const vale = mapRecordSchema.parse({
  id: 'vale',
  name: 'The Vale',
  image:
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  locationId: null,
  visible: false,
  anchors: [],
  markers: [],
})

/**
 * The place and radius are fractions of the picture, so they still fit when the single pixel is
 * replaced by a larger image.
 */
const area = { id: 'woods', mapId: 'vale', x: 0.2, y: 0.5, r: 0.1, label: 'Somewhere in the woods' }
const found = campaign({
  purses: [purse()],
  journal: {
    world: { ...readWorld(undefined), maps: [vale] },
    quests: { quests: [quest({ id: 'horse', title: 'The lost horse', audience: { kind: 'party' }, areas: [area] })] },
  },
})

test('players see a map down to its last detail, and where a quest is that the DM moves with a finger and with a held key', async () => {
  const account = await createDmAccount(stage().site, 'map-quests@example.org')
  const { page: dm } = await travel('/share', { asDm: true, account, ...onPhone, campaign: found })
  await startRoom(dm)
  const link = await readLink(dm)
  await goTo(dm, '/maps?map=vale')
  await dm.getByRole('button', { name: 'Map settings' }).click()
  await dm.getByRole('button', { name: 'Edit map & anchors' }).click()
  const editor = dm.getByRole('dialog', { name: 'Map editor' })
  const picture = { name: 'vale.png', mimeType: 'image/png', buffer: await photographed(dm, ['The Vale']) }
  await editor.getByLabel('Map artwork or video').setInputFiles(picture)
  await editor.getByText('Map image ready.').waitFor()
  await editor.getByLabel('Share this map image with players').check()
  await editor.getByRole('button', { name: 'Save map' }).click()
  await editor.waitFor({ state: 'detached' })

  const player = await joinRoom(link, 'Ana', onPhone)
  await player.getByRole('link', { name: 'Maps' }).tap()
  const full = player.getByRole('main').locator('img[src^="blob:"]')
  // The callback gets a plain Element, whose type lacks these two properties. They give the file's
  // own size and not its room on the page; the picture the map started with would give 1 and 1.
  const sizeOf = (image: Element) => [Reflect.get(image, 'naturalWidth'), Reflect.get(image, 'naturalHeight')]
  await expect.poll(() => full.evaluate(sizeOf)).toEqual([900, 140])
  await expect.poll(() => findBarriers(player)).toEqual([])
  await goTo(player, '/maps?quest=horse')
  const seen = player.getByRole('button', { name: 'Quest area: The lost horse · Somewhere in the woods' })
  await seen.waitFor()
  await player.getByRole('dialog', { name: 'Quests' }).waitFor()
  await expect.poll(() => findBarriers(player)).toEqual([])
  const first = (await seen.boundingBox())?.x ?? 0
  // The player sees the area but must get no handles to change it.
  await expect.poll(() => player.getByRole('button', { name: /^(Move|Resize) area/ }).count()).toBe(0)

  await goTo(dm, '/maps?quest=horse')
  const handle = dm.getByRole('button', { name: /^Move area/ })
  await dm.getByRole('button', { name: 'Add radius area' }).waitFor()
  await expect.poll(() => findBarriers(dm)).toEqual([])
  const { x = 0, y = 0, width = 0 } = (await handle.boundingBox()) ?? {}
  const [left, top] = [x + width / 2, y + width / 2]
  const devtools = await dm.context().newCDPSession(dm)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints })
  await touch('touchStart', { x: left, y: top })
  for (const way of [10, 25, 40]) await touch('touchMove', { x: left + way, y: top })
  await touch('touchEnd')
  // A precision of -1 accepts a difference of less than 5 pixels from x + 40.
  await expect.poll(async () => (await handle.boundingBox())?.x).toBeCloseTo(x + 40, -1)
  const placeSeen = async () => (await seen.boundingBox())?.x ?? 0
  await expect.poll(placeSeen).toBeGreaterThan(first + 10)

  // The key repeats for two seconds, as it does when it is held.
  let saves = 0
  // The drag's own save has already reached the player by now, so it isn't counted here.
  dm.on('request', (request) => {
    if (request.postData()?.includes('quest-save')) saves += 1
  })
  const second = await placeSeen()
  await handle.focus()
  for (let press = 0; press < 40; press += 1) {
    // Pressed again without a release, a key counts as repeating in Playwright. Forty presses with
    // 50 milliseconds between them make up the two seconds.
    await dm.keyboard.down('ArrowRight')
    await dm.waitForTimeout(50)
  }
  // Nothing may be saved while the key is held, or a single long press would send a whole series
  // of saves.
  expect(saves).toBe(0)
  await dm.keyboard.up('ArrowRight')
  await expect.poll(placeSeen).toBeGreaterThan(second + 100)
  // Counted after the player has seen the move, so the request has gone out by then: one save
  // covers all forty steps.
  expect(saves).toBe(1)
})
