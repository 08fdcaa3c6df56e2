/*
 * Puts an account's library together from one read after another, with the account or its id as
 * their only link. Pictures are left out in two ways: `readCharacters` is told not to bring them,
 * while the profile is read in full and its portrait blanked afterwards.
 */
import type { Kysely } from 'kysely'
import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import type { Schema } from '../database/schema.ts'
import { readHosting, readMembers } from '../rooms/memberships.ts'
import { readNotices } from '../staff/members.ts'
import { readCharacters } from './characters.ts'
import { copiesPerCampaign, readCopies } from './copies/kept-copies.ts'
import { readProfile } from './profile.ts'
import type { Account } from './read-account.ts'

/** Brief: without pictures. */
export async function readLibrary(db: Kysely<Schema>, account: Account, isBrief: boolean): Promise<AccountLibrary> {
  const { id, name, email, role } = account
  const recoveryKey = await db.selectFrom('recoveryKey').select('userId').where('userId', '=', id).executeTakeFirst()
  const profile = await readProfile(db, account)
  // The awaits in this literal run from top to bottom, each query after the last has answered.
  return {
    user: { id, name, email, role },
    notices: await readNotices(db, id),
    members: await readMembers(db, id),
    characters: await readCharacters(db, id, !isBrief),
    backups: await readCopies(db, id),
    backupLimits: { perCampaign: copiesPerCampaign },
    hosting: await readHosting(db, account),
    profile: isBrief ? { ...profile, portrait: '' } : profile,
    hasRecoveryKey: recoveryKey !== undefined,
  }
}
