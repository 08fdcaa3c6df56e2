import { idbRequest } from '../db/idb.ts'
import { writeTransaction } from '../db/write-transaction.ts'
import type { CatalogItem } from '../rules/catalog-item.ts'
import { catalogRevision, earlierPrices, starterCatalogItems } from '../rules/starter-catalog.ts'
import { campaignDatabaseName } from '../state/active-campaign.ts'
import { isPreviewing } from '../state/preview.ts'
import { prepareTable } from './prepare-table.ts'

let preparing: { database: string; done: Promise<void> } | undefined

/** Gives the open campaign its first content, unless it has had it; all that ask meanwhile share one run. */
export async function ensureDeviceCampaignReady(): Promise<void> {
  if (isPreviewing()) return
  const database = campaignDatabaseName()
  if (preparing?.database !== database) {
    const run = { database, done: prepare() }
    preparing = run
    const forget = () => {
      if (preparing === run) preparing = undefined
    }
    run.done.then(forget, forget)
  }
  await preparing.done
}

async function prepare(): Promise<void> {
  await prepareTable()
  await seedStarterCatalog()
}

/**
 * Fills the catalog of goods once. One that was filled by an earlier version gets what came since, and the new price of
 * what still costs what it did.
 */
export function seedStarterCatalog(): Promise<void> {
  return writeTransaction(['catalog', 'meta'], async (transaction) => {
    const [meta, catalog] = [transaction.objectStore('meta'), transaction.objectStore('catalog')]
    const [seeded, revision] = await Promise.all([
      idbRequest<unknown>(meta.get('catalogSeeded')),
      idbRequest<{ n?: unknown } | undefined>(meta.get('catalogRevision')),
    ])
    if (seeded && Number(revision?.n) >= catalogRevision) return
    const stored = new Map((await idbRequest<CatalogItem[]>(catalog.getAll())).map((item) => [item.id, item]))
    for (const item of starterCatalogItems()) {
      const own = seeded ? stored.get(item.id) : undefined
      const isUntouched = !own || ((!own.origin || own.origin === 'stock') && own.baseCopper === earlierPrices[item.id])
      if (isUntouched) catalog.put({ ...(own ?? item), baseCopper: item.baseCopper })
    }
    meta.put({ id: 'catalogSeeded' })
    meta.put({ id: 'catalogRevision', n: catalogRevision })
  })
}
