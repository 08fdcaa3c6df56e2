import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Kysely } from 'kysely'
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { currentStatus } from '../staff/standing.ts'

/** Who is signed in. */
export interface Account {
  id: string
  name: string
  email: string
  role: AccountRole
  createdAt: number
  /** The token of the session that speaks for it, without its signature. */
  session: string
}

export function assertSignedIn(found: unknown): asserts found {
  if (!found) throw new HttpRefusal(401, 'Sign in to your account first.')
}

/** Refuses a session that a recovery has ended since it was read, perhaps because a stranger had it. */
export async function assertStillSignedIn(db: Kysely<Schema>, { session }: Pick<Account, 'session'>): Promise<void> {
  assertSignedIn(await db.selectFrom('session').select('token').where('token', '=', session).executeTakeFirst())
}

export function assertOwner({ role }: Account): void {
  if (role !== 'owner') throw new HttpRefusal(403, 'Only the owner of this site can do that.')
}

/** For the members who look after the site: moderators, or only those who administer accounts. */
export function assertStaff({ role }: Account, roles: readonly AccountRole[] = ['owner', 'admin', 'moderator']): void {
  if (!roles.includes(role)) throw new HttpRefusal(403, 'Only the staff of this site can do that.')
}

/** Finds the account that a request's authorization speaks for, if its session still lives and the staff let it in. */
export type AccountReader = (authorization: string | undefined) => Promise<Account | undefined>

/**
 * Reads the tokens that better-auth signs, in one statement: every request of a shared campaign asks for this, and its
 * own way through hooks and adapters takes ten times as long.
 */
export function accountReader(db: Kysely<Schema>, secret: string): AccountReader {
  return async (authorization = '') => {
    const [, token, signature] = /^Bearer ([^.\s]+)\.([^.\s]+)$/i.exec(authorization) ?? []
    if (!token || !signature || !isSigned(token, signature, secret)) return undefined
    const found = await db
      .selectFrom('session')
      .innerJoin('user', 'user.id', 'session.userId')
      .select(['user.id', 'user.name', 'user.email', 'user.role', 'user.createdAt', 'session.expiresAt'])
      .where('session.token', '=', token)
      .where(currentStatus(), '=', 'active')
      .executeTakeFirst()
    if (!found || new Date(found.expiresAt).getTime() <= Date.now()) return undefined
    const { id, name, email, role, createdAt } = found
    return { id, name, email, role, createdAt: new Date(createdAt).getTime(), session: token }
  }
}

function isSigned(token: string, signature: string, secret: string): boolean {
  const expected = createHmac('sha256', secret).update(token).digest()
  const given = Buffer.from(signature, 'base64')
  return given.length === expected.length && timingSafeEqual(given, expected)
}
