import { expect, test } from 'vitest'
import { connectDatabase } from '../../../server/database/connect.ts'
import { migrateDatabase } from '../../../server/database/migrate.ts'
import { securityData, storedData, tablesWithoutPeople } from './stored-data.ts'

test('the privacy page knows of everything that the server’s database keeps', async () => {
  const { db } = await connectDatabase('file::memory:')
  await migrateDatabase(db)
  const tables = (await db.introspection.getTables()).map(({ name }) => name)
  await db.destroy()
  const told = [...storedData, ...securityData].flatMap((data) => data.tables)
  expect([...told, ...tablesWithoutPeople].toSorted()).toEqual(tables.toSorted())
})
