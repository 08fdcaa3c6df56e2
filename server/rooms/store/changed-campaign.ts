import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { allRecords, emptyStores, type Stores, storesOf } from './campaign-stores.ts'
import { fullOfSessions, hasRoomForSessions } from './ended-sessions.ts'
import { bytesOf, type LongTexts, longTextsOf, writeBody } from './record-body.ts'
import { changesBetween } from './record-changes.ts'

/** What a campaign may hold, without pictures and archived sessions. */
export const mostCampaignBytes = 4_000_000

/** A picture that somebody sets may be ten times as long as the application makes it. */
const mostPictureLength = 1_000_000

/**
 * All pictures of a campaign together, each as often as it is shown, since each takes memory. A device may bring that many
 * along when it goes online.
 */
export const mostPicturesLength = 64_000_000
export const picturesTooLarge =
  'The pictures of this campaign are too large together. Remove some first; nothing was changed.'

/** A campaign, and how it is kept. */
export interface StoredCampaign {
  table: CampaignTable
  stores: Stores
  texts: LongTexts
  bytes: number
}

interface ChangedCampaign {
  campaign: StoredCampaign
  /** The rows to write; without a body for what is gone. */
  rows: { store: string; id: string; body: string }[]
  newTexts: LongTexts
  /** Whether a row names a long text no longer, which may be the last one to do so. */
  dropsTexts: boolean
}

/** What has to be written when a campaign becomes this one. Whoever comes or goes may do so in a full one, too. */
export function changedCampaign(
  before: StoredCampaign | undefined,
  table: CampaignTable,
  movesSeats: boolean,
): ChangedCampaign {
  if (before?.table === table) {
    const { stores, texts, bytes } = before
    return { campaign: { table, stores, texts, bytes }, rows: [], newTexts: new Map(), dropsTexts: false }
  }
  const stores = storesOf(table, before?.stores)
  const newTexts = new Map<string, string>()
  let [addsTexts, dropsTexts] = [false, false]
  const bodyOf = (record: unknown, keepText: (hash: string, text: string) => void) =>
    record === undefined ? '' : writeBody(record, keepText)
  let bytes = before?.bytes ?? 0
  let addsSessions = false
  const rows = changesBetween(before?.stores ?? emptyStores, stores).flatMap(({ store, id, was, is }) => {
    const [hashes, oldHashes] = [new Set<string>(), new Set<string>()]
    const body = bodyOf(is, (hash, text) => {
      hashes.add(hash)
      if (!before?.texts.has(hash)) newTexts.set(hash, text)
    })
    const old = bodyOf(was, (hash) => void oldHashes.add(hash))
    addsTexts ||= [...hashes].some((hash) => !oldHashes.has(hash))
    dropsTexts ||= [...oldHashes].some((hash) => !hashes.has(hash))
    const change = Buffer.byteLength(body) - Buffer.byteLength(old)
    // Archived sessions have a limit of their own: those that are still on their way must reach a full campaign.
    if (store === 'journal.reports.') addsSessions ||= change > 0
    else bytes += change
    return body === old ? [] : { store, id, body }
  })
  if (addsSessions) must(hasRoomForSessions(table), fullOfSessions)
  // What ends a session empties its ledger, its messages and its history: it is the way out of a full campaign.
  const endsSession = (table.journal.reports?.length ?? 0) > (before?.table.journal.reports?.length ?? 0)
  must(
    bytes <= mostCampaignBytes || (before && (bytes <= before.bytes || endsSession || movesSeats)),
    `A shared campaign has space for 4 MB besides pictures and archived sessions. ${before ? 'On the Desk, the DM sees what takes it and can make space' : 'Remove something first, such as a resource pack in the Library'}; nothing was changed.`,
  )
  const texts = new Map([...(before?.texts ?? []), ...newTexts])
  if (addsTexts) assertPictures(newTexts, stores, before)
  return { campaign: { table, stores, texts, bytes }, rows, newTexts, dropsTexts }
}

function assertPictures(added: LongTexts, stores: Stores, before: StoredCampaign | undefined): void {
  must(
    !before || [...added.values()].every((text) => text.length <= mostPictureLength || !text.startsWith('data:image/')),
    'This picture is too large for a shared campaign. Choose one below 700 kB; nothing was changed.',
  )
  const total = picturesLength(stores)
  must(total <= mostPicturesLength || (before && total <= picturesLength(before.stores)), picturesTooLarge)
}

function picturesLength(stores: Stores): number {
  let total = 0
  for (const record of allRecords(stores)) for (const [, length] of longTextsOf(record)) total += length
  return total
}

/** All that a campaign takes in memory, pictures included. */
export function totalBytes({ bytes, texts, table }: Pick<StoredCampaign, 'bytes' | 'texts' | 'table'>): number {
  const names = bytesOf(table.journal.reports ?? noSessions)
  return [...texts.values()].reduce((sum, text) => sum + text.length, bytes + names)
}

const noSessions: readonly unknown[] = Object.freeze([])
