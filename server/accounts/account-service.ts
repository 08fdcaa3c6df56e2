import type { Context } from 'hono'
import type { Kysely } from 'kysely'
import type { Schema } from '../database/schema.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import type { Monitor } from '../monitor/monitor.ts'
import type { Settings } from '../settings.ts'
import type { Auth } from './auth.ts'
import type { Account, AccountReader } from './read-account.ts'

/** What the operations below /api/account/ work with. */
export interface AccountService {
  db: Kysely<Schema>
  auth: Auth
  hash: KeyedHash
  readAccount: AccountReader
  /** Who asks; refuses whoever isn't signed in. */
  signedIn: (context: Context) => Promise<Account>
  settings: Settings
  monitor: Monitor
}
