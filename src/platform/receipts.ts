/*
 * Holds the one receipt that is open and tells subscribers when it changes; two lookups find the
 * ledger lines and the holding that belong to a receipt.
 */
import type { Holding } from '#model/records/items/holding.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { byCodeUnit } from '#model/base/text.ts'
import { createListeners } from './listeners.ts'

/** What the receipt view shows: what one action booked, and what it brought. */
export interface Receipt {
  title: string
  holdingId?: string
  commandId?: string
}

const { subscribe, notify } = createListeners()
let viewed: Receipt | null = null

export const subscribeReceipt = subscribe

export function getReceipt(): Receipt | null {
  return viewed
}

export function openReceipt(receipt: Receipt): void {
  // Set before `notify`, so that a listener that calls `getReceipt` gets the new one.
  viewed = receipt
  notify()
}

export function closeReceipt(): void {
  viewed = null
  notify()
}

/** The lines that one command booked, with what reversed them later. */
export function ledgerChain(lines: readonly LedgerLine[], commandId: string): LedgerLine[] {
  // The hyphen matters: `c1` owns `c1-2`, but not `c10`.
  const isOwn = ({ id }: LedgerLine) => id === commandId || id.startsWith(`${commandId}-`)
  const own = new Set(lines.filter(isOwn).map((line) => line.id))
  // Reversals are found through the line they reverse, as their own ids needn't begin with the
  // command's. Lines of the same time are ordered by id.
  return lines
    .filter((line) => own.has(line.id) || (line.reversalOf !== undefined && own.has(line.reversalOf)))
    .toSorted((a, b) => a.at - b.at || byCodeUnit(a.id, b.id))
}

export function receiptHolding(holdings: readonly Holding[], id: string | undefined): Holding | undefined {
  // A holding that is used up, with quantity 0, counts as not found.
  return id === undefined ? undefined : holdings.find((holding) => holding.id === id && holding.quantity > 0)
}
