import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { emptyStores, type Stores, storesOf } from './campaign-stores.ts'
import { type LongTexts, writeBody } from './record-body.ts'
import { changesBetween } from './record-changes.ts'

/** What a campaign may hold, without pictures and archived sessions. */
export const mostCampaignBytes = 4_000_000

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
}

/** What has to be written when a campaign becomes this one. */
export function changedCampaign(before: StoredCampaign | undefined, table: CampaignTable): ChangedCampaign {
  if (before?.table === table) {
    const { stores, texts, bytes } = before
    return { campaign: { table, stores, texts, bytes }, rows: [], newTexts: new Map() }
  }
  const stores = storesOf(table, before?.stores)
  const newTexts = new Map<string, string>()
  const bodyOf = (record: unknown) =>
    record === undefined
      ? ''
      : writeBody(record, (hash, text) => {
          if (!before?.texts.has(hash)) newTexts.set(hash, text)
        })

  let bytes = before?.bytes ?? 0
  let growth = 0
  const rows = changesBetween(before?.stores ?? emptyStores, stores).flatMap(({ store, id, was, is }) => {
    const [old, body] = [bodyOf(was), bodyOf(is)]
    const change = Buffer.byteLength(body) - Buffer.byteLength(old)
    bytes += change
    // Sessions that are still on their way must reach a campaign that is full by now.
    if (store !== 'journal.reports.') growth += change
    return body === old ? [] : { store, id, body }
  })
  must(
    bytes <= mostCampaignBytes || growth <= 0,
    'A shared campaign has room for 4 MB besides pictures and archived sessions. Remove something first; nothing was changed.',
  )
  return { campaign: { table, stores, texts: new Map([...(before?.texts ?? []), ...newTexts]), bytes }, rows, newTexts }
}

/** All that a campaign takes in memory, pictures included. */
export function totalBytes({ bytes, texts }: Pick<StoredCampaign, 'bytes' | 'texts'>): number {
  return [...texts.values()].reduce((sum, text) => sum + text.length, bytes)
}
