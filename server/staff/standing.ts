import { sql } from 'kysely'
import type { AccountStatus } from '#contract/accounts/staff-operations.ts'
import type { Account } from '../accounts/read-account.ts'

/**
 * An account's status at this moment, for any statement that reads `user`: a ban that is over counts for nothing. Null
 * where there is no account, such as for a guest's seat.
 */
export function currentStatus(now = Date.now()) {
  return sql<AccountStatus>`case when "user"."status" = 'banned' and "user"."banUntil" <= ${now} then 'active' else "user"."status" end`
}

/** Whether somebody reads and decides what is about themselves, too: above the owner there is nobody. */
export const isJudge = ({ role }: Account) => role === 'owner'

/** What somebody hears who signs in with the right password and may not; nothing for everybody else. */
export function restrictionOf({ status, banUntil }: Readonly<Record<string, unknown>>): string | undefined {
  if (status === 'revoked') return 'Account access was revoked.'
  if (status !== 'banned') return undefined
  if (typeof banUntil !== 'number') return 'This account is permanently banned.'
  return banUntil > Date.now() ? `Account suspended until ${inUtc(banUntil)}.` : undefined
}

const utcTime = new Intl.DateTimeFormat('en-GB', { dateStyle: 'long', timeStyle: 'short', timeZone: 'UTC' })

/** A moment in words that mean the same everywhere: the server doesn't know where its readers are. */
export function inUtc(time: number): string {
  return `${utcTime.format(time).replace(' at ', ', ')} UTC`
}
