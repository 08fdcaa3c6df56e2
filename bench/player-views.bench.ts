import { campaignWithDungeon } from '#model/testing/large-dungeon.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { drawLargePicture, openCampaignPage } from './campaign-page.ts'
import { longestTask } from './longest-task.ts'
import { clockOn, middleTime, reportTime } from './measure.ts'

/** How long players wait for a full map of 4,096 pixels each way when the DM paints over it, and whether the DM notices. */

const purses = Array.from({ length: 6 }, (_, index) => purse({ id: `hero-${index}`, name: `Hero ${index}` }))
const { journal, ...stores } = campaignWithDungeon(campaign({ purses }))
const dungeon = journal.world?.maps.find(({ id }) => id === 'dungeon')
if (!journal.world || !dungeon) throw new Error('There is no dungeon.')

// The heroes stand all over the map.
const tokens = dungeon.tokens?.map((token, index) => ({ ...token, column: 8 + index * 9, row: 8 + index * 9 })) ?? []
const world = { ...journal.world, maps: [{ ...dungeon, image: await drawLargePicture(), tokens }] }
const page = await openCampaignPage({ ...stores, journal: { ...journal, world } })

/** The next stamp that the campaign's database gets after `stamp`: that of a published picture. */
const waitForPicture = (stamp: string) =>
  page.evaluate(async (known) => {
    const db = await new Promise<IDBDatabase>((done) => {
      const request = indexedDB.open('velto')
      request.onsuccess = () => done(request.result)
    })
    const read = () =>
      new Promise<string>((done) => {
        const request = db.transaction('meta').objectStore('meta').get('revision')
        request.onsuccess = () => done((request.result as { stamp: string }).stamp)
      })
    while ((await read()) === known) await new Promise((done) => setTimeout(done, 20))
    db.close()
  }, stamp)

/** Paints a stroke, in the place of the last one, as another window of the DM would, and tells this one. */
const paint = (round: number) =>
  page.evaluate(async (index) => {
    const db = await new Promise<IDBDatabase>((done) => {
      const request = indexedDB.open('velto')
      request.onsuccess = () => done(request.result)
    })
    const transaction = db.transaction('meta', 'readwrite')
    const meta = transaction.objectStore('meta')
    const request = meta.get('journal:world')
    request.onsuccess = () => {
      const record = request.result as {
        value: { maps: { tabletop: { revision: number; fog: { shapes: object[] } } }[] }
      }
      const [map] = record.value.maps
      const points = [{ x: 0.3, y: 0.3 + index / 50 }]
      map?.tabletop.fog.shapes.splice(-1, 1, { id: `new-${index}`, kind: 'brush', reveal: true, radius: 0.04, points })
      if (map) map.tabletop.revision += 1
      meta.put(record)
      meta.put({ id: 'revision', stamp: `stroke-${index}` })
    }
    await new Promise((done) => (transaction.oncomplete = done))
    db.close()
    new BroadcastChannel('coinreckon.workspace.v1').postMessage({ campaignId: 'main', kind: 'data' })
  }, round)

await waitForPicture('bench')
/** A picture is made so long after the last stroke. */
const pause = 600
let strokes = 0
async function paintAndWait(): Promise<void> {
  strokes += 1
  await paint(strokes)
  await waitForPicture(`stroke-${strokes}`)
}
const stroke = await middleTime(7, async () => {
  await page.waitForTimeout(1500)
  const timing = await clockOn(page, paintAndWait)
  return { ...timing, time: timing.time - pause }
})
reportTime('a fog stroke is in the stored picture, after the pause', stroke, 3000)
const longest = await middleTime(3, async () => {
  await page.waitForTimeout(1500)
  return longestTask(page, paintAndWait)
})
reportTime('the longest task of the page meanwhile', longest, 100)
