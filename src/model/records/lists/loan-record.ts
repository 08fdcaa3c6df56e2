import { z } from '../../base/schema.ts'
import { byCodeUnit } from '../../base/text.ts'
import { told } from '../who-reads.ts'
import { firstOfEach, listIn, textOf, timeOf, trimmedText } from './stored-list.ts'

const statuses = ['pending', 'approved', 'denied'] as const

/** A character's wish for a loan, which the DM decides once. */
export const loanRecordSchema = z.object({
  id: z.string(),
  at: z.number(),
  purseId: z.string(),
  purseName: z.string(),
  /** Who asks, where several players spend from the purse. */
  askedBy: told(z.string().optional()),
  copper: z.number(),
  note: z.string(),
  status: z.enum(statuses),
})

export type LoanRecord = z.infer<typeof loanRecordSchema>

/** The loan requests that can be read, oldest first. */
export function readLoanRecords(stored: unknown): LoanRecord[] {
  const loans = listIn(stored, 'loans').flatMap((entry): LoanRecord[] => {
    const loan = {
      id: textOf(entry['id']),
      at: timeOf(entry['at']),
      purseId: textOf(entry['purseId']),
      purseName: trimmedText(entry['purseName']),
      copper: Math.round(Number(entry['copper'])),
      note: trimmedText(entry['note']),
      ...(textOf(entry['askedBy']) && { askedBy: textOf(entry['askedBy']) }),
    }
    const status = statuses.find((known) => known === entry['status'])
    const isWhole = loan.id && loan.purseId && loan.purseName && loan.note && Number.isFinite(loan.copper)
    return status && isWhole && loan.copper > 0 ? [{ ...loan, status }] : []
  })
  return firstOfEach(loans, 'id').toSorted(byTime)
}

/** Requests of two devices together: the incoming ones win, unless `keepDecided` and the held one was decided already. */
export function mergeRequestRecords<T extends { id: string; at: number; status: string }>(
  held: readonly T[],
  incoming: readonly T[],
  keepDecided = false,
): T[] {
  const merged = new Map(held.map((record) => [record.id, record]))
  for (const record of incoming) {
    const known = merged.get(record.id)
    if (!keepDecided || !known || known.status === 'pending') merged.set(record.id, record)
  }
  return [...merged.values()].toSorted(byTime)
}

function byTime(a: { id: string; at: number }, b: { id: string; at: number }): number {
  return a.at - b.at || byCodeUnit(a.id, b.id)
}
