import { findById } from '../../base/index-of-id.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { DowntimeReceipt } from '../../records/finance/downtime-receipt.ts'
import { readNextSeason } from '../../records/trade/next-season.ts'
import { quotedJourneys } from '../finance/pending-downtime.ts'
import { groupBadge } from '../party/group-badge.ts'
import { placeName, recordRule, type ReviewRule } from './review-rule.ts'

/*
 * What the DM prepared and hasn't decided on yet. Much of the campaign waits for it, so that it stays as it was reckoned:
 * whoever put it aside finds it here.
 */

const journeyOf = ({ quote }: DowntimeReceipt, { journal }: CampaignTable) =>
  findById(journal.world?.journeys ?? [], quotedJourneys(quote)[0]?.journeyId ?? '')

export const daysReview = recordRule({
  kind: 'days',
  type: 'downtime',
  records: ({ journal }) => journal.finance?.downtime,
  waits: ['pending'],
  // A journey that hasn't begun waits with its days, and whoever refuses it cancels them.
  asksDm: (receipt, table) => !['proposed', 'planned'].includes(journeyOf(receipt, table)?.status ?? ''),
  words: (receipt, table) => {
    const journey = journeyOf(receipt, table)
    const days = countOf(receipt.days, 'day')
    return {
      who: journey ? groupBadge(table, journey.groupId).name : receipt.name,
      what: journey
        ? `${days} more on the way to ${placeName(table, journey.destinationLocationId)}, prepared`
        : `${days} prepared`,
      at: receipt.at,
      isOwn: true,
    }
  },
  link: () => '/features/downtime',
})

export const seasonReview: ReviewRule<'season'> = {
  kind: 'season',
  type: 'downtime',
  waiting: ({ journal }) => {
    const { pending } = readNextSeason(journal.nextSeason)
    if (!pending) return []
    const { id } = pending
    const words = { who: 'Trade season', what: 'The next one is prepared by hand', about: 'The next one', isOwn: true }
    return [{ key: `season:${id}`, kind: 'season', type: 'downtime', id, count: 1, ...words }]
  },
  outcome: () => 'resolved',
  link: () => '/features/economy#trade-manual-season',
}
