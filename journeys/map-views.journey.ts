/*
 * Checks on a hall of three plainly coloured rooms that each player's picture shows just the rooms
 * their character can see. The DM's page draws the hall and opens a campaign that contains it, and
 * two players join with listeners already running on their browsers. The door is shut at first; a
 * direct call to the server opens it, and the colours in both pictures are read again. At the end
 * all that the listeners heard is searched for traces of the full picture.
 */
import type { BrowserContext, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { callServer } from '#contract/call-server.ts'
import { randomId } from '#contract/cryptography.ts'
import { createMapAssetBundle, mapMediaRef } from '#contract/maps/map-asset.ts'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { createDmAccount, skipOpening } from './dm-account.ts'
import { readLink } from './host-campaign.ts'
import { openCampaign } from './open-campaign.ts'
import { stage } from './stage.ts'
import { blank, goTo, travel } from './travel.ts'

/** Each look takes a picture. */
const soon = { interval: 300 }

/** Three rooms side by side: green, red and blue. */
async function drawHall(page: Page) {
  // The order of the sizes matters: 3 gives the full picture of 900 by 300, and 1 the preview of
  // 300 by 100. Both share one drawing, with each room a square of 100 times the size.
  const [picture = '', preview = ''] = await page.evaluate(() =>
    [3, 1].map((size) => {
      const canvas = document.createElement('canvas')
      Object.assign(canvas, { width: 300 * size, height: 100 * size })
      const brush = canvas.getContext('2d')
      for (const [room, color] of ['#0f0', '#f00', '#00f'].entries()) {
        if (brush) brush.fillStyle = color
        brush?.fillRect(room * 100 * size, 0, 100 * size, 100 * size)
      }
      return canvas.toDataURL(size === 1 ? 'image/webp' : 'image/png')
    }),
  )
  const file = await (await fetch(picture)).blob()
  // These measures describe the larger canvas and have to change along with the size 3 above.
  return createMapAssetBundle(file, { width: 900, height: 300, preview })
}

/**
 * Both ends share one x, so these walls are upright. Positions are fractions of the map: the door
 * at 1/3 from 0.2 to 0.8 fills the gap between the pieces above and below it.
 */
const wall = (id: string, x: number, [top, bottom]: [number, number], fields = {}) => {
  return { id, a: { x, y: top }, b: { x, y: bottom }, ...fields }
}

/** A door leads from the green room to the red one. */
const scene = (open: boolean) => ({
  vision: 'individual',
  walls: [
    wall('above', 1 / 3, [0, 0.2]),
    wall('door', 1 / 3, [0.2, 0.8], { kind: 'door', open }),
    wall('below', 1 / 3, [0.8, 1]),
    wall('solid', 2 / 3, [0, 1]),
  ],
})

/**
 * Each room is five columns wide, so column 2 puts Ana in the green room and column 12 puts Ben in
 * the blue one.
 */
const hero = (id: string, column: number) => {
  return { id: `${id}-token`, label: id, kind: 'character', entityId: id, column, row: 2, visibility: 'party' }
}

/** All that the server sends to somebody's browser. */
function listen(context: BrowserContext): string[] {
  // The list is handed out empty and fills as bodies arrive, so whoever holds it sees later
  // answers too. Listening on the context covers all its pages, and an answer without a readable
  // body is left out.
  const heard: string[] = []
  context.on('response', (response) => {
    response.text().then(
      (text) => heard.push(response.url(), text),
      () => {},
    )
  })
  return heard
}

/** The colours in the middle of the three rooms, as the map's picture shows them. */
function roomsSeen(page: Page): Promise<string> {
  return page.evaluate(() => {
    const picture = Array.from(document.querySelectorAll<HTMLImageElement>('.map-art img')).at(-1)
    const brush = document.createElement('canvas').getContext('2d')
    // An empty text matches no expectation, so polling goes on until there is a picture.
    if (!picture || !brush) return ''
    // Drawn at 300 by 100 whatever its real size, which puts the middles of the rooms at 50, 150
    // and 250.
    brush.drawImage(picture, 0, 0, 300, 100)
    return [50, 150, 250]
      .map((x) => {
        const [red = 0, green = 0, blue = 0] = brush.getImageData(x, 50, 1, 1).data
        // A covered room gives low or transparent values, and none of them passes 200, so it
        // counts as 'dark'.
        return red > 200 ? 'red' : green > 200 ? 'green' : blue > 200 ? 'blue' : 'dark'
      })
      .join(' ')
  })
}

test('a door opens, and who stands before it sees the room behind', async () => {
  const site = stage().site
  const account = await createDmAccount(site, 'lamplighter@example.org')
  const { page: dm } = await travel('/settings', { asDm: true, account })
  const original = await drawHall(dm)
  const { manifest, parts } = original
  // The record itself carries the small preview as its image and refers to the full picture
  // through 'media'. The door starts shut.
  const hall = mapRecordSchema.parse({
    id: 'hall',
    name: 'Hall',
    image: manifest.preview,
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    grid: { columns: 15, rows: 5 },
    tokens: [hero('ana', 2), hero('ben', 12)],
    tabletop: { ...scene(false), media: mapMediaRef(manifest) },
  })
  const found = campaign({
    purses: [purse({ id: 'ana', name: 'Ana' }), purse({ id: 'ben', name: 'Ben' })],
    journal: { world: { ...readWorld(undefined), maps: [hall] } },
  })
  // The picture's parts travel beside the campaign, because the map's record holds no more than a
  // reference to them.
  await openCampaign(dm, { ...found, mapAssets: [original] })
  await goTo(dm, '/share')
  await dm.getByRole('button', { name: 'Start a room' }).click()
  await dm.getByText('Everyone can make changes.').waitFor()
  const link = await readLink(dm)

  const sitDown = async (name: string) => {
    // The listener must be there before the link is opened, or the first answers would escape the
    // search at the end.
    const { page } = await travel(blank, { before: skipOpening })
    const heard = listen(page.context())
    await page.goto(link)
    await page.getByRole('radio', { name }).check()
    await page.getByLabel('Your name').fill(`${name}’s player`)
    await page.getByRole('button', { name: 'Join room' }).click()
    await page.getByText(`You're playing ${name}`).waitFor()
    await page.goto('/maps?map=hall')
    return { page, heard }
  }
  const [ana, ben] = [await sitDown('Ana'), await sitDown('Ben')]
  // With the door shut, each sees their own room and nothing of the middle one.
  await expect.poll(() => roomsSeen(ana.page), soon).toBe('green dark dark')
  await expect.poll(() => roomsSeen(ben.page), soon).toBe('dark dark blue')

  // Reads the seat that the DM's browser stored when the room started, so that the call below acts
  // with the DM's rights.
  const { code, token } = await dm.evaluate(() => {
    const [key = ''] = Object.keys(localStorage).filter((each) => each.startsWith('velto.cloud.v2.'))
    return JSON.parse(localStorage.getItem(key) ?? '{}') as { code: string; token: string }
  })
  const settings = tabletopSettingsSchema.parse({ ...hall.tabletop, ...scene(true) })
  // 'before' is the state that the campaign was opened with. That holds as long as nothing else in
  // the test changes the hall's settings first.
  const open = { id: 'open', kind: 'map-tabletop', mapId: 'hall', before: hall.tabletop ?? null, settings }
  const batch = { code, token, tabletopProtocol, batchId: randomId(), commands: [open] }
  await callServer('submitCloudBatch', batch, (path, init) => fetch(`${site}${path as string}`, init))
  // Ana gains the red room but not the blue one, since the wall at 2/3 has no door. For the same
  // reason nothing changes for Ben.
  await expect.poll(() => roomsSeen(ana.page), soon).toBe('green red dark')
  await expect.poll(() => roomsSeen(ben.page), soon).toBe('dark dark blue')

  // Covers the picture's hash and id, the end of the preview and a stretch from inside the first
  // part, so that a leak of either size or of a mere reference is noticed.
  const secrets = [manifest.sha256, manifest.id, manifest.preview.slice(-60), parts[0]?.base64.slice(100, 160)]
  for (const { heard } of [ana, ben]) {
    // The map's name must have been heard, which proves that the listener caught the room's data
    // and that the empty result below means something.
    expect(heard.some((text) => text.includes('Hall'))).toBe(true)
    expect(secrets.filter((secret = '') => heard.some((text) => text.includes(secret)))).toEqual([])
  }
})
