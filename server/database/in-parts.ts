import type { Kysely } from 'kysely'
import { letOthersWrite } from './let-others-write.ts'
import { firstThatFit } from './growth.ts'
import type { Schema } from './schema.ts'

/** Databases take some ten thousand values in one statement. */
const rowsAtOnce = 1000

/** Goes through a list in parts of which each fits into one statement. */
export function* inParts<T>(list: readonly T[]): Generator<readonly T[]> {
  for (let start = 0; start < list.length; start += rowsAtOnce) yield list.slice(start, start + rowsAtOnce)
}

/** So much is written at a stretch, if nothing is longer. */
const bytesAtOnce = 1_000_000

/** Writes rows with long texts, a few at a time. Others have their turn in between, unless a transaction keeps them off. */
export async function writeInTurns<T extends { text: string }>(
  db: Kysely<Schema>,
  rows: readonly T[],
  write: (some: readonly T[]) => Promise<unknown>,
): Promise<void> {
  const sized = rows.map((row) => ({ row, bytes: row.text.length }))
  for (const part of inParts(sized))
    for (let left = part; left.length > 0;) {
      const some = firstThatFit(left, bytesAtOnce)
      left = left.slice(some.length)
      await write(some.map(({ row }) => row))
      await letOthersWrite(db)
    }
}
