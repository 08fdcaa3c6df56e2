/*
 * Reads, saves and deletes the characters an account keeps in its library. Queries here filter by
 * the account's id, so a foreign id looks the same as a deleted one. A save runs in one
 * transaction under the account's lock: it looks for the row, merges, checks space, then writes.
 */
import { type Kysely, sql } from 'kysely'
import type { characterInput } from '#contract/accounts/account-inputs.ts'
import type { AccountCharacter } from '#contract/accounts/account-operations.ts'
import { mergeUnlessClashing } from '#model/base/merge-changes.ts'
import { must } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import { assertSpace } from '../database/growth.ts'
import type { Schema } from '../database/schema.ts'
import { lockAccount } from '../rooms/memberships.ts'
import { requestedId } from './requested-id.ts'

const changedElsewhere = 'This character was changed on another device, too. Choose what counts, then save again.'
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
  { id: given, requestKey, before, ...character }: z.output<typeof characterInput>,
): Promise<void> {
  const id = given ?? requestedId(userId, requestKey)
  await db.transaction().execute(async (change) => {
    // Holds the account until the end, so that many at once can't slip past the limit.
    await lockAccount(change, userId)
    const kept = change.selectFrom('savedCharacter').where('id', '=', id).where('userId', '=', userId)
    const known = await kept.select(['name', 'description', 'portrait']).executeTakeFirst()
    // A found row passes. Without one, only a save that brought no id may go on, to insert; an id
    // that finds nothing was deleted or isn't this account's.
    must(known ?? given === undefined, gone)
    // With `before`, the state the device started from, changes made elsewhere are merged in;
    // without it the sent character simply replaces the row.
    const saved = known && before ? mergeUnlessClashing(before, character, known) : character
    must(saved, changedElsewhere)
    const bytes = saved.portrait.length
    // Going from a portrait of 5,000 characters to one of 4,000 skips this check, so a full
    // account can still edit and shrink.
    if (!known || bytes > known.portrait.length)
      await assertSpace(change, 'savedCharacter', { userId }, { bytes, besides: { id } })
    if (known) await change.updateTable('savedCharacter').set(saved).where('id', '=', id).execute()
    else
      await change
        .insertInto('savedCharacter')
        .values({ id, userId, createdAt: Date.now(), ...saved })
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
