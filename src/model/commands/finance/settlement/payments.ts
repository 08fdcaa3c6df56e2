import { derivedId } from '../../../base/derived-id.ts'
import { cutText } from '../../../base/text.ts'
import { daysAsOne, settled } from '../../../rules/ledger/daily-summary.ts'
import { type FinanceMovement, postFinanceMovement } from '../post-finance-movement.ts'
import type { SettledDays, SettlementStep } from './settlement-step.ts'

/**
 * All coins that agreements and properties moved on these days. What came in goes first: it may have paid for the rest, in
 * an order that only the days knew.
 */
export const moveCoins: SettlementStep = (context, days) => {
  const movements = [...agreementMovements(days), ...estateMovements(days)]
  for (const movement of movements) if (movement.copper > 0) postFinanceMovement(context, movement)
  for (const movement of movements) if (movement.copper <= 0) postFinanceMovement(context, movement)
}

function agreementMovements({ quote: { lines, loans }, receipt }: SettledDays): FinanceMovement[] {
  return lines.flatMap(({ id, name, purseId, kind, paid }) => {
    const lenderId = kind === 'loan' ? loans.find((loan) => loan.id === id)?.lenderId : undefined
    const transfer = Boolean(lenderId)
    const text = `${receipt.name}: ${name}`
    const copper = kind === 'income' ? paid : -paid
    const movement = { id: derivedId(receipt.id, `-${id}`), purseId, copper, text, transfer }
    if (!lenderId) return [movement]
    const repaid = { purseId: lenderId, copper: paid, text: `${text} repayment`, transfer }
    return [movement, { id: derivedId(receipt.id, `-${id}-lender`), ...repaid }]
  })
}

/** What a ship or a project took on each of some days is one line: of a year, nobody could read hundreds. */
function estateMovements({ estates, receipt }: SettledDays): FinanceMovement[] {
  const told = (estates?.movements ?? []).map((line) => ({ ...line, summary: `${settled}${line.summary}` }))
  return daysAsOne(told).map(({ id, purseId, copper, summary, at: _, ...line }) => ({
    id: derivedId(receipt.id, `-${id}`),
    purseId,
    copper,
    text: cutText(summary.slice(settled.length), 450),
    line,
  }))
}
