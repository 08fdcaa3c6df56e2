/*
 * Puts the account service together. One `auth` and one `readAccount`, made with the same database
 * and secret, serve the routes; the same reader is also handed out, so that callers outside the
 * routes recognise accounts in the same way. Cleaning runs apart from any request.
 */
import type { Context, Hono } from 'hono'
import type { Database } from '../database/connect.ts'
import { keyedHash } from '../keyed-hash.ts'
import type { CleaningStep } from '../cleaning.ts'
import type { Monitor } from '../monitor/monitor.ts'
import type { RoomService } from '../rooms/room-service.ts'
import type { Settings } from '../settings.ts'
import type { Workers } from '../workers/workers.ts'
import { accountRoutes } from './account-routes.ts'
import { createAuth } from './auth.ts'
import { forgetOldCounts } from './limits.ts'
import { type AccountReader, accountReader, assertSignedIn } from './read-account.ts'

interface RunningAccounts {
  routes: Hono
  readAccount: AccountReader
  /** Forgets in time what the privacy page says is forgotten. */
  clean: CleaningStep
}

/** Starts the account service. */
export function startAccounts(
  database: Database,
  rooms: RoomService | Workers,
  secret: string,
  settings: Settings,
  monitor: Monitor,
): RunningAccounts {
  const auth = createAuth(database, secret)
  const readAccount = accountReader(database.db, secret)
  // The account is read from the header at each call, and the assertion stands before the return,
  // so a route that awaits this goes on only with an account that passed it.
  const signedIn = async (context: Context) => {
    const account = await readAccount(context.req.header('authorization'))
    assertSignedIn(account)
    return account
  }
  const { db } = database
  return {
    routes: accountRoutes({ db, auth, hash: keyedHash(secret), readAccount, signedIn, settings, monitor }, rooms),
    readAccount,
    // The steps run in turn: if one throws, those behind it are left out of this run.
    async clean() {
      await forgetOldCounts(database.db)
      const { adapter } = await auth.$context
      await adapter.deleteMany({
        model: 'session',
        where: [{ field: 'expiresAt', operator: 'lte', value: new Date() }],
      })
      // Expiry is compared here with a number of milliseconds, while the sessions above are
      // compared with a Date.
      await db.deleteFrom('widgetSession').where('expiresAt', '<=', Date.now()).execute()
      return false
    },
  }
}
