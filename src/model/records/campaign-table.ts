import type { ImportedSheet } from './characters/imported-sheet.ts'
import type { Purse } from './characters/purse.ts'
import type { Holding } from './items/holding.ts'
import type { Journal } from './journal/journal.ts'
import type { LedgerLine } from './ledger/ledger-line.ts'
import type { LoanRecord } from './lists/loan-record.ts'
import type { ChatNote } from './notes/chat-note.ts'
import type { RealmConditions } from './realm.ts'
import type { Shop } from './shops/shop.ts'
import type { StockLine } from './shops/stock-line.ts'
import type { Listing } from './trade/listing.ts'

/** The stores that are lists, with the record each of them holds. */
export interface TableRecords {
  purses: Purse
  holdings: Holding
  shops: Shop
  stock: StockLine
  ledger: LedgerLine
  listings: Listing
  loans: LoanRecord
  sheets: ImportedSheet
  handouts: { id: string }
  notes: ChatNote
}

export type FrozenLists = { readonly [K in keyof TableRecords]: readonly Readonly<TableRecords[K]>[] }
export type DraftLists = { [K in keyof TableRecords]: TableRecords[K][] }

/**
 * One campaign's whole state. A table is deeply frozen: every change makes a new table in which untouched records are
 * the very same objects, and that identity is what checks, views, storage and screens go by.
 * Change one only through a draft (`TableDraft`).
 */
export type CampaignTable = FrozenLists & {
  readonly realm: Readonly<RealmConditions>
  readonly journal: Readonly<Journal>
}

/** A table under change, inside a command. Records and lists may be written in place. */
export type TableDraft = DraftLists & {
  realm: RealmConditions
  journal: Journal
}
