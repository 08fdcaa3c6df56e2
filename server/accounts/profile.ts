/*
 * Keeps what members tell about themselves in one `memberProfile` row per account, while the name
 * stays in `user`. A save carries the revision that its device read and is refused when the row
 * has moved on. `noteActivity` writes to the same row but leaves the revision alone, so being
 * online never spoils a save.
 */
import type { Kysely } from 'kysely'
import type { profileInput } from '#contract/accounts/account-inputs.ts'
import type { MemberProfile } from '#contract/accounts/account-operations.ts'
import type { z } from '#model/base/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { hasValues } from '../database/has-values.ts'
import type { Schema } from '../database/schema.ts'
import type { Account } from './read-account.ts'

/**
 * An account without a row reads as empty, with revision 0; its first save then inserts revision
 * 1.
 */
export async function readProfile(db: Kysely<Schema>, account: Account): Promise<MemberProfile> {
  const saved = await db.selectFrom('memberProfile').selectAll().where('userId', '=', account.id).executeTakeFirst()
  return {
    name: account.name,
    introduction: saved?.introduction ?? '',
    portrait: saved?.portrait ?? '',
    contact_email: saved?.contactEmail ?? '',
    share_contact: saved?.shareContact === 1,
    email_opt_in: saved?.emailOptIn === 1,
    member_since: account.createdAt,
    last_online: saved?.lastOnline ?? null,
    revision: saved?.revision ?? 0,
  }
}

/** Saves the whole profile, unless another device changed it since this one read it. */
export async function saveProfile(
  db: Kysely<Schema>,
  account: Account,
  { name, revision, ...profile }: z.output<typeof profileInput>,
): Promise<MemberProfile> {
  // `lastOnline` is missing here on purpose of the update: a conflict overwrites only these
  // columns and keeps it.
  const row = {
    introduction: profile.introduction,
    portrait: profile.portrait,
    contactEmail: profile.contact_email,
    shareContact: Number(profile.share_contact),
    emailOptIn: Number(profile.email_opt_in),
    revision: revision + 1,
  }
  await db.transaction().execute(async (change) => {
    // A device that read revision 3 writes 4 if the row still has 3. Otherwise `hasValues` is
    // asked about the row, but only if the name is unchanged, too, since this table doesn't hold
    // it.
    const saved = await change
      .insertInto('memberProfile')
      .values({ userId: account.id, ...row })
      .onConflict((conflict) =>
        conflict
          .column('userId')
          .doUpdateSet(row)
          .where((eb) =>
            eb.or([
              eb('memberProfile.revision', '=', revision),
              ...(name === account.name ? [hasValues('memberProfile', row)] : []),
            ]),
          ),
      )
      .returning('revision')
      .executeTakeFirst()
    // No row comes back when the condition turned the update down. Throwing rolls the transaction
    // back before the name is touched.
    if (!saved)
      throw new HttpRefusal(409, 'Your profile was changed on another device. Refresh the page; nothing was saved.')
    await change.updateTable('user').set({ name }).where('id', '=', account.id).execute()
  })
  // `account` was read before the save and still has the old name.
  return readProfile(db, { ...account, name })
}

/** Notes that somebody is there. */
export async function noteActivity(db: Kysely<Schema>, userId: string): Promise<void> {
  const lastOnline = Date.now()
  await db
    .insertInto('memberProfile')
    .values({ userId, lastOnline })
    .onConflict((conflict) => conflict.column('userId').doUpdateSet({ lastOnline }))
    .execute()
}
