import type { Kysely } from 'kysely'
import { keptAddress } from '#contract/kept-address.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { Schema } from '../database/schema.ts'
import { leaveRooms } from '../rooms/leave-rooms.ts'
import { deleteCopiesOf } from './copies/kept-copies.ts'
import { replaceRecoveryKey } from './recovery.ts'

/** What only the person at the server's terminal may do. */

/** Makes an account the site's owner; whoever was it before is a member again. */
export async function nameOwner(db: Kysely<Schema>, email: string): Promise<void> {
  await db.transaction().execute(async (change) => {
    await change.updateTable('user').set({ role: 'member' }).where('role', '=', 'owner').execute()
    await change.deleteFrom('widgetSession').execute()
    const { numUpdatedRows } = await change
      .updateTable('user')
      // Nobody could lift the owner's own ban.
      .set({ role: 'owner', status: 'active', banUntil: null })
      .where('email', '=', keptAddress(email))
      .executeTakeFirst()
    must(numUpdatedRows === 1n, noAccount(email))
  })
}

/** Lets somebody back in who forgot the password and has no recovery key: gives a new one. */
export async function newRecoveryKey(db: Kysely<Schema>, email: string): Promise<string> {
  return replaceRecoveryKey(db, await findAccount(db, email))
}

/** Deletes an account and everything that belongs to it. */
export async function deleteAccount(db: Kysely<Schema>, email: string): Promise<void> {
  const account = await findAccount(db, email)
  await leaveRooms(db, account.id)
  await deleteCopiesOf(db, account.id)
  await db.deleteFrom('user').where('id', '=', account.id).execute()
}

async function findAccount(db: Kysely<Schema>, email: string): Promise<{ id: string }> {
  const account = await db.selectFrom('user').select('id').where('email', '=', keptAddress(email)).executeTakeFirst()
  return account ?? refuse(noAccount(email))
}

function noAccount(email: string): string {
  return `There is no account with the email address ${email}. Nothing was changed.`
}
