import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { id, storedId, time } from '../fields.ts'

/** Ids as the ledger has them: those of trades are longer than other ids may be. */
const ledgerIds = z.array(storedId)

export const playSessionSchema = z.object({
  id,
  name: z.string().min(1).max(100),
  startedAt: time,
  /** Absent while it goes on. */
  endedAt: time.optional(),
  /**
   * The ledger lines that there were when it started, and when it ended. Players could count by them what moved unseen: their
   * sums go by the time.
   */
  startLedgerIds: dmOnly(ledgerIds.optional()),
  endLedgerIds: dmOnly(ledgerIds.optional()),
})

export type PlaySession = z.infer<typeof playSessionSchema>

/** "Session 4 · The toll road", and "Session 4" as it is: such a name tells the number already. */
export function numberedSession(name: string, number: number): string {
  return /^session\s*\d/i.test(name) ? name : `Session ${number} · ${name}`
}
