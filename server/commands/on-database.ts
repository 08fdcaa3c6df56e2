import type { Kysely } from 'kysely'
import { Refusal } from '#model/base/refusal.ts'
import { connectDatabase } from '../database/connect.ts'
import { migrateDatabase } from '../database/migrate.ts'
import type { Schema } from '../database/schema.ts'
import { readSettings, SettingFault } from '../settings.ts'

/**
 * Runs a command of the person at the terminal on the database that the server's settings name, also while the server
 * runs. The command is given its one argument, and returns what to say when it is done.
 */
export async function onDatabase(
  usage: string,
  run: (db: Kysely<Schema>, argument: string) => Promise<string>,
): Promise<void> {
  const [argument, ...more] = process.argv.slice(2)
  try {
    if (!argument || more.length) throw new SettingFault(`Usage: ${usage}`)
    const { db } = await connectDatabase(readSettings(process.env).databaseUrl)
    try {
      await migrateDatabase(db)
      console.log(await run(db, argument))
    } finally {
      await db.destroy()
    }
  } catch (error) {
    if (!(error instanceof Refusal || error instanceof SettingFault)) throw error
    console.error(error.message)
    process.exitCode = 1
  }
}
