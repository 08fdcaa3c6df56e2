/*
 * Runs one maintenance command from the terminal and prints what it gives back. Usage, settings
 * and the state of the database are checked first, then the database is migrated, and the command
 * comes last, so a mistake in the call changes nothing. Errors that have a sentence end as that
 * sentence with exit code 1; others are thrown on.
 */
import { statSync } from 'node:fs'
import type { Kysely } from 'kysely'
import { must } from '#model/base/refusal.ts'
import { deleteAccount, nameOwner, newRecoveryKey } from './accounts/administration.ts'
import { connectDatabase } from './database/connect.ts'
import { migrateDatabase } from './database/migrate.ts'
import type { Schema } from './database/schema.ts'
import { faultSentence } from './fault-sentence.ts'
import { forgetSharedSecret } from './secret.ts'
import { readSettings, SettingFault } from './settings.ts'

interface Command {
  takes: string
  /** Gives what to say when it is done. */
  run: (db: Kysely<Schema>, argument: string) => Promise<string>
}

/** Each has its file in server/commands/, by which it is called. */
const commands: Record<string, Command> = {
  'delete-account': {
    takes: 'EMAIL',
    async run(db, email) {
      await deleteAccount(db, email)
      return `The account of ${email} is deleted, with everything that belonged to it.`
    },
  },
  'forget-secret': {
    takes: 'YES',
    async run(db, answer) {
      // Stands before the forgetting, and only the exact word passes: `yes` is refused.
      must(answer === 'YES', 'Nothing was changed. Write YES behind the command to forget the secret for good.')
      await forgetSharedSecret(db)
      return 'The next server that starts gives this database its own secret. Everybody has to sign in and to join again.'
    },
  },
  'name-owner': {
    takes: 'EMAIL',
    async run(db, email) {
      await nameOwner(db, email)
      return `${email} owns this site now.`
    },
  },
  'new-recovery-key': {
    takes: 'EMAIL',
    async run(db, email) {
      const key = await newRecoveryKey(db, email)
      return `The new recovery key of ${email} is ${key}. It sets a new password under “Forgot your password?”, once.`
    },
  },
}

/** Runs a command of the person at the terminal on the database that the server's settings name, also while it runs. */
async function administer([name = '', argument, ...more]: string[]): Promise<string> {
  const command = commands[name]
  // An empty argument counts as missing, and a further word is refused rather than ignored.
  if (!command || !argument || more.length)
    throw new SettingFault(`Usage: node server/commands/${name}.ts ${command?.takes}`)
  const { databaseUrl } = readSettings(process.env)
  // `file:data/a.db` gives `data/a.db`; an address of another kind gives undefined and skips the
  // look at the disk.
  const file = /^file:(.*)/.exec(databaseUrl)?.[1]
  // Comes before connecting, since SQLite by default creates a file that is missing, and a
  // mistyped path would then look like an empty database.
  if (file && !statSync(file, { throwIfNoEntry: false }))
    throw new SettingFault(`There is no data at ${file}. Set DATA_DIR and DATABASE_URL as the server has them.`)
  const { db } = await connectDatabase(databaseUrl)
  try {
    // Has to come before the migration, so that a database without this table is refused as it was
    // found.
    if (!(await db.introspection.getTables()).some((table) => table.name === 'room'))
      throw new SettingFault(
        'No server has used this database yet. Set DATA_DIR and DATABASE_URL as the server has them.',
      )
    await migrateDatabase(db)
    // The `await` is needed: without it, `finally` would close the connection while the command
    // still runs.
    return await command.run(db, argument)
  } finally {
    await db.destroy()
  }
}

try {
  console.log(await administer(process.argv.slice(2)))
} catch (error) {
  const sentence = faultSentence(error)
  if (!sentence) throw error
  console.error(sentence)
  // Setting the code instead of exiting at once lets pending output be written.
  process.exitCode = 1
}
