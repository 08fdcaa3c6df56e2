import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import { locationLabel } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { ReviewKind, ReviewOutcome, ReviewRequest, ReviewType } from './review-request.ts'

/** What a rule says of one request; the rest of its row follows from the kind. */
type Words = Omit<ReviewRequest, 'key' | 'kind' | 'type' | 'id' | 'count'>

/** All that the queue knows of one kind of request. */
export interface ReviewRule<Kind extends ReviewKind = ReviewKind> {
  kind: Kind
  type: ReviewType
  waiting: (table: CampaignTable) => readonly ReviewRequest[]
  /** What became of a request that no longer waits. */
  outcome: (table: CampaignTable, id: string) => ReviewOutcome
  /** The screen where the request lives. */
  link?: (row: ReviewRequest) => string
}

interface Decidable {
  readonly id: string
  readonly status: string
}

interface RecordRule<Entry extends Decidable, Kind extends ReviewKind> extends Pick<
  ReviewRule<Kind>,
  'kind' | 'type' | 'link'
> {
  /** All records of the kind, decided ones too. */
  records: (table: CampaignTable) => readonly Entry[] | undefined
  waits: readonly Entry['status'][]
  /** Whether the DM is asked, where it may be somebody else. */
  asksDm?: (entry: Entry, table: CampaignTable) => boolean
  words: (entry: Entry, table: CampaignTable) => Words
  /** What a status means here that isn't among `outcomes`; any other means that the request was approved. */
  ended?: Partial<Record<Entry['status'], ReviewOutcome>>
}

const outcomes: Partial<Record<string, ReviewOutcome>> = {
  denied: 'denied',
  declined: 'denied',
  refused: 'denied',
  rejected: 'denied',
  failed: 'denied',
  cancelled: 'cancelled',
  withdrawn: 'withdrawn',
}

/** The rule for requests that are records of their own, each with a status. */
export function recordRule<Entry extends Decidable, Kind extends ReviewKind>(
  rule: RecordRule<Entry, Kind>,
): ReviewRule<Kind> {
  const { kind, type, link, records, words, waits, asksDm } = rule
  const ended: Partial<Record<string, ReviewOutcome>> = { ...outcomes, ...rule.ended }
  // Thousands of decided requests stay in a campaign, and few commands touch them.
  const waitingOf = remembered((list: readonly Entry[]) => list.filter(({ status }) => waits.includes(status)))
  return {
    kind,
    type,
    ...(link && { link }),
    waiting: (table) =>
      waitingOf(records(table) ?? [])
        .filter((entry) => !asksDm || asksDm(entry, table))
        .map((entry) => ({
          key: `${kind}:${entry.id}`,
          kind,
          type,
          id: entry.id,
          count: 1,
          ...words(entry, table),
        })),
    outcome: (table, id) => {
      const entry = findById(records(table) ?? [], id)
      return entry ? (ended[entry.status] ?? 'approved') : 'resolved'
    },
  }
}

export function purseName({ purses }: CampaignTable, id: string, otherwise: string): string {
  return findById(purses, id)?.name ?? otherwise
}

/** "Ana for Party fund", where somebody asks for a purse that others spend from, too. */
export function askerName(table: CampaignTable, { purseId, askedBy }: Asker, otherwise = 'A character'): string {
  const name = purseName(table, purseId, otherwise)
  return askedBy === undefined ? name : `${purseName(table, askedBy, 'A character')} for ${name}`
}

interface Asker {
  purseId: string
  askedBy?: string | undefined
}

export function holdingName({ holdings }: CampaignTable, id: string, otherwise: string): string {
  return findById(holdings, id)?.name ?? otherwise
}

export function npcOf({ journal }: CampaignTable, id: string): Npc | undefined {
  return findById(journal.world?.npcs ?? [], id)
}

export function mapName({ journal }: CampaignTable, id: string, otherwise: string): string {
  return findById(journal.world?.maps ?? [], id)?.name ?? otherwise
}

export function placeName({ journal }: CampaignTable, id: string | null | undefined): string {
  const market = readMarket(journal.market)
  return id && findById(market.locations, id) ? locationLabel(market, id) : 'a place'
}

/** An amount that a purse pays or gets, with what it would hold afterwards. */
export function movement(
  { purses }: CampaignTable,
  purseId: string,
  copper: number,
  direction: 'in' | 'out',
): Pick<ReviewRequest, 'copper' | 'direction' | 'purseId' | 'balanceAfter'> {
  const purse = findById(purses, purseId)
  const change = direction === 'in' ? copper : -copper
  return { copper, direction, purseId, ...(purse && { balanceAfter: coinsToCopper(purse.coins) + change }) }
}

/** Where the requests of a property or ship live. */
export function propertyLink({ propertyId }: ReviewRequest): string {
  return `/features/properties${propertyId === undefined ? '' : `#property-${encodeURIComponent(propertyId)}`}`
}
