import { type Kysely, sql } from 'kysely'
import type { characterInput } from '#contract/accounts/account-inputs.ts'
import type { AccountCharacter } from '#contract/accounts/account-operations.ts'
import { must } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import type { Schema } from '../database/schema.ts'
import { lockAccount } from '../rooms/memberships.ts'
import { requestedId } from './requested-id.ts'

/** Each may carry a picture of 350 kB, and the library shows them all at once. */
const mostCharacters = 50

const gone = 'This character is no longer in your library. Refresh the page.'

export function readCharacters(
  db: Kysely<Schema>,
  userId: string,
  withPortraits: boolean,
): Promise<AccountCharacter[]> {
  return db
    .selectFrom('savedCharacter')
    .select(['id', 'name', 'description'])
    .select(withPortraits ? 'portrait' : sql.lit('').as('portrait'))
    .where('userId', '=', userId)
    .orderBy('createdAt', 'desc')
    .orderBy('id')
    .execute()
}

export async function saveCharacter(
  db: Kysely<Schema>,
  userId: string,
  { id, requestKey, ...character }: z.output<typeof characterInput>,
): Promise<void> {
  const update = async (change: Kysely<Schema>, known: string) => {
    const kept = change.updateTable('savedCharacter').set(character).where('id', '=', known)
    return (await kept.where('userId', '=', userId).executeTakeFirst()).numUpdatedRows === 1n
  }
  if (id !== undefined) {
    must(await update(db, id), gone)
    return
  }
  const newId = requestedId(userId, requestKey)
  await db.transaction().execute(async (change) => {
    // Holds the account until the end, so that many at once can't slip past the limit.
    await lockAccount(change, userId)
    if (await update(change, newId)) return
    const { count } = await change
      .selectFrom('savedCharacter')
      .select((select) => select.fn.countAll<number>().as('count'))
      .where('userId', '=', userId)
      .executeTakeFirstOrThrow()
    must(count < mostCharacters, `Your library has room for ${mostCharacters} characters. Delete one first.`)
    await change
      .insertInto('savedCharacter')
      .values({ id: newId, userId, createdAt: Date.now(), ...character })
      .execute()
  })
}

export async function removeCharacter(db: Kysely<Schema>, userId: string, id: string): Promise<void> {
  const { numDeletedRows } = await db
    .deleteFrom('savedCharacter')
    .where('id', '=', id)
    .where('userId', '=', userId)
    .executeTakeFirst()
  must(numDeletedRows === 1n, gone)
}
