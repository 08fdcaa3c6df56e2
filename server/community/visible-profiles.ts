import type { ExpressionBuilder } from 'kysely'
import type { Schema } from '../database/schema.ts'
import { currentStatus } from '../staff/standing.ts'

/** Whether somebody other than its member sees a community profile; who is signed in sees more. */
export function isVisible(signedIn: boolean) {
  return (eb: ExpressionBuilder<Schema, 'communityProfile' | 'user'>) =>
    eb.and([
      eb('communityProfile.visibility', 'in', signedIn ? ['members', 'public'] : ['public']),
      eb('communityProfile.hidden', '=', 0),
      eb(currentStatus(), '=', 'active'),
    ])
}
