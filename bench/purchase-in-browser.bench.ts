import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { createDmAccount, dmStorage, skipOpening } from '../journeys/dm-account.ts'
import { startServer } from '../journeys/start-server.ts'
import { ms, report } from './measure.ts'

/** The whole action on years of play in a real browser: from the press on Buy to the painted result. */
const data = await mkdtemp(join(tmpdir(), 'coinreckoner-bench-'))
const server = await startServer(data)
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
const storageState = dmStorage(server.site, await createDmAccount(server.site))
const page = await browser.newPage({ baseURL: server.site, storageState })
await page.addInitScript(skipOpening)

await page.goto('/')
await page.getByText('Hempen rope').waitFor()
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
}, largeCampaign())
await page.reload()
await page.getByText('Good 0').first().waitFor({ timeout: 60_000 })

/** Presses once and waits until the frame with the result is on screen. */
const press = () =>
  page.evaluate(async () => {
    const row = document.querySelector('li')
    const left = row?.textContent
    const start = performance.now()
    row?.querySelector('button')?.click()
    while (row?.textContent === left) await new Promise(requestAnimationFrame)
    await new Promise((done) => setTimeout(done))
    return performance.now() - start
  })
const times: number[] = []
for (let round = 0; round < 30; round += 1) times.push(await press())
const middle = times.toSorted((a, b) => a - b)[15] ?? Number.NaN

report('a purchase, from the press to the painted result', ms(middle), middle < 50)
await browser.close()
await server.stop()
await rm(data, { recursive: true })
