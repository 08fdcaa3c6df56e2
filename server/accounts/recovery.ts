import { randomBytes } from 'node:crypto'
import { hashPassword, verifyPassword } from 'better-auth/crypto'
import type { Kysely, Transaction } from 'kysely'
import type { z } from '#model/base/schema.ts'
import type { recoverInput } from '#contract/accounts/account-inputs.ts'
import { must } from '#model/base/refusal.ts'
import type { Schema } from '../database/schema.ts'
import { type Account, assertStillSignedIn } from './read-account.ts'

/** Letters and digits that nobody confuses on paper; their number divides 256, so every one is as likely. */
const letters = '0123456789ABCDEFGHJKMNPQRSTVWXYZ'
const keyLength = 30

/** What an unknown address is compared with, so that it takes as long as a known one. */
const hashOfNothing = `${'0'.repeat(32)}:${'0'.repeat(128)}`

function createKey(): string {
  const key = Array.from(randomBytes(keyLength), (byte) => letters.charAt(byte % letters.length)).join('')
  return key.match(/.{5}/g)?.join('-') ?? key
}

/** The key as it was made, however somebody typed it from paper, or with all of the saved file around it. */
function plainKey(typed: string): string {
  return typed
    .normalize('NFKC')
    .toUpperCase()
    .replace(/[^0-9A-Z]/g, '')
    .slice(-keyLength)
    .replace(/O/g, '0')
    .replace(/[IL]/g, '1')
}

/**
 * Makes an account's recovery key. It is shown once: only its hash stays, and the key before it opens nothing more. An
 * account without a session is one that the person at the server's terminal named.
 */
export async function replaceRecoveryKey(
  db: Kysely<Schema>,
  account: Pick<Account, 'id'> & Partial<Pick<Account, 'session'>>,
): Promise<string> {
  const { id: userId, session } = account
  const key = createKey()
  const hash = await hashPassword(plainKey(key))
  await db.transaction().execute(async (change) => {
    await change
      .insertInto('recoveryKey')
      .values({ userId, hash })
      .onConflict((conflict) => conflict.column('userId').doUpdateSet({ hash }))
      .execute()
    if (session !== undefined) await assertStillSignedIn(change, { session })
  })
  return key
}

/**
 * Sets a new password with the recovery key and gives the key that comes next. Whatever was open with the old one ends:
 * sessions, the seats of shared campaigns, the owner's widget.
 */
export async function recoverAccount(
  db: Kysely<Schema>,
  { email, key, password }: z.output<typeof recoverInput>,
): Promise<string> {
  const mismatch = 'This email address and recovery key don’t belong together.'
  const known = await db
    .selectFrom('recoveryKey')
    .innerJoin('user', 'user.id', 'recoveryKey.userId')
    .select(['recoveryKey.userId', 'recoveryKey.hash'])
    .where('user.email', '=', email)
    .executeTakeFirst()
  const matches = await verifyPassword({ hash: known?.hash ?? hashOfNothing, password: plainKey(key) })
  must(known && matches, mismatch)

  const nextKey = createKey()
  const nextHash = await hashPassword(plainKey(nextKey))
  const passwordHash = await hashPassword(password)
  await db.transaction().execute(async (change) => {
    const { numUpdatedRows } = await change
      .updateTable('recoveryKey')
      .set({ hash: nextHash })
      .where('userId', '=', known.userId)
      // The same key sent twice at once works once.
      .where('hash', '=', known.hash)
      .executeTakeFirst()
    must(numUpdatedRows === 1n, mismatch)
    await change
      .updateTable('account')
      .set({ password: passwordHash })
      .where('userId', '=', known.userId)
      .where('providerId', '=', 'credential')
      .execute()
    await change.deleteFrom('session').where('userId', '=', known.userId).execute()
    await change.deleteFrom('widgetSession').where('userId', '=', known.userId).execute()
    await renewSeats(change, known.userId)
  })
  return nextKey
}

/** Whoever had the password may have taken up the account's seats: their secrets open nothing more. */
async function renewSeats(change: Transaction<Schema>, userId: string): Promise<void> {
  const own = change.selectFrom('seat').select('code').where('userId', '=', userId).where('status', '=', 'seated')
  // Servers that have these rooms in memory read their seats anew.
  await change
    .updateTable('room')
    .set(({ eb }) => ({ revision: eb('revision', '+', 1) }))
    .where('code', 'in', own)
    .execute()
  await change
    .updateTable('seat')
    .set(({ eb }) => ({ version: eb('version', '+', 1) }))
    .where('userId', '=', userId)
    .where('status', '=', 'seated')
    .execute()
}
