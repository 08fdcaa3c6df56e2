import type { Generated } from 'kysely'
import type { AccountStatus, CommunityAction } from '#contract/accounts/staff-operations.ts'
import type { MemberAction } from '#contract/staff-rights.ts'
import type { Flag } from '../database/schema.ts'

/** What the staff decided about an account. */
export interface Standing {
  /** A ban that is over still stands here: read it with `currentStatus`. */
  status: Generated<AccountStatus>
  /** When a ban ends; null for one that doesn't. */
  banUntil: number | null
  /** Rises with every action of the staff. */
  revision: Generated<number>
}

/** What the history tells of: what was done about an account, or about its community profile. */
export type ModerationAction = MemberAction | CommunityAction

/** Tables of the server’s database. */
export interface StaffTables {
  /** The history of what staff did. It outlives the accounts that it names. */
  moderation: {
    id: string
    userId: string | null
    actorId: string | null
    action: ModerationAction
    /** How long, or which role. */
    detail: string
    reason: string
    createdAt: number
  }
  /** A single row: what the owner tells all visitors. */
  siteSettings: {
    place: number
    title: string
    message: string
    published: Flag
    revision: number
    /** Empty while donations are closed. */
    donationUrl: string
    donationRevision: number
    updatedAt: number
  }
  /** What a shared campaign added to the totals when it was last counted, as JSON, and its revision then. */
  roomTotals: { code: string; revision: number; totals: string }
  /** The money of an ended session, which never changes: as much of each line as the totals need, as JSON. */
  sessionMoney: { code: string; hash: string; lines: string }
}
