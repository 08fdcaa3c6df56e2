import Sqlite from 'better-sqlite3'
import { Kysely, sql, SqliteAdapter, SqliteDialect } from 'kysely'
import type { Migrator } from 'kysely/migration'

export type MigratorOf = <S>(db: Kysely<S>) => Migrator

/**
 * Embedded databases weren't always updated in a transaction: where an update was broken off then, the next try fails over
 * what is there already. Nobody has ever used that, so it goes. Tells whether there was anything.
 */
export async function removeHalfUpdate<S>(db: Kysely<S>, migratorOf: MigratorOf): Promise<boolean> {
  if (!(db.getExecutor().adapter instanceof SqliteAdapter)) return false
  return db.transaction().execute(async (transaction) => {
    const steps = await migratorOf(transaction).getMigrations()
    const next = steps.findIndex(({ executedAt }) => !executedAt)
    if (next === -1) return false
    const made = await madeBy(migratorOf, next)
    for (let found = false; ; found = true) {
      // One at a time, since a table takes its indexes and columns along.
      const removal = (await removals(transaction)).find((each) => made.includes(each))
      if (removal === undefined) return found
      await sql.raw(removal).execute(transaction)
    }
  })
}

/** What one step of the update makes, seen on an empty database: the statements that remove each of it. */
async function madeBy(migratorOf: MigratorOf, step: number): Promise<string[]> {
  const empty = new Kysely<unknown>({ dialect: new SqliteDialect({ database: new Sqlite(':memory:') }) })
  const migrator = migratorOf(empty)
  for (let done = 0; done < step; done += 1) await migrator.migrateUp()
  const before = await removals(empty)
  await migrator.migrateUp()
  const after = await removals(empty)
  await empty.destroy()
  return after.filter((each) => !before.includes(each))
}

/** How each index, table and column could be removed, in an order in which that works. */
async function removals<S>(db: Kysely<S>): Promise<string[]> {
  const { rows } = await sql<{ removal: string }>`
    select 1 as "place", 'drop index "' || "name" || '"' as "removal"
      from "sqlite_master" where "type" = 'index' and "sql" is not null
    union all select 2, 'drop table "' || "name" || '"' from "sqlite_master" where "type" = 'table'
    union all select 3, 'alter table "' || "made"."name" || '" drop column "' || "column"."name" || '"'
      from "sqlite_master" as "made", pragma_table_info("made"."name") as "column" where "made"."type" = 'table'
    order by "place"`.execute(db)
  return rows.map(({ removal }) => removal)
}
