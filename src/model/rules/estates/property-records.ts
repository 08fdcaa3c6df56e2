import { groupBy } from '../../base/group-by.ts'
import { recordsById } from '../../base/index-of-id.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { learnedOfSessions } from '../journal/learned-of-sessions.ts'
import { endingIn } from '../finance/health/classification-context.ts'

/** What stays of a ledger line where only the history of a property is told: a purchase names all that was bought. */
export interface PropertyRecord extends Pick<LedgerLine, 'id' | 'purseId' | 'summary' | 'copper' | 'at'> {
  boughtId?: string
}

/**
 * The property whose agreement a line settled. The line's id is that of the downtime, then that of the agreement: players
 * know of no downtimes, so it is found by its end.
 */
function settledPropertyId(lineId: string, rules: readonly FinanceRule[]): string | undefined {
  const known = recordsById(rules)
  return known.get(endingIn(lineId, '-', known) ?? '')?.holdingId
}

/** The lines that brought a property, or settled one of its agreements. Names never make a link. */
export function propertyRecords(ledger: readonly LedgerLine[], rules: readonly FinanceRule[]): PropertyRecord[] {
  return ledger.flatMap((line) => {
    const bought = line.listingPurchase?.holding ?? line.purchase?.holding
    const boughtId = bought?.kind === 'property' ? bought.id : undefined
    if (!boughtId && !(line.transactionType === 'payment' && settledPropertyId(line.id, rules))) return []
    const { id, purseId, summary, copper, at } = line
    return [{ id, purseId, summary, copper, at, ...(boughtId && { boughtId }) }]
  })
}

/** What ended sessions tell of properties. */
export const sessionPropertyRecords = learnedOfSessions(({ table: { ledger, journal } }) =>
  propertyRecords(ledger, journal.finance?.rules ?? []),
)

/** Each property's own records, the newest first. A line that several sources have counts once. */
export function recordsByProperty(
  records: Iterable<PropertyRecord>,
  rules: readonly FinanceRule[],
): ReadonlyMap<string, readonly PropertyRecord[]> {
  const lines = new Map<string, PropertyRecord>()
  for (const record of records) lines.set(record.id, record)
  const sorted = [...lines.values()].toSorted((a, b) => b.at - a.at)
  return groupBy(sorted, ({ id, boughtId }) => boughtId ?? settledPropertyId(id, rules) ?? '')
}
