import type { Generated } from 'kysely'
import type { AccountRole } from '#contract/accounts/account-operations.ts'

/** A time in better-auth's tables: a text in the embedded database, a date from PostgreSQL. */
type Moment = string | Date

/** The tables of the server's database. Those of signing in are better-auth's; only what we touch of them is here. */
export interface Schema {
  user: { id: string; name: string; email: string; role: AccountRole; createdAt: Moment }
  account: { userId: string; providerId: string; password: string | null }
  session: { userId: string; token: string; expiresAt: Moment }

  recoveryKey: { userId: string; hash: string }
  /** Flags are 0 or 1, since the embedded database knows no others. What isn't given begins empty. */
  memberProfile: {
    userId: string
    introduction: Generated<string>
    portrait: Generated<string>
    contactEmail: Generated<string>
    shareContact: Generated<number>
    emailOptIn: Generated<number>
    lastOnline: number | null
    revision: Generated<number>
  }
  savedCharacter: {
    id: string
    userId: string
    name: string
    description: string
    portrait: string
    createdAt: number
  }
  deskShortcuts: { userId: string; role: string; items: string; revision: number }

  /** Requests from one network, by its keyed hash. */
  requestCount: { key: string; requests: number; endsAt: number }
  /** Wrong passwords and recovery keys for one e-mail address, by its keyed hash. */
  wrongGuess: { key: string; guesses: number; lastAt: number; waitsUntil: number }
}
