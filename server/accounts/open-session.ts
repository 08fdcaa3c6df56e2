import { isAPIError } from 'better-auth/api'
import { refuse } from '#model/base/refusal.ts'
import { HttpRefusal } from '../http-refusal.ts'

const refusals: Record<string, () => never> = {
  INVALID_EMAIL_OR_PASSWORD: () => refuse('The e-mail address or the password is wrong.'),
  USER_ALREADY_EXISTS_USE_ANOTHER_EMAIL: () => {
    throw new HttpRefusal(409, 'This e-mail address already has an account. Sign in, or use your recovery key.')
  },
}

/** Runs a sign-in or sign-up and gives the token that it opened. */
export async function openSession(run: () => Promise<{ headers: Headers }>): Promise<string> {
  try {
    const token = (await run()).headers.get('set-auth-token')
    if (!token) throw new Error('A new session came without its token.')
    return token
  } catch (error) {
    if (isAPIError(error)) refusals[String(error.body?.code)]?.()
    throw error
  }
}
