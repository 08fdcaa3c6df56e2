/*
 * Describes for each section which record of the store holds it and how its value is turned into
 * that record and back. The list sections share their id and writing through `listSection` and add
 * a reader of their own.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readImportedSheets } from '#model/records/lists/imported-sheets.ts'
import { readLoanRecords } from '#model/records/lists/loan-record.ts'
import { readListingRecords } from '#model/records/lists/read-listings.ts'
import { normalizeMessages } from '#model/records/notes/chat-note.ts'
import { normalizeHandouts } from '#model/records/notes/handout.ts'

/** The parts of a campaign that are kept whole, each as one record of the `meta` store. */
export const metaSections: { readonly [K in MetaSection]: Section<K> } = {
  realm: { id: 'settings', read: (record) => record, write: (realm) => ({ ...realm }) },
  listings: { ...listSection('listings'), read: readListingRecords },
  loans: { ...listSection('loans'), read: readLoanRecords },
  sheets: { ...listSection('sheets'), read: readImportedSheets },
  notes: { ...listSection('notes', 'chat'), read: normalizeMessages },
  handouts: { ...listSection('handouts'), read: normalizeHandouts },
}

export type MetaSection = 'realm' | 'listings' | 'loans' | 'sheets' | 'notes' | 'handouts'

type StoredRecord = Record<string, unknown>

interface Section<K extends MetaSection> {
  /** The record's id in the store. */
  id: string
  /**
   * Gets undefined where nothing was stored yet. The realm's reader passes that on as it is, and
   * `readTable` normalizes it afterwards.
   */
  read: (record: StoredRecord | undefined) => unknown
  /**
   * The result carries no id, which stands beside it in the section.
   */
  write: (value: CampaignTable[K]) => StoredRecord
}

/**
 * Field and id differ only for notes: their record is `chat`, with the list under `notes`.
 */
function listSection<K extends MetaSection>(field: K, id: string = field) {
  return {
    id,
    write: (list: CampaignTable[K]) => ({ [field]: list }),
  }
}
