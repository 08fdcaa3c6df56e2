import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { connectDatabase } from '../../../server/database/connect.ts'
import { migrateDatabase } from '../../../server/database/migrate.ts'
import { securityData, storedData, tablesWithoutPeople } from './stored-data.ts'

test('the privacy page knows of everything that the server’s database keeps', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-'))
  const { db } = await connectDatabase(`file:${join(folder, 'test.db')}`)
  await migrateDatabase(db)
  const tables = (await db.introspection.getTables()).map(({ name }) => name)
  await db.destroy()
  await rm(folder, { recursive: true })
  const told = [...storedData, ...securityData].flatMap((data) => data.tables)
  expect([...told, ...tablesWithoutPeople].toSorted()).toEqual(tables.toSorted())
})
