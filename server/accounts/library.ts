import type { Kysely } from 'kysely'
import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import type { Schema } from '../database/schema.ts'
import { readCharacters } from './characters.ts'
import { readProfile } from './profile.ts'
import type { Account } from './read-account.ts'

const backupsPerCampaign = 3
const hostedCampaigns = 2

export async function readLibrary(db: Kysely<Schema>, account: Account): Promise<AccountLibrary> {
  const { id, name, email, role } = account
  const recoveryKey = await db.selectFrom('recoveryKey').select('userId').where('userId', '=', id).executeTakeFirst()
  return {
    user: { id, name, email, role },
    notices: [],
    members: [],
    characters: await readCharacters(db, id),
    backups: [],
    backupLimits: { perCampaign: backupsPerCampaign },
    hosting: { hosted: 0, limit: hostedCampaigns, atLimit: false, exempt: role === 'owner' },
    profile: await readProfile(db, account),
    hasRecoveryKey: recoveryKey !== undefined,
  }
}
