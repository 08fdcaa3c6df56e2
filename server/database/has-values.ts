import { type RawBuilder, sql, type SqlBool } from 'kysely'

/**
 * Whether a row stands as it is about to be written. The answer to a save may get lost on its way: when the same save
 * comes again, the revision has moved on, and yet nobody else has changed anything.
 */
export function hasValues(table: string, row: Readonly<Record<string, unknown>>): RawBuilder<SqlBool> {
  const isSame = Object.entries(row).map(
    ([column, value]) => sql`${sql.ref(`${table}.${column}`)} is not distinct from ${value}`,
  )
  return sql`(${sql.join(isSame, sql` and `)})`
}
