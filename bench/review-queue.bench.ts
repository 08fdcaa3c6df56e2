/*
 * Measures how long the review queue takes to build after a purchase, with 2,000 approved requests
 * and 10 pending ones in the journal. Each of the 100 rounds buys one thing on the table that the
 * last round left, and only the building is clocked.
 */
import { applyCommand } from '#model/engine/apply-command.ts'
import { buildReviewQueue } from '#model/rules/review/review-queue.ts'
import { dm } from '#model/testing/campaign.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { middleTime, reportTime } from './measure.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'

/** What waits for the DM, worked out anew after every purchase, among years of decided requests. */
const request = { purseId: 'purse-3', note: 'An inn', copper: 40, at: 1 }
const large = largeCampaign()
const requests = Array.from({ length: 2010 }, (_, index) => ({
  ...request,
  id: `request-${index}`,
  status: index < 2000 ? ('approved' as const) : ('pending' as const),
}))
let table: CampaignTable = deepFreeze({ ...large, journal: { ...large.journal, requests } })
// The first build happens before the clock runs, so what it costs once stays out of the middle
// time.
buildReviewQueue(table)

const time = await middleTime(100, (round) => {
  const purchase = {
    id: `buy-${round}`,
    kind: 'buy',
    stockId: 'stock-7',
    purseId: 'purse-3',
    quantity: 1,
  } satisfies CommandInput
  table = applyCommand(table, dm, purchase)
  return clock(() => buildReviewQueue(table))
})
reportTime('the review queue after a purchase', time, 1)
