import { setTimeout as pause } from 'node:timers/promises'
import type { Kysely } from 'kysely'
import type { Schema } from './schema.ts'

/** How often a process looks whether another one still writes to the embedded database. */
export const betweenTries = 5

/**
 * Ends a turn of somebody who writes much, piece by piece: without a pause, nobody who waits would find the file free. In
 * a transaction it stays locked, whatever we do.
 */
export async function letOthersWrite(db: Kysely<Schema>): Promise<void> {
  if (!db.isTransaction) await pause(2 * betweenTries)
}
