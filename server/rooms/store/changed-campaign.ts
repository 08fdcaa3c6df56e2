import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { emptyStores, type Stores, storesOf } from './campaign-stores.ts'
import { type LongTexts, writeBody } from './record-body.ts'
import { changesBetween } from './record-changes.ts'

/** What a campaign may hold, without pictures and archived sessions. */
export const mostCampaignBytes = 4_000_000

/** A picture that somebody sets may be ten times as long as the application makes it. */
const mostPictureLength = 1_000_000

/** All pictures of a campaign together; a device may bring that many along when it goes online. */
const mostPicturesLength = 64_000_000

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

/** What has to be written when a campaign becomes this one. */
export function changedCampaign(before: StoredCampaign | undefined, table: CampaignTable): ChangedCampaign {
  if (before?.table === table) {
    const { stores, texts, bytes } = before
    return { campaign: { table, stores, texts, bytes }, rows: [], newTexts: new Map(), dropsTexts: false }
  }
  const stores = storesOf(table, before?.stores)
  const newTexts = new Map<string, string>()
  const dropped = new Set<string>()
  const bodyOf = (record: unknown, keepText: (hash: string, text: string) => void) =>
    record === undefined ? '' : writeBody(record, keepText)
  let growth = 0
  const rows = changesBetween(before?.stores ?? emptyStores, stores).flatMap(({ store, id, was, is }) => {
    const named = new Set<string>()
    const body = bodyOf(is, (hash, text) => {
      named.add(hash)
      if (!before?.texts.has(hash)) newTexts.set(hash, text)
    })
    const old = bodyOf(was, (hash) => {
      if (!named.has(hash)) dropped.add(hash)
    })
    growth += Buffer.byteLength(body) - Buffer.byteLength(old)
    return body === old ? [] : { store, id, body }
  })
  const bytes = (before?.bytes ?? 0) + growth
  // What ends a session empties its ledger, its messages and its history: it is the way out of a full campaign.
  const endsSession = (table.journal.reports?.length ?? 0) > (before?.table.journal.reports?.length ?? 0)
  must(
    bytes <= mostCampaignBytes || growth <= 0 || (before && endsSession),
    `A shared campaign has room for 4 MB besides pictures and archived sessions. ${before ? 'On the Desk, the DM sees what takes it and can make room' : 'Remove something first'}; nothing was changed.`,
  )
  const texts = new Map([...(before?.texts ?? []), ...newTexts])
  if (newTexts.size > 0) assertPictures(newTexts, texts, before !== undefined)
  return { campaign: { table, stores, texts, bytes }, rows, newTexts, dropsTexts: dropped.size > 0 }
}

function assertPictures(added: LongTexts, all: LongTexts, isPlayed: boolean): void {
  must(
    !isPlayed || [...added.values()].every(({ length }) => length <= mostPictureLength),
    'This picture is too large for a shared campaign. Choose one below 700 kB; nothing was changed.',
  )
  must(
    totalLength(all) <= mostPicturesLength,
    'The pictures of this campaign are too large together. Remove some first; nothing was changed.',
  )
}

const totalLength = (texts: LongTexts) => [...texts.values()].reduce((sum, { length }) => sum + length, 0)

/** All that a campaign takes in memory, pictures included. */
export function totalBytes({ bytes, texts }: Pick<StoredCampaign, 'bytes' | 'texts'>): number {
  return bytes + totalLength(texts)
}
