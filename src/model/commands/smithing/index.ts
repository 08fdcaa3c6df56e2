import { smithClaim } from './smith-claim.ts'
import { smithControl } from './smith-control.ts'
import { smithOrder } from './smith-order.ts'
import { smithProfile } from './smith-profile.ts'

/** What a smith makes to order. */
export const smithingCommands = [smithProfile, smithOrder, smithClaim, smithControl] as const
