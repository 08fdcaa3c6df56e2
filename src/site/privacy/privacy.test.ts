import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sql } from 'kysely'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { connectDatabase } from '../../../server/database/connect.ts'
import { migrateDatabase } from '../../../server/database/migrate.ts'
import { securityData, storedData, tablesWithoutPeople } from './stored-data.ts'

let folder: string
let db: Awaited<ReturnType<typeof connectDatabase>>['db']
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'coinreckoner-'))
  ;({ db } = await connectDatabase(`file:${join(folder, 'test.db')}`))
  await migrateDatabase(db)
})
afterAll(async () => {
  await db.destroy()
  await rm(folder, { recursive: true })
})

test('the privacy page knows of everything that the server’s database keeps', async () => {
  const tables = (await db.introspection.getTables()).map(({ name }) => name)
  const told = [...storedData, ...securityData].flatMap((data) => data.tables)
  expect([...told, ...tablesWithoutPeople].toSorted()).toEqual(tables.toSorted())
})

test('whatever names an account goes with it, or names it no longer', async () => {
  const { rows } = await sql<{ name: string }>`
    select "name" from sqlite_master as "table"
    where exists (select 1 from pragma_table_info("table"."name") where "name" = 'userId') and not exists (
      select 1 from pragma_foreign_key_list("table"."name") where "from" = 'userId' and "on_delete" <> 'NO ACTION')
  `.execute(db)
  // `deleteAccount` sees to its seats and copies itself.
  expect(rows.map(({ name }) => name).toSorted()).toEqual(['accountCopyMedia', 'seat'])
})
