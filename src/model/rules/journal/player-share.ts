import { remembered } from '../../base/remembered.ts'
import { utf8Length } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { StorageWithdrawal } from '../../records/estates/property-site.ts'
import type { TrainingRequest } from '../../records/finance/downtime-activities.ts'
import type { JournalEntry } from '../../records/journal/journal-entry.ts'
import type { PaymentRequest } from '../../records/journal/payment-request.ts'
import type { LoanRecord } from '../../records/lists/loan-record.ts'
import type { BarterTrade } from '../../records/npcs/barter-trade.ts'
import type { Conversation } from '../../records/npcs/conversation.ts'
import type { NpcBarterAttempt } from '../../records/npcs/npc-barter-attempt.ts'
import type { Journey } from '../../records/party/journey.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import type { AskedKind } from '../review/review-request.ts'

/*
 * What players can add to a campaign for nothing and without end: their words, and what they ask for. Each character has a
 * share for it, so that nobody fills what all of them need. A list that players can make longer joins here.
 */

/** What a character may fill of a campaign, in bytes. */
export const mostPlayerShare = 500_000

export const sharePartNames = ['private', 'shared', 'requests', 'talk'] as const

/** Entries for oneself, entries for all, requests that nothing has come of, and what was said to NPCs. */
export type SharePart = (typeof sharePartNames)[number]

type Table = Pick<CampaignTable, 'loans' | 'journal'>

/** How much there is of something. */
interface Filled {
  count: number
  bytes: number
}

interface ShareList<T extends object = object> {
  part: SharePart
  listIn: (table: Table) => readonly T[] | undefined
  /** The character whose share a record fills; undefined for none. */
  ownerOf: (record: T) => string | undefined
}

/** Offers quote their items with their pictures. Those don't count, and nobody can write anything as long. */
const picture = /data:image\/[\w;,+/=-]{16000,}/g

const none: readonly never[] = Object.freeze([])

/** A list of which some records fill shares; `counted` is what counts of one, the whole of it unless told. */
function shareList<T extends object>(
  list: ShareList<T> & { counted?: (record: T) => object },
): ShareList & { filledIn: (table: Table) => ReadonlyMap<string, Filled> } {
  const sizeOf = remembered((record: T) =>
    utf8Length(JSON.stringify(list.counted?.(record) ?? record).replaceAll(picture, '')),
  )
  // Most changes leave nearly all lists alone.
  const filled = remembered((records: readonly T[]) => {
    const owners = new Map<string, Filled>()
    for (const record of records) {
      const owner = list.ownerOf(record)
      if (owner === undefined) continue
      const { count, bytes } = owners.get(owner) ?? { count: 0, bytes: 0 }
      owners.set(owner, { count: count + 1, bytes: bytes + sizeOf(record) })
    }
    return owners
  })
  return { ...(list as unknown as ShareList), filledIn: (table) => filled(list.listIn(table) ?? none) }
}

const granted: ReadonlySet<string> = new Set(['approved', 'accepted', 'fulfilled'])
const unlessGranted = ({ status, purseId }: { status: string; purseId: string }) =>
  granted.has(status) ? undefined : purseId

const cameToNothing: readonly ServiceOrder['status'][] = ['requested', 'denied', 'cancelled']
const neverBegun: readonly Journey['status'][] = ['proposed', 'denied', 'cancelled']

/**
 * By what players ask for. Null where old requests make room for new ones, or none has words of its player's: the DM answers
 * each, and only so many wait at a time.
 */
const requestLists: Record<AskedKind, ReturnType<typeof shareList> | null> = {
  loan: shareList<LoanRecord>({ part: 'requests', listIn: ({ loans }) => loans, ownerOf: unlessGranted }),
  payment: shareList<PaymentRequest>({
    part: 'requests',
    listIn: ({ journal }) => journal.requests,
    ownerOf: unlessGranted,
  }),
  service: shareList<ServiceOrder>({
    part: 'requests',
    listIn: ({ journal }) => journal.services?.orders,
    // A coach that is asked for waits with its journey, one at a time.
    ownerOf: ({ status, purseId, terms }) =>
      cameToNothing.includes(status) && !(terms.route && status === 'requested') ? purseId : undefined,
  }),
  journey: shareList<Journey>({
    part: 'requests',
    listIn: ({ journal }) => journal.world?.journeys,
    // That of a coach goes with its order.
    ownerOf: ({ status, requestedBy, costs }) =>
      neverBegun.includes(status) && requestedBy !== 'dm' && !costs.fare ? requestedBy : undefined,
  }),
  training: shareList<TrainingRequest>({
    part: 'requests',
    listIn: ({ journal }) => journal.downtimeActivities?.requests,
    ownerOf: ({ status, trainerId }) => unlessGranted({ status, purseId: trainerId }),
  }),
  withdrawal: shareList<StorageWithdrawal>({
    part: 'requests',
    listIn: ({ journal }) => journal.propertyOperations?.withdrawals,
    ownerOf: unlessGranted,
  }),
  barter: shareList<NpcBarterAttempt>({
    part: 'requests',
    listIn: ({ journal }) => journal.world?.npcBarter?.attempts,
    // Dice that fell badly would be thrown again, if there were no room for them.
    ownerOf: ({ roll, ...attempt }) => (roll ? undefined : unlessGranted(attempt)),
  }),
  trade: shareList<BarterTrade>({
    part: 'requests',
    listIn: ({ journal }) => journal.world?.trades,
    // Whoever made the last offer; the other one is awaited.
    ownerOf: ({ status, awaitingId, left, right }) =>
      status === 'accepted' ? undefined : awaitingId === left.purseId ? right.purseId : left.purseId,
  }),
  message: shareList<Conversation>({
    part: 'talk',
    listIn: ({ journal }) => journal.world?.conversations,
    ownerOf: ({ purseId }) => purseId,
    counted: ({ messages }) => messages.filter(({ author }) => author === 'character'),
  }),
  group: null,
  move: null,
  zone: null,
  pool: null,
  hire: null,
  job: null,
  boarding: null,
  voyage: null,
  favor: null,
}

export const shareLists = [
  shareList<JournalEntry>({
    part: 'private',
    listIn: ({ journal }) => journal.entries,
    ownerOf: ({ visibility, purseId }) => (visibility === 'player' ? purseId : undefined),
  }),
  shareList<JournalEntry>({
    part: 'shared',
    listIn: ({ journal }) => journal.entries,
    ownerOf: ({ visibility, purseId }) => (visibility === 'party' && purseId ? purseId : undefined),
  }),
  ...Object.values(requestLists).filter((list) => list !== null),
]

/** How much a character's player fills of a campaign. */
export function playerShareBytes(table: Table, purseId: string): number {
  return shareLists.reduce((sum, { filledIn }) => sum + (filledIn(table).get(purseId)?.bytes ?? 0), 0)
}

/** What a character's player fills with one kind of thing. */
export interface FilledShare extends Filled {
  purseId: string
  part: SharePart
}

/** All that players fill, the largest first. */
export function filledShares(table: Table): FilledShare[] {
  const shares = new Map<string, FilledShare>()
  for (const { part, filledIn } of shareLists)
    for (const [purseId, { count, bytes }] of filledIn(table)) {
      const key = `${part} ${purseId}`
      const known = shares.get(key) ?? { purseId, part, count: 0, bytes: 0 }
      shares.set(key, { ...known, count: known.count + count, bytes: known.bytes + bytes })
    }
  return [...shares.values()].toSorted((a, b) => b.bytes - a.bytes)
}
