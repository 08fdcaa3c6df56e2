import { type Kysely, sql } from 'kysely'
import type { Database } from '../database/connect.ts'
import type { Schema } from '../database/schema.ts'

/** How long anything may take that tells of the service; pages wait for twelve seconds altogether. */
export const patience = 5000

class TookTooLong extends Error {
  override name = 'TookTooLong'
  readonly code = 'TIMEOUT'

  constructor(time: number) {
    super(`There was no answer within ${time / 1000} seconds.`)
  }
}

/** Waits for some work, but not for ever. */
export async function within<T>(time: number, work: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const tooLate = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new TookTooLong(time)), time)
  })
  return Promise.race([work, tooLate]).finally(() => clearTimeout(timer))
}

/**
 * Asks the database and gives up in time. PostgreSQL ends the statement as well: it would keep its connection, and after
 * ten of them nobody got one.
 */
export function askInTime<T>({ db, type }: Database, ask: (change: Kysely<Schema>) => Promise<T>): Promise<T> {
  let isOver = false
  const work = db.transaction().execute(async (change) => {
    // Its turn came after it was given up: others wait behind it.
    if (isOver) throw new TookTooLong(patience)
    if (type === 'postgres') await sql`set local statement_timeout = ${sql.lit(patience)}`.execute(change)
    return ask(change)
  })
  return within(patience, work).finally(() => {
    isOver = true
  })
}
