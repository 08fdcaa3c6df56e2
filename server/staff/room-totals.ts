import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { isVoidLine, voidedLineId } from '#model/rules/ledger/voided-line.ts'
import { isNpcCharacter } from '#model/rules/party/character-placement.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'

/** What a shared campaign adds to the totals of the site; money is in copper. */
export const noTotals = {
  spentCopper: 0,
  purchaseCopper: 0,
  paymentCopper: 0,
  salesCopper: 0,
  loanCopper: 0,
  debtCopper: 0,
  purchaseCount: 0,
  paymentCount: 0,
  saleCount: 0,
  transactionCount: 0,
  unclassifiedCount: 0,
  playerCharacters: 0,
  npcCharacters: 0,
  partyFunds: 0,
  inventoryQuantity: 0,
  inventoryValueCopper: 0,
  sessions: 0,
  completedSessions: 0,
  appliedDowntimeDays: 0,
}

export type Totals = typeof noTotals

/** As much of a ledger line as the totals need. */
export type MoneyLine = Pick<LedgerLine, 'id' | 'transactionType' | 'copper'> & {
  /** The line that this one takes back. */
  voids?: string
}

/** Movements between purses count nowhere. */
export function moneyLines(ledger: readonly LedgerLine[]): MoneyLine[] {
  return ledger.flatMap((line) => {
    const { id, transactionType, copper } = line
    if (isVoidLine(line)) return { id, transactionType: 'void', copper: 0, voids: voidedLineId(line) }
    return transactionType === 'transfer' ? [] : { id, transactionType, copper }
  })
}

/** Adds up without leaving the whole numbers that a page can read exactly. */
export function add(totals: Totals, more: Partial<Totals>): void {
  for (const [name, value] of Object.entries(more) as [keyof Totals, number][]) {
    const sum = totals[name] + value
    totals[name] = Math.max(-Number.MAX_SAFE_INTEGER, Math.min(Number.MAX_SAFE_INTEGER, sum))
  }
}

/** Sums up a campaign, with the money of its ended sessions. */
export function totalsOf(table: CampaignTable, endedSessions: readonly (readonly MoneyLine[])[]): Totals {
  const totals = { ...noTotals }
  // A session that was brought along may hold lines of an earlier one.
  const lines = new Map([...endedSessions.flat(), ...moneyLines(table.ledger)].map((line) => [line.id, line]))
  for (const { voids } of lines.values()) if (voids !== undefined) lines.delete(voids)
  for (const line of lines.values()) add(totals, moneyTotals(line))

  const { purses, holdings, journal } = table
  for (const purse of purses) {
    if (purse.kind !== 'character') continue
    add(totals, isNpcCharacter(table, purse) ? { npcCharacters: 1 } : { playerCharacters: 1 })
  }
  for (const { quantity, unitCopper } of holdings)
    add(totals, { inventoryQuantity: quantity, inventoryValueCopper: quantity * unitCopper })
  const { loans = [], downtime = [] } = journal.finance ?? {}
  for (const { principal, interest } of loans) add(totals, { debtCopper: principal + interest })
  for (const { status, days } of downtime) if (status === 'applied') add(totals, { appliedDowntimeDays: days })

  // What was played without starting a session is archived as one all the same.
  const archived = (journal.reports ?? []).map(({ id }) => id)
  const ended = journal.sessions.flatMap(({ id, endedAt }) => (endedAt === undefined ? [] : id))
  add(totals, {
    partyFunds: partyFunds(table).length,
    sessions: new Set([...archived, ...journal.sessions.map(({ id }) => id)]).size,
    completedSessions: new Set([...archived, ...ended]).size,
  })
  return totals
}

function moneyTotals({ transactionType, copper }: MoneyLine): Partial<Totals> {
  if (transactionType === 'void') return {}
  const one = { transactionCount: 1 }
  if (transactionType === undefined) return { ...one, unclassifiedCount: 1 }
  const [paid, received] = [Math.max(0, -copper), Math.max(0, copper)]
  if (transactionType === 'purchase' && copper <= 0)
    return { ...one, purchaseCount: 1, purchaseCopper: paid, spentCopper: paid }
  if (transactionType === 'payment' && copper <= 0)
    return { ...one, paymentCount: 1, paymentCopper: paid, spentCopper: paid }
  if (transactionType === 'sale' && copper >= 0) return { ...one, saleCount: 1, salesCopper: received }
  return transactionType === 'loan' ? { ...one, loanCopper: received } : one
}
