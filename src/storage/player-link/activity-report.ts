/*
 * Turns what a player did on their own device into a report, and reads such a report back from
 * loose fields. `buildActivityReport` cuts the device's table down to the purses and shops of the
 * seat, and the ledger also to the time since the seat opened. `parseActivityReport` checks the
 * required lists and then rebuilds the report field by field. Both send the optional lists through
 * `ownLists`, so the same narrowing applies when a report is made and when it is read.
 */
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type GiftRecord, readGiftRecords } from '#model/records/lists/gift-record.ts'
import { readImportedSheets } from '#model/records/lists/imported-sheets.ts'
import { readLoanRecords } from '#model/records/lists/loan-record.ts'
import { readSaleRecords, type SaleRecord } from '#model/records/lists/sale-record.ts'
import { fieldsOf, listIn, type StoredFields, textOf, timeOf } from '#model/records/lists/stored-list.ts'
import { normalizeMessages } from '#model/records/notes/chat-note.ts'
import { canSeeNote } from '#model/rules/journal/can-see-note.ts'
import { randomId } from '#contract/cryptography.ts'
import type { Seat } from '../device/seat.ts'
import { isReadablePurse } from './player-file.ts'

/** What a player did on a device of their own, on its way to the DM. */
export interface ActivityReport
  extends
    Pick<CampaignTable, 'purses' | 'holdings' | 'ledger'>,
    Partial<Pick<CampaignTable, 'notes' | 'loans' | 'sheets'>> {
  kind: 'velto-bill'
  version: 1
  /**
   * Approval keeps the ids of the reports it took in and skips one that comes again. A report
   * without an id goes without that check.
   */
  reportId?: string
  /** What the player's device had when it took its copy. */
  base?: unknown
  exportedAt: number
  /**
   * Ledger lines, gifts, loans and sales count from this moment on, the moment itself included.
   * Purses and holdings are given as they stand.
   */
  openedAt: number
  purseIds: readonly string[]
  shopIds: readonly string[]
  /**
   * Here `null` means a quantity that never runs out, not an unknown one.
   */
  stock: readonly { id: string; quantity: number | null }[]
  /** The device became the DM's in between. */
  switchedToDm: boolean
  gifts?: readonly GiftRecord[]
  sales?: readonly SaleRecord[]
}

/** The lists that a report may do without, narrowed to what its seat did since it opened. */
function ownLists(given: StoredFields, { purseIds, openedAt }: Pick<ActivityReport, 'purseIds' | 'openedAt'>) {
  const isOwn = ({ purseId }: { purseId: string }) => purseIds.includes(purseId)
  const isNew = ({ at }: { at: number }) => at >= openedAt
  const seat = { role: 'player', purseIds } as const
  // Gifts belong to their giver, so they are matched by `fromId`. Notes and sheets have no time
  // limit: notes go by what the player may see, sheets by their purse. Loans that are no longer
  // pending stay out.
  const lists = {
    notes: normalizeMessages(given['notes']).filter((note) => canSeeNote(note, seat)),
    gifts: readGiftRecords(given['gifts']).filter((gift) => purseIds.includes(gift.fromId) && isNew(gift)),
    loans: readLoanRecords(given['loans']).filter((loan) => isOwn(loan) && isNew(loan) && loan.status === 'pending'),
    sales: readSaleRecords(given['sales']).filter((sale) => isOwn(sale) && isNew(sale)),
    sheets: readImportedSheets(given['sheets']).filter(isOwn),
  }
  // Empty lists are dropped, so that an optional field is absent instead of holding an empty list.
  return Object.fromEntries(Object.entries(lists).filter(([, list]) => list.length > 0))
}

export interface PlayerDevice {
  table: CampaignTable
  shareBase: unknown
  gifts: readonly GiftRecord[]
  sales: readonly SaleRecord[]
}

export function buildActivityReport(
  { table, shareBase, gifts, sales }: PlayerDevice,
  { purseIds, shopIds, openedAt, elevated }: Seat,
): ActivityReport {
  const own = new Set(purseIds)
  const shops = new Set(shopIds)
  // Spread from the set, so an id that the seat lists twice appears once in the report.
  const since = { purseIds: [...own], openedAt }
  return {
    kind: 'velto-bill',
    reportId: randomId(),
    ...(shareBase !== undefined && { base: shareBase }),
    version: 1,
    exportedAt: Date.now(),
    ...since,
    shopIds: [...shops],
    purses: table.purses.filter(({ id }) => own.has(id)),
    holdings: table.holdings.filter(({ purseId }) => own.has(purseId)),
    stock: table.stock.filter(({ shopId }) => shops.has(shopId)).map(({ id, quantity }) => ({ id, quantity })),
    ledger: table.ledger.filter(({ at, purseId }) => at >= openedAt && own.has(purseId)),
    switchedToDm: elevated,
    ...ownLists({ notes: table.notes, loans: table.loans, sheets: table.sheets, gifts, sales }, since),
  }
}

export function parseActivityReport(given: StoredFields): ActivityReport {
  const lists = ['purses', 'holdings', 'stock', 'ledger', 'purseIds', 'shopIds'] as const
  // The cast only gives the fields a type. Nothing is known of their contents until the check that
  // follows.
  const { purses, holdings, ledger } = given as unknown as ActivityReport
  // The order counts: the names are tested first, so `purses.every` and `holdings.every` run only
  // on real arrays. One unreadable purse or holding refuses the whole report, while faulty stock
  // rows and ledger lines are left out one by one further down.
  must(
    lists.every((name) => Array.isArray(given[name])) && purses.every(isReadablePurse) && holdings.every(fieldsOf),
    'That activity report is incomplete.',
  )
  const textsIn = (name: string) => (given[name] as unknown[]).map(textOf).filter(Boolean)
  const since = { purseIds: textsIn('purseIds'), openedAt: timeOf(given['openedAt']) }
  // Only the fields named here get through. A stock row whose quantity is the text "3" is dropped,
  // as `Number.isFinite` takes numbers only. An export time that reads as 0 becomes the present
  // time, and `switchedToDm` counts only when it is exactly true.
  return {
    kind: 'velto-bill',
    version: 1,
    ...(typeof given['reportId'] === 'string' && { reportId: given['reportId'] }),
    ...(given['base'] !== undefined && { base: given['base'] }),
    exportedAt: timeOf(given['exportedAt']) || Date.now(),
    ...since,
    shopIds: textsIn('shopIds'),
    purses,
    holdings,
    stock: listIn(given, 'stock').flatMap(({ id, quantity }) =>
      textOf(id) && (quantity === null || Number.isFinite(quantity))
        ? [{ id: textOf(id), quantity: quantity as number | null }]
        : [],
    ),
    ledger: ledger.filter((line) => {
      const { id, purseId, summary } = fieldsOf(line) ?? {}
      return textOf(id) && textOf(purseId) && textOf(summary)
    }),
    switchedToDm: given['switchedToDm'] === true,
    ...ownLists(given, since),
  }
}
