/*
 * Fills the browser's database with sixty ended sessions for the benches that read old evenings.
 * The snapshots are made inside the page and stored one at a time, and the journal, the reports
 * that name them and a new revision stamp follow in one last transaction. The page that comes back
 * was opened before all this, so callers load a screen again to read it.
 */
import type { Page } from 'playwright-core'
import { holding } from '#model/testing/campaign.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { openLargeCampaign } from './campaign-page.ts'

/** A year of play and more: sixty ended sessions, each of which left a whole campaign of 5 MB behind as text. */
const archives = 60

/** Each evening, the party buys another part of it. */
export const house = holding({ id: 'house', name: 'The Lantern & Oak Inn', kind: 'property', purseId: 'purse-0' })

/** The Desk with all of them on the device, and how large one is. */
export async function openYearOfEvenings(): Promise<{ page: Page; size: number }> {
  // Comes first because the database is opened below without a version: if it did not exist yet,
  // it would be created without stores, and the transaction on "meta" would throw.
  const page = await openLargeCampaign()
  const { purses, stock, holdings, shops, journal } = largeCampaign()

  const size = await page.evaluate(
    async ({ rest, count, house }) => {
      const db = await new Promise<IDBDatabase>((done) => {
        const request = indexedDB.open('velto')
        request.onsuccess = () => done(request.result)
      })
      const idOf = (index: number) => `evening-${index}`
      const snapshotOf = (index: number) => {
        const ledger = Array.from({ length: 500 }, (_, line) => ({
          id: `${idOf(index)}-${line}`,
          purseId: `purse-${line % 40}`,
          shopId: null,
          summary: line % 5 ? 'Bought 1 torch' : 'Encounter loot: Goblins',
          copper: line,
          at: 1_600_000_000_000 + index * 90_000 + line,
          transactionType: line % 5 ? 'purchase' : 'adjustment',
          ...(line === 0 && { listingPurchase: { listingId: 'inn', quantity: 1, holding: house } }),
        }))
        const text = JSON.stringify({ ...rest, ledger })
        // What is left to 5 MB is told in the records of the campaign.
        const { stock: goods } = rest
        // Works out how many copies of the stock fill the gap: a text of 2,000,000 characters and
        // goods of 400,000 would give 7.5, so 8 copies. A text that is long enough already gets
        // none.
        const more = Math.ceil((5_000_000 - text.length) / JSON.stringify(goods).length)
        const copies = Array.from({ length: Math.max(0, more) }, (_, copy) =>
          goods.map((good) => ({ ...good, id: `${copy}-${good.id}` })),
        )
        const all = copies.flat()
        return JSON.stringify({ ...rest, ledger, stock: [...goods, ...all] })
      }
      let total = 0
      for (let index = 0; index < count; index += 1) {
        // Nothing may be awaited between opening the transaction and the put, or it could finish
        // before the record is in it. Waiting for each one to complete keeps the snapshots from
        // piling up.
        const transaction = db.transaction('meta', 'readwrite')
        const snapshot = snapshotOf(index)
        total += snapshot.length
        transaction.objectStore('meta').put({ id: `report-snapshot:${idOf(index)}`, snapshot })
        await new Promise((done) => (transaction.oncomplete = done))
      }
      const evenings = Array.from({ length: count }, (_, index) => ({ id: idOf(index), name: `Evening ${index + 1}` }))
      // A session ends at the moment the next one starts, and its report bears that same time.
      const at = (index: number) => 1_600_000_000_000 + index * 90_000
      const sessions = evenings.map((evening, index) => ({ ...evening, startedAt: at(index), endedAt: at(index + 1) }))
      const reports = evenings.map((evening, index) => ({
        ...evening,
        at: at(index + 1),
        snapshotRecord: `report-snapshot:${idOf(index)}`,
      }))
      const transaction = db.transaction('meta', 'readwrite')
      const meta = transaction.objectStore('meta')
      meta.put({ id: 'journal', sections: ['reports'], value: { ...rest.journal, sessions } })
      meta.put({ id: 'journal:reports', value: reports })
      meta.put({ id: 'revision', stamp: 'with-archives' })
      await new Promise((done) => (transaction.oncomplete = done))
      db.close()
      return total / count
    },
    { rest: { purses, stock, holdings, shops, journal }, count: archives, house },
  )
  return { page, size }
}
