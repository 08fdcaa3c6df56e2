import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { stockLine } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { createDmAccount, moveIn, skipOpening } from '../journeys/dm-account.ts'
import { startServer } from '../journeys/start-server.ts'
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
  const data = await mkdtemp(join(tmpdir(), 'coinreckoner-bench-'))
  const server = await startServer(data)
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
  const page = await browser.newPage({ baseURL: server.site })
  await page.addInitScript(moveIn, await createDmAccount(server.site))
  await page.addInitScript(skipOpening)
  await page.addInitScript(defineClock)

  const openDesk = async () => {
    await page.getByRole('heading', { name: 'Information' }).waitFor({ timeout: 60_000 })
  }
  await page.goto('/?view=home')
  await openDesk()
  await page.evaluate(async (table) => {
    const db = await new Promise<IDBDatabase>((done) => {
      const request = indexedDB.open('velto', 3)
      request.onsuccess = () => done(request.result)
    })
    const stores = ['purses', 'holdings', 'shops', 'stock', 'ledger'] as const
    const transaction = db.transaction([...stores, 'meta'], 'readwrite')
    for (const store of stores) {
      transaction.objectStore(store).clear()
      for (const record of table[store]) transaction.objectStore(store).put(record)
    }
    transaction.objectStore('meta').put({ id: 'journal', value: table.journal })
    transaction.objectStore('meta').put({ id: 'revision', stamp: 'bench' })
    await new Promise((done) => (transaction.oncomplete = done))
    db.close()
  }, table)
  await page.reload()
  await openDesk()
  const close = async () => {
    await browser.close()
    await server.stop()
    await rm(data, { recursive: true })
  }
  return { page, close }
}
