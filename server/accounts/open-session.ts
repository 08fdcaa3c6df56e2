import { isAPIError } from 'better-auth/api'
import type { Kysely } from 'kysely'
import { refuse } from '#model/base/refusal.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'

/** Runs a sign-in or sign-up of the sign-in library. */
type Opening = () => Promise<{ headers: Headers }>

const wrongPassword = 'The email address or the password is wrong.'

const refusals: Record<string, () => never> = {
  INVALID_EMAIL_OR_PASSWORD: () => refuse(wrongPassword),
  USER_ALREADY_EXISTS_USE_ANOTHER_EMAIL: () => {
    throw new HttpRefusal(409, 'This email address already has an account. Sign in, or use your recovery key.')
  },
}

/** Opens a new account's first session and gives its token. */
export async function openFirstSession(signUp: Opening): Promise<string> {
  return openSession(signUp).catch((error: unknown) => {
    // Somebody else may have taken the address at this very moment: then the second try says so.
    if (isAPIError(error) && error.body?.code === 'FAILED_TO_CREATE_USER') return openSession(signUp)
    throw error
  })
}

/**
 * Opens a session with a password and gives its token, unless a recovery replaced that password while it was checked:
 * the recovery has ended the other sessions, but can't have known this one.
 */
export async function openSessionByPassword(db: Kysely<Schema>, email: string, signIn: Opening): Promise<string> {
  const checked = await db
    .selectFrom('account')
    .innerJoin('user', 'user.id', 'account.userId')
    .select(['account.userId', 'account.password'])
    .where('user.email', '=', email)
    .where('account.providerId', '=', 'credential')
    .executeTakeFirst()
  const token = await openSession(signIn)
  // Writing waits for a recovery that isn't committed yet; reading would still find the old password.
  const { numUpdatedRows } = await db
    .updateTable('account')
    .set((value) => ({ password: value.ref('password') }))
    .where('userId', '=', checked?.userId ?? '')
    .where('password', '=', checked?.password ?? '')
    .executeTakeFirst()
  if (numUpdatedRows === 0n) {
    await db.deleteFrom('session').where('token', '=', token.replace(/\..*/, '')).execute()
    refuse(wrongPassword)
  }
  return token
}

async function openSession(run: Opening): Promise<string> {
  try {
    const token = (await run()).headers.get('set-auth-token')
    if (!token) throw new Error('A new session came without its token.')
    return token
  } catch (error) {
    if (isAPIError(error)) refusals[String(error.body?.code)]?.()
    throw error
  }
}
