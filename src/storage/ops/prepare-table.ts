import { inIdOrder } from '#model/checks/in-id-order.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { ensureCityExchanges } from '#model/rules/trade/ensure-city-exchanges.ts'
import { randomId } from '#contract/cryptography.ts'
import { changeCampaign } from '../db/change-table.ts'
import { idbRequest } from '../db/idb.ts'
import { markSafe } from '../device/backup-keys.ts'
import { readStoredSeat } from '../device/seat.ts'
import { sampleCampaign } from '../rules/sample-campaign.ts'
import { getActiveCampaignId } from '../state/active-campaign.ts'
import { storedCampaigns } from '../state/campaign-entries.ts'
import { isGuestSession } from '../state/guest-session.ts'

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

function isBlankCampaign(): boolean {
  const id = getActiveCampaignId()
  return isGuestSession() || (storedCampaigns() ?? []).some((entry) => entry.id === id && entry.blank === true)
}
