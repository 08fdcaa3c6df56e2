import { betterAuth } from 'better-auth'
import { hashPassword } from 'better-auth/crypto'
import { bearer } from 'better-auth/plugins/bearer'
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import { sessionLife } from '#contract/session-life.ts'
import type { AccountStatus } from '#contract/accounts/staff-operations.ts'
import type { Database } from '../database/connect.ts'
import { RestrictedAccount } from '../http-refusal.ts'
import { reportFault } from '../report-fault.ts'
import { restrictionOf } from '../staff/standing.ts'

/** The header in which we tell better-auth the caller's address; whatever a caller puts there is overwritten. */
export const addressHeader = 'x-client-address'

/** What pages send is no longer, and every hash is. */
const longestPassword = 128

/**
 * Passwords and sessions. Its functions are called from our own routes, never by its own router: so a page reaches the
 * few that it needs and no others, and only the bearer token speaks for an account, never a cookie.
 */
export function createAuth({ db, type }: Database, secret: string) {
  return betterAuth({
    appName: 'Coinreckoner',
    baseURL: 'http://localhost',
    secret,
    database: { db, type, transaction: true },
    emailAndPassword: {
      enabled: true,
      minPasswordLength: 12,
      maxPasswordLength: 2 * longestPassword,
      // That of a new account comes hashed.
      password: { hash: async (secret) => (secret.length > longestPassword ? secret : hashPassword(secret)) },
    },
    user: {
      additionalFields: {
        role: { type: 'string', defaultValue: 'member' satisfies AccountRole, input: false },
        status: { type: 'string', defaultValue: 'active' satisfies AccountStatus, input: false },
        banUntil: { type: 'number', bigint: true, required: false, input: false },
      },
    },
    databaseHooks: {
      session: {
        create: {
          // Every way to a new session leads through here, and each has found the password right by now.
          async before({ userId }, context) {
            const user = await context?.context.internalAdapter.findUserById(userId)
            const restriction = restrictionOf({ ...user })
            if (restriction) throw new RestrictedAccount(restriction, userId)
          },
        },
      },
    },
    session: { expiresIn: sessionLife, disableSessionRefresh: true },
    rateLimit: { enabled: false },
    telemetry: { enabled: false },
    advanced: { ipAddress: { ipAddressHeaders: [addressHeader] } },
    logger: {
      // Its messages name people; only real faults are worth a line, and those go through our own redaction.
      log: (_level, _message, ...details) => {
        const fault = details.find((detail) => detail instanceof Error)
        if (fault) reportFault('Signing in failed', fault)
      },
    },
    // With the signature, a token that somebody reads in the database opens nothing.
    plugins: [bearer({ requireSignature: true })],
  })
}

export type Auth = ReturnType<typeof createAuth>
