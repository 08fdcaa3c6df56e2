/*
 * Starts a server on a temporary folder, opens a page as a DM, and replaces the stored campaign by
 * a large one directly in IndexedDB. A reload then makes the application read it. The caller gets
 * the page, and has to call `close` to end the browser and the server and to remove the folder.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { createDmAccount, moveIn, skipOpening } from '../journeys/dm-account.ts'
import { startServer } from '../journeys/start-server.ts'

/** The Desk in a real browser with years of play behind it. */
export async function openLargeCampaign() {
  const data = await mkdtemp(join(tmpdir(), 'coinreckoner-bench-'))
  const server = await startServer(data)
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
  const page = await browser.newPage({ baseURL: server.site })
  await page.addInitScript(moveIn, await createDmAccount(server.site))
  await page.addInitScript(skipOpening)

  await page.goto('/')
  // The database has to exist by now: the opening below has no upgrade step that could create the
  // stores.
  await page.getByText('Hempen rope').waitFor()
  await page.evaluate(async (table) => {
    const db = await new Promise<IDBDatabase>((done) => {
      const request = indexedDB.open('velto', 3)
      request.onsuccess = () => done(request.result)
    })
    const stores = ['purses', 'holdings', 'shops', 'stock', 'ledger'] as const
    // One transaction over all stores: the old records go and the new ones come together, or not
    // at all.
    const transaction = db.transaction([...stores, 'meta'], 'readwrite')
    for (const store of stores) {
      transaction.objectStore(store).clear()
      for (const record of table[store]) transaction.objectStore(store).put(record)
    }
    transaction.objectStore('meta').put({ id: 'journal', value: table.journal })
    transaction.objectStore('meta').put({ id: 'revision', stamp: 'bench' })
    await new Promise((done) => (transaction.oncomplete = done))
    db.close()
  }, largeCampaign())
  await page.reload()
  await page.getByText('Good 0').first().waitFor({ timeout: 60_000 })
  // The server works in this folder, so it stops before the folder is removed.
  const close = async () => {
    await browser.close()
    await server.stop()
    await rm(data, { recursive: true })
  }
  return { page, close }
}
