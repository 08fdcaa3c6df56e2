import type { AccountRole } from './accounts/account-operations.ts'

/*
 * Who of the staff may do what to whom. The page offers no more than this, and the server refuses everything else.
 */

const owner: readonly AccountRole[] = ['owner']
const administrators: readonly AccountRole[] = [...owner, 'admin']
const all: readonly AccountRole[] = [...administrators, 'moderator']

/** What can be done about a member, in the order in which it is offered. */
export const memberActions = {
  warn: { label: 'Issue warning', roles: all },
  ban: { label: 'Ban account', roles: all },
  'clear-profile': { label: 'Clear profile content', roles: all },
  revoke: { label: 'Revoke account access', roles: administrators },
  restore: { label: 'Restore account access', roles: administrators },
  sessions: { label: 'Sign out all sessions', roles: administrators },
  role: { label: 'Change staff role', roles: owner },
} as const

export type MemberAction = keyof typeof memberActions

/** How long a ban may last, in days. */
export const banDurations = {
  '1': { label: '1 day', roles: all },
  '7': { label: '7 days', roles: all },
  '30': { label: '30 days', roles: all },
  '90': { label: '90 days', roles: administrators },
  permanent: { label: 'Permanent', roles: administrators },
} as const

export type BanDuration = keyof typeof banDurations

/** Ownership is never handed over here. */
export const assignableRoles = {
  member: 'Member (remove staff access)',
  moderator: 'Moderator',
  admin: 'Admin',
} as const

export type AssignableRole = keyof typeof assignableRoles

interface Person {
  id: string
  role: AccountRole
}

/** Whether somebody may act on a member at all: the owner on everybody else, other staff on those who are no staff. */
export function canActOnMember(viewerId: string, viewerRole: AccountRole, member: Person | undefined): boolean {
  if (!member || viewerRole === 'member' || member.id === viewerId || member.role === 'owner') return false
  return viewerRole === 'owner' || member.role === 'member'
}
