/*
 * Builds a crowded map, opens it in a browser and measures the script time of a frame for one
 * gesture after another. Each gesture presses or touches first, lets perFrame repeat its movement,
 * and lets go afterwards, so that the next one starts with nothing held. All share one page, one
 * DevTools session and the middle of the map as a starting point. The order matters, since keys
 * pressed and zoom reached in one gesture stay for the next.
 */
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign } from '#model/testing/campaign.ts'
import { drawLargePicture, openCampaignPage } from './campaign-page.ts'
import { clockOn, middleTime, reportTime } from './measure.ts'

/** A full map on a slow phone: what the page's own script takes of each frame while a finger moves. */

const list = <T>(length: number, make: (index: number) => T) => Array.from({ length }, (_, index) => make(index))
/**
 * Places things in rows of twenty, as shares of the map's width and height: index 47 gives x 0.35
 * and y 0.125, and 299, the last one used, x 0.95 and y 0.875.
 */
const at = (index: number) => ({ x: (index % 20) / 20, y: Math.floor(index / 20) / 16 })

/**
 * Parsing makes a map that breaks the schema fail here rather than in the page. The tokens stay
 * within the grid of 60: Guard 99 stands at column 40, row 22, and the last one at column 40, row
 * 47. Every seventh stroke of the fog, from the first on, doesn't reveal. A stroke reaches 0.063
 * to the right, so those of the last column would pass the edge at 1 and are held there.
 */
const battle = (image: string) =>
  mapRecordSchema.parse({
    id: 'battle',
    name: 'Battle',
    image,
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    grid: { columns: 60, rows: 60 },
    tokens: list(200, (index) => ({
      id: `token-${index}`,
      label: `Guard ${index}`,
      kind: 'other',
      column: 2 + (index % 20) * 2,
      row: 2 + Math.floor(index / 20) * 5,
      visibility: 'party',
    })),
    tabletop: {
      walls: list(300, (index) => ({
        id: `wall-${index}`,
        a: at(index),
        b: { x: at(index).x + 0.03, y: at(index).y },
      })),
      fog: {
        enabled: true,
        shapes: list(300, (index) => ({
          id: `stroke-${index}`,
          kind: 'brush',
          reveal: index % 7 > 0,
          radius: 0.03,
          points: list(20, (step) => ({ x: Math.min(1, at(index).x + step / 300), y: at(index).y })),
        })),
      },
    },
  })

const image = await drawLargePicture()

const page = await openCampaignPage(
  campaign({ journal: { world: { ...readWorld(undefined), maps: [battle(image)] } } }),
)
await page.goto('/maps?map=battle')
const map = page.getByLabel('Interactive campaign map')
await page.getByRole('button', { name: 'Guard 99', exact: true }).waitFor({ timeout: 60_000 })
await page.waitForTimeout(1500)
const box = (await map.boundingBox()) ?? { x: 0, y: 0, width: 800, height: 600 }
const [left, top] = [box.x + box.width / 2, box.y + box.height / 2]

const devtools = await page.context().newCDPSession(page)
await devtools.send('Performance.enable')

async function scriptTime(): Promise<number> {
  const { metrics } = await devtools.send('Performance.getMetrics')
  // The browser counts seconds from the start on, so only the difference of two readings tells
  // anything. Were the metric missing, NaN would come out at the end, which is below no limit and
  // so fails the run.
  return 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? Number.NaN)
}

/**
 * Script for each of a movement's frames; one event comes in each of them. The page isn't slowed down: whatever waits for
 * the map to rest would begin between two frames. A slow phone takes four times as long.
 */
async function perFrame(what: string, move: (step: number) => Promise<unknown>) {
  const frames = 60
  await move(0)
  const time = await middleTime(3, async (round) => {
    let time = 0
    // What the map makes exact again once it rests isn't meant.
    await page.waitForTimeout(300)
    // Only the slowness is taken from this clock. Its time would also hold the waiting for frames
    // and the messages to the browser.
    const { slowness } = await clockOn(page, async () => {
      const before = await scriptTime()
      for (let frame = 1; frame <= frames; frame += 1) {
        // Goes on where the last round stopped: steps 1 to 60 in the first, 61 to 119 and then 0
        // in the second.
        await move((round * frames + frame) % 120)
        // Waits for the next frame to begin, so that movements don't pile up in one.
        await page.evaluate(() => new Promise(requestAnimationFrame))
      }
      // For example, 30 ms of script in 60 frames are 0.5 ms each, and 2 ms on the slow phone.
      time = (4 * ((await scriptTime()) - before)) / frames
    })
    return { time, wait: 0, slowness }
  })
  reportTime(`${what}, script a frame`, time, 4)
}

/** What the measuring itself takes. */
await perFrame('nothing moves', async () => {})

const mouse = page.mouse
await mouse.move(left, top)
await page.keyboard.press('v')
await mouse.down()
// The button stays down for all rounds. The pointer goes up to 177 pixels to the right and then
// jumps back.
await perFrame('the map is moved', (step) => mouse.move(left + (step % 60) * 3, top + (step % 40) * 3))
await mouse.up()

const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', apart: number) =>
  devtools.send('Input.dispatchTouchEvent', {
    type,
    touchPoints: type === 'touchEnd' ? [] : [-1, 1].map((side, id) => ({ x: left + side * apart, y: top, id })),
  })
await touch('touchStart', 60)
// The fingers come together and part again: each is 180 pixels from the middle at step 0, 60 at
// step 60 and 178 at step 119.
await perFrame('two fingers zoom', (step) => touch('touchMove', 60 + Math.abs(60 - step) * 2))
await touch('touchEnd', 0)

await page.keyboard.press('s')
await page.getByRole('button', { name: 'Fit map' }).click()
await page.waitForTimeout(500)
/**
 * Looked up only after the map has been fitted again, as the gestures before have moved and zoomed
 * it.
 */
const token = await page.getByRole('button', { name: 'Guard 99', exact: true }).boundingBox()
const [x, y] = [(token?.x ?? 0) + 20, (token?.y ?? 0) + 20]
await mouse.move(x, y)
await mouse.down()
// Even step 0 lies eight pixels from where the button went down.
await perFrame('one of 200 tokens is dragged', (step) => mouse.move(x + 8 + (step % 60) * 3, y + (step % 40) * 3))
await mouse.up()

await page.keyboard.press('Shift+F')
await mouse.move(left, top)
await mouse.down()
await perFrame('the fog brush paints', (step) => mouse.move(left + (step % 60) * 3, top + (step % 40) * 3))
await mouse.up()
