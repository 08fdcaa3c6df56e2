import { randomBytes } from 'node:crypto'
import { chmod, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { Kysely } from 'kysely'
import type { Schema } from './database/schema.ts'
import { keyedHash } from './keyed-hash.ts'
import { makeFolder } from './make-folder.ts'
import { SettingFault } from './settings.ts'

/**
 * The key that this server signs and hashes with. It is made at the first start, readable by its owner only; a built-in
 * one would let anybody who reads the source sign in as anybody.
 */
export async function readServerSecret(dataFolder: string): Promise<string> {
  const file = join(dataFolder, 'secret')
  makeFolder(dataFolder)
  try {
    await writeFile(file, randomBytes(32).toString('hex'), { flag: 'wx', mode: 0o600, flush: true })
  } catch (error) {
    if (!(error instanceof Error && 'code' in error && error.code === 'EEXIST')) throw error
  }
  await chmod(file, 0o600)
  let secret = ''
  // Another server that starts at this moment may still be writing it.
  for (let pause = 5; pause < 1000; pause *= 2) {
    secret = (await readFile(file, 'utf8')).trim()
    if (secret.length >= 64) return secret
    await setTimeout(pause)
  }
  if (secret)
    throw new SettingFault(`The secret in ${file} is damaged. Restore it, or remove it to sign everybody out.`)
  // A first start that was broken off, as by a full disk, left an empty file.
  await rm(file)
  return readServerSecret(dataFolder)
}

/**
 * Refuses a secret that isn't the one of the database. A server with its own would take everybody's seat in a shared
 * campaign for a stranger's, and their devices would give up their copies.
 */
export async function assertSharedSecret(db: Kysely<Schema>, secret: string): Promise<void> {
  const fingerprint = keyedHash(secret)('fingerprint', '')
  await db.transaction().execute(async (transaction) => {
    const insert = transaction.insertInto('serverSecret').values({ place: 1, fingerprint })
    await insert.onConflict((conflict) => conflict.doNothing()).execute()
    const known = await transaction.selectFrom('serverSecret').selectAll().executeTakeFirstOrThrow()
    if (known.fingerprint === fingerprint) return
    throw new SettingFault(
      'This database belongs to servers with another secret. Set SERVER_SECRET to theirs, or copy the file "secret" of their data folder. If it is lost for good, run: node server/commands/forget-secret.ts YES',
    )
  })
}

export async function forgetSharedSecret(db: Kysely<Schema>): Promise<void> {
  await db.deleteFrom('serverSecret').execute()
}
