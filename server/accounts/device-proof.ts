import type { Kysely } from 'kysely'
import type { Schema } from '../database/schema.ts'
import type { KeyedHash } from '../keyed-hash.ts'

/**
 * What a device keeps of having signed in: it tells that somebody there knew this very password, and nothing else. Those
 * who guess have none, whatever network they share, so their guesses hold up nobody who has one. Nothing of it is stored
 * here, and a new password ends it: whoever knew only the old one is a stranger again.
 */
export async function deviceProof(db: Kysely<Schema>, hash: KeyedHash, email: string): Promise<string> {
  const account = await db
    .selectFrom('account')
    .innerJoin('user', 'user.id', 'account.userId')
    .select('account.password')
    .where('user.email', '=', email)
    .where('account.providerId', '=', 'credential')
    .executeTakeFirst()
  return hash('known device', `${email}\0${account?.password ?? ''}`)
}
