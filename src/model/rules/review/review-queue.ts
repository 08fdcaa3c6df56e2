import { formatCopper } from '../../base/money/money-text.ts'
import { remembered } from '../../base/remembered.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { removedPurse } from '../../records/characters/purse.ts'
import { schedulePauseNow } from '../estates/operating-readiness.ts'
import { groupBadge } from '../party/group-badge.ts'
import { isPartySplit } from '../party/party-groups.ts'
import { barterReview, tradeReview } from './barter.ts'
import { favorReview } from './favor.ts'
import { heldUpReviews } from './held-up.ts'
import { messageReview } from './message.ts'
import { poolReview } from './pool.ts'
import { daysReview, seasonReview } from './prepared.ts'
import { moneyReviews, partyReviews, propertyReviews, shipReviews } from './record-reviews.ts'
import {
  type ReviewKind,
  type ReviewOutcome,
  type ReviewRequest,
  type ReviewType,
  reviewTypes,
} from './review-request.ts'
import { movement, placeName, purseName, recordRule, type ReviewRule } from './review-rule.ts'

const journeyReview = recordRule({
  kind: 'journey',
  type: 'journeys',
  records: ({ journal }) => journal.world?.journeys,
  waits: ['proposed', 'planned'],
  words: ({ requestedBy, destinationLocationId, costs: { fare }, createdAt }, table) => ({
    who: requestedBy === 'dm' ? 'DM draft' : purseName(table, requestedBy, 'A player'),
    what: `Journey to ${placeName(table, destinationLocationId)}`,
    ...(fare && movement(table, fare.payerId, fare.copper, 'out')),
    at: createdAt,
    ...(requestedBy === 'dm' && { isOwn: true }),
  }),
  link: ({ id }) => `/maps?plan=${encodeURIComponent(`journey:${id}`)}`,
})

/** The travellers stand at the end of their way: nobody there sells them anything until the DM lets them in. */
const arrivalReview = recordRule({
  kind: 'arrival',
  type: 'journeys',
  records: ({ journal }) => journal.world?.journeys,
  waits: ['arrived'],
  ended: { completed: 'resolved', stopped: 'resolved' },
  words: ({ groupId, destinationLocationId }, table) => ({
    who: isPartySplit(table) ? groupBadge(table, groupId).name : 'The party',
    what: `Has reached ${destinationLocationId ? placeName(table, destinationLocationId) : 'the end of its route'}`,
    isOwn: true,
  }),
  link: () => '/maps',
})

/** An income or expense that stands still since what it lives on was sold or given away. Tenancies tell it themselves. */
const pausedScheduleReview: ReviewRule<'schedule'> = {
  kind: 'schedule',
  type: 'downtime',
  waiting: (table) =>
    (table.journal.finance?.rules ?? []).flatMap((rule) => {
      const pause = rule.active && !rule.estateOperation ? schedulePauseNow(table, rule) : undefined
      if (pause === undefined) return []
      const { id, name, kind, copper, purseId } = rule
      return {
        key: `schedule:${id}`,
        kind: 'schedule',
        type: 'downtime',
        id,
        who: purseName(table, purseId, removedPurse),
        what: `${kind === 'income' ? 'Income' : 'Expense'} paused: ${name}, ${formatCopper(copper)}: ${pause}`,
        about: `Schedule: ${name}`,
        count: 1,
      }
    }),
  outcome: () => 'resolved',
  link: ({ id }) => `/features/financial#schedule-${encodeURIComponent(id)}`,
}

/** In this order stand requests of the same time, and those without one. */
const rules = [
  daysReview,
  seasonReview,
  pausedScheduleReview,
  ...moneyReviews,
  journeyReview,
  arrivalReview,
  ...partyReviews,
  poolReview,
  ...propertyReviews,
  ...heldUpReviews,
  ...shipReviews,
  barterReview,
  tradeReview,
  messageReview,
  favorReview,
] as const satisfies readonly ReviewRule[]

/** The type check names here each kind that has no rule yet: nobody would hear of such requests. */
const _unruled: Record<Exclude<ReviewKind, 'imports' | (typeof rules)[number]['kind']>, ReviewRule> = {}

/**
 * Everything that waits for the DM, the oldest first. How many characters wait to be imported, only the room's server
 * knows: null until it was asked.
 */
export function buildReviewQueue(table: CampaignTable, waitingImports: number | null = null): ReviewRequest[] {
  const rows = rules.flatMap((rule) => rule.waiting(table))
  return sortReviewQueue(waitingImports ? [...rows, importsRow(waitingImports)] : rows)
}

function importsRow(count: number): ReviewRequest {
  return {
    key: 'imports:imports',
    kind: 'imports',
    type: 'imports',
    id: 'imports',
    who: 'Account players',
    what: `${countOf(count, 'character import waits', 'character imports wait')} for approval`,
    count,
  }
}

/** The oldest first; what has no time stands at the end, as it was. */
export function sortReviewQueue<Row extends Pick<ReviewRequest, 'at'>>(rows: readonly Row[]): Row[] {
  return rows.toSorted(({ at: a = Infinity }, { at: b = Infinity }) => (a === b ? 0 : a - b))
}

export function reviewTotal(rows: readonly ReviewRequest[]): number {
  return rows.reduce((sum, { count }) => sum + count, 0)
}

export function reviewCountsByType(rows: readonly ReviewRequest[]): ReadonlyMap<ReviewType, number> {
  return new Map(reviewTypes.map((type) => [type, reviewTotal(rows.filter((row) => row.type === type))]))
}

/** The payments that are smaller than a limit. */
export function paymentsUnder(rows: readonly ReviewRequest[], limitCopper: number): ReviewRequest[] {
  return rows.filter(({ kind, copper }) => kind === 'payment' && copper !== undefined && copper < limitCopper)
}

/** What became of a request that left the queue. */
export function decidedOutcome(table: CampaignTable, { kind, id }: Pick<ReviewRequest, 'kind' | 'id'>): ReviewOutcome {
  return rules.find((rule) => rule.kind === kind)?.outcome(table, id) ?? 'resolved'
}

/** The screen where a request lives, if it has one. */
export function reviewLink(row: ReviewRequest): string | undefined {
  return rules.find((rule) => rule.kind === row.kind)?.link?.(row)
}

const minute = 60_000

/** How long a request has waited; empty where nobody knows. */
export function reviewAge(at: number | undefined, now: number): string {
  if (at === undefined || !Number.isFinite(at)) return ''
  const minutes = Math.max(0, Math.floor((now - at) / minute))
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes} min ago`
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return `${hours} h ago`
  const days = Math.floor(hours / 24)
  return `${countOf(days, 'day')} ago`
}

/** The queue of a state of the campaign, worked out once. */
export const waitingReviews = remembered((table: CampaignTable) => buildReviewQueue(table))

/** The payments and loans among them. */
export function financialRequests(table: CampaignTable): ReviewRequest[] {
  return waitingReviews(table).filter(({ type }) => type === 'payments' || type === 'loans')
}
