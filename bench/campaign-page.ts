/*
 * Starts the site and a browser, signs a DM in and puts a given campaign straight into the page's
 * IndexedDB. The application has to open once before, as it creates the database, and once after,
 * to read what was written. The page that comes back shows the Desk and has the clock functions on
 * its `window`.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { stockLine } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { createDmAccount, moveIn, skipOpening } from '../journeys/dm-account.ts'
import { openBrowser, openSite } from './begun.ts'
import { withBusyMarket } from './busy-market.ts'
import { defineClock } from './clock.ts'

/** A shop with more on its shelves than anybody scrolls through. */
const warehouse = Array.from({ length: 10_000 }, (_, index) =>
  stockLine({ id: `ware-${index}`, shopId: 'shop-19', name: `Ware ${index}`, quantity: 100_000 }),
)

/** The Desk in a real browser with years of play behind it. */
export async function openLargeCampaign() {
  const large = withBusyMarket(largeCampaign())
  return openCampaignPage({ ...large, stock: [...large.stock, ...warehouse] })
}

/** The Desk of a DM in a real browser, with this campaign on the device. */
export async function openCampaignPage(table: CampaignTable) {
  const { site, browser } = await openSite()
  const page = await browser.newPage({ baseURL: site })
  // Init scripts run at the start of each document, so they have to be added before the first
  // `goto`; they also hold for the reload and later visits.
  await page.addInitScript(moveIn, await createDmAccount(site))
  await page.addInitScript(skipOpening)
  await page.addInitScript(defineClock)

  const openDesk = async () => {
    await page.getByRole('heading', { name: 'Information' }).waitFor({ timeout: 60_000 })
  }
  await page.goto('/?view=home')
  await openDesk()
  await page.evaluate(async (table) => {
    const db = await new Promise<IDBDatabase>((done) => {
      // Name and version have to be those of the application. Nothing here creates stores, so
      // without that first visit the transaction below would find none.
      const request = indexedDB.open('velto', 3)
      request.onsuccess = () => done(request.result)
    })
    const stores = ['purses', 'holdings', 'shops', 'stock', 'ledger'] as const
    // One transaction for all stores: the campaign is there as a whole or not at all.
    const transaction = db.transaction([...stores, 'meta'], 'readwrite')
    for (const store of stores) {
      transaction.objectStore(store).clear()
      for (const record of table[store]) transaction.objectStore(store).put(record)
    }
    transaction.objectStore('meta').put({ id: 'journal', value: table.journal })
    transaction.objectStore('meta').put({ id: 'revision', stamp: 'bench' })
    // A reload before this could cut the writing off. The handler is still in time, as no event
    // can fire while the lines above run.
    await new Promise((done) => (transaction.oncomplete = done))
    db.close()
  }, table)
  // The running page still works with the campaign it began with.
  await page.reload()
  await openDesk()
  return page
}

/** A picture of 4,096 pixels each way, as the browser itself draws one. */
export async function drawLargePicture(): Promise<string> {
  const browser = await openBrowser()
  const page = await browser.newPage()
  const image = await page.evaluate(() => {
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = 4096
    const brush = canvas.getContext('2d')
    for (let index = 0; brush && index < 4000; index += 1) {
      // Steps of 337 and 611 pixels, wrapped at 4096, scatter the rectangles over the whole
      // picture: the 13th step lands at 4381 - 4096 = 285 across.
      brush.fillStyle = `hsl(${index % 360} 40% 40%)`
      brush.fillRect((index * 337) % 4096, (index * 611) % 4096, 180, 90)
    }
    return canvas.toDataURL('image/jpeg', 0.6)
  })
  await browser.close()
  return image
}
