import { inIdOrder } from '#model/checks/in-id-order.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { ensureCityExchanges } from '#model/rules/trade/ensure-city-exchanges.ts'
import { randomId } from '#contract/cryptography.ts'
import { changeCampaign } from '../db/change-table.ts'
import { idbRequest } from '../db/idb.ts'
import { writeTransaction } from '../db/write-transaction.ts'
import { markSafe } from '../device/backup-keys.ts'
import { readStoredSeat } from '../device/seat.ts'
import type { CatalogItem } from '../rules/catalog-item.ts'
import { sampleCampaign } from '../rules/sample-campaign.ts'
import { catalogRevision, earlierPrices, starterCatalogItems } from '../rules/starter-catalog.ts'
import { campaignDatabaseName, getActiveCampaignId } from '../state/active-campaign.ts'
import { storedCampaigns } from '../state/campaign-entries.ts'
import { isGuestSession } from '../state/guest-session.ts'
import { isPreviewing } from '../state/preview.ts'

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
 * Gives the open campaign, and fills it if it is new: the marker and the content share one transaction, so that two
 * windows opened together never fill it twice.
 */
export function prepareTable(): Promise<CampaignTable> {
  const isBlank = isBlankCampaign()
  const isDm = readStoredSeat().role === 'dm'
  const campaignId = getActiveCampaignId()
  return changeCampaign(async (table, transaction) => {
    const meta = transaction.objectStore('meta')
    const isFilled = Boolean(await idbRequest<unknown>(meta.get('seeded')))
    if (!isFilled) {
      meta.put({ id: 'seeded' })
      markSafe(campaignId)
    }
    const filled = isFilled || isBlank ? table : withSample(table)
    // Commands keep this up; campaigns of older versions may have cities without an exchange.
    return isDm ? inIdOrder(ensureCityExchanges(filled), filled) : filled
  })
}

function withSample(table: CampaignTable): CampaignTable {
  const { purses, holdings, shops, stock } = sampleCampaign(randomId)
  return inIdOrder(
    deepFreeze({
      ...table,
      purses: [...table.purses, ...purses],
      holdings: [...table.holdings, ...holdings],
      shops: [...table.shops, ...shops],
      stock: [...table.stock, ...stock],
    }),
  )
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

function isBlankCampaign(): boolean {
  const id = getActiveCampaignId()
  return isGuestSession() || (storedCampaigns() ?? []).some((entry) => entry.id === id && entry.blank === true)
}
