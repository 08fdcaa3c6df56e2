import { inIdOrder } from '#model/engine/in-id-order.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { changeCampaign } from '../db/change-table.ts'
import { idbRequest } from '../db/idb.ts'
import { sampleCampaign } from '../rules/sample-campaign.ts'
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
    const run = { database, done: seedSampleCampaign() }
    preparing = run
    const forget = () => {
      if (preparing === run) preparing = undefined
    }
    run.done.then(forget, forget)
  }
  await preparing.done
}

/**
 * Fills a new campaign once: the marker and the content share one transaction, so that two windows opened together never
 * fill it twice.
 */
export async function seedSampleCampaign(): Promise<void> {
  const isBlank = isBlankCampaign()
  await changeCampaign(async (table, transaction) => {
    const meta = transaction.objectStore('meta')
    if (await idbRequest<unknown>(meta.get('seeded'))) return table
    meta.put({ id: 'seeded' })
    if (isBlank) return table
    const { purses, holdings, shops, stock } = sampleCampaign(() => crypto.randomUUID())
    return inIdOrder(
      deepFreeze({
        ...table,
        purses: [...table.purses, ...purses],
        holdings: [...table.holdings, ...holdings],
        shops: [...table.shops, ...shops],
        stock: [...table.stock, ...stock],
      }),
    )
  })
}

function isBlankCampaign(): boolean {
  const id = getActiveCampaignId()
  return isGuestSession() || (storedCampaigns() ?? []).some((entry) => entry.id === id && entry.blank === true)
}
