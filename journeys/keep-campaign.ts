/*
 * Turns a campaign table into rows for each database store and writes them into the page's
 * IndexedDB. The rows are made outside the page, since functions can't be passed into it. The page
 * must already be at the application's address, because the storage belongs to the origin.
 */
import type { Page } from 'playwright-core'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { recordStores } from '#model/records/record-stores.ts'
import { databaseStores, databaseVersion } from '#storage/db/campaign-db.ts'
import { type MetaSection, metaSections } from '#storage/db/meta-sections.ts'

/** Puts a campaign where an empty device looks for its own, before the application has begun there. */
export async function keepCampaign(page: Page, table: CampaignTable): Promise<void> {
  const section = <Name extends MetaSection>(name: Name) => {
    const { id, write } = metaSections[name]
    return { id, ...write(table[name]) }
  }
  const sections = (Object.keys(metaSections) as MetaSection[]).map(section)
  const records: Partial<Record<string, readonly unknown[]>> = {
    ...Object.fromEntries(recordStores.map((name) => [name, table[name]])),
    // A campaign that counts as seeded doesn't get the sample content.
    meta: [...sections, { id: 'journal', value: table.journal }, { id: 'seeded' }],
  }
  const stores = Object.entries(databaseStores).map(([name, index]) => ({ name, index, found: records[name] ?? [] }))
  await page.evaluate(
    async ([version, kept]) => {
      // The upgrade event comes only if no database of this version exists yet. Otherwise nothing
      // is written.
      const opening = indexedDB.open('velto', version)
      opening.onupgradeneeded = () => {
        for (const { name, index, found } of kept) {
          const store = opening.result.createObjectStore(name, { keyPath: 'id' })
          if (index) store.createIndex(index, index)
          for (const record of found) store.put(record)
        }
      }
      // Success follows once the upgrade has been committed, so all rows are stored when this
      // resolves.
      await new Promise((done, fail) => Object.assign(opening, { onsuccess: done, onerror: fail }))
      opening.result.close()
    },
    [databaseVersion, stores] as const,
  )
}
