import { z } from '#model/base/schema.ts'
import { counter } from '#model/records/fields.ts'
import { answers, type Operations, takes } from '../operation.ts'
import { parseUrl } from '../parse-url.ts'
import { assignableRoles, memberActions } from '../staff-rights.ts'
import type { AccountRole } from './account-operations.ts'
import type { GameAnalyticsSnapshot } from './monitor-snapshot.ts'

export type AccountStatus = 'active' | 'banned' | 'revoked'

export interface StaffMember {
  id: string
  name: string
  /** Empty for moderators: members are told that it stays with those who administer accounts. */
  email: string
  role: AccountRole
  status: AccountStatus
  /** When a ban ends; null for one that doesn't. */
  ban_until: number | null
  member_since: number
  last_online: number | null
  /** Rises with every action of the staff. */
  revision: number
}

interface ModerationEntry {
  /** In words. */
  action: string
  created_at: number
  /** Who did it; empty when that account is gone. */
  actor: string
  reason: string
}

export interface StaffMemberDetail {
  profile: { portrait: string; introduction: string; contact_email: string }
  /** The newest first. */
  /** What is about the reader is for the others. */
  history?: ModerationEntry[]
}

/** A community profile that somebody reported, with one of the open reports. */
export interface CommunityReport {
  id: string
  handle: string
  name: string
  community_hidden: boolean
  reason: string
  reporter: string
  created_at: number
}

export type CommunityAction = z.output<typeof communityActionInput>['action']

export interface OwnerSettings {
  title: string
  message: string
  published: 0 | 1
  revision: number
  /** Empty while donations are closed. */
  donation_url: string
  donation_revision: number
  updated_at: number
}

export interface OwnerOverview {
  settings: OwnerSettings
  stats: Record<'accounts' | 'sharedCampaigns' | 'savedMemberships' | 'cloudBackups' | 'characterProfiles', number>
}

type PublicAnalytics = Pick<GameAnalyticsSnapshot, 'asOf' | 'scope'> & { metrics: { spentCopper: number } }

const id = z.string().max(150)

const missingReason = 'Give a reason. It is recorded in the moderation history.'

const reason = z
  .string()
  .max(1000, 'A reason has at most 1,000 characters.')
  .refine((text) => text.trim() !== '', missingReason)

const namesOf = <T extends object>(table: T) => Object.keys(table) as (keyof T & string)[]

const membersInput = z.object({
  q: z.string().trim().max(100).default(''),
  status: z.enum(['all', 'active', 'banned', 'revoked']).default('all'),
  offset: z.coerce.number<string>().int().min(0).max(1_000_000_000).default(0),
})

export const memberActionInput = z.object({
  id,
  revision: counter,
  action: z.enum(namesOf(memberActions)),
  reason,
  // These two come with every action, and count only for the one that they are about.
  role: z.enum(namesOf(assignableRoles)),
  until: z.number().nullable(),
})

export const communityActionInput = z
  .object({
    handle: z.string().max(100),
    action: z.enum(['hide', 'show', 'dismiss']),
    reason: z.string().max(500, 'A reason has at most 500 characters.'),
    /** When the newest report came that the staff had read: nobody dismisses what came since. */
    read_until: z.number().optional(),
  })
  .refine(({ action, reason }) => action === 'dismiss' || reason.trim() !== '', missingReason)

export const announcementInput = z
  .object({
    title: z.string().trim().max(100, 'A title has at most 100 characters.'),
    message: z.string().trim().max(2000, 'An announcement has at most 2,000 characters.'),
    published: z.boolean(),
    revision: counter,
  })
  .refine(({ title, message, published }) => !published || (title && message), 'Write a title and a message first.')

const donationAddress = z
  .string()
  .trim()
  .max(2000, 'An address has at most 2,000 characters.')
  .refine(
    (text) => text === '' || isSafeLink(text),
    'Enter a web address that begins with https://, or leave it empty.',
  )
  .transform((text) => text && new URL(text).href)

export const donationsInput = z.object({ donationUrl: donationAddress, revision: counter })

/** It becomes a link for everybody: no scripts, and no address that shows one host and leads to another. */
function isSafeLink(text: string): boolean {
  const url = parseUrl(text)
  return url?.protocol === 'https:' && url.hostname !== '' && url.username === '' && url.password === ''
}

type Done = Record<string, never>

/** What staff may do about members, and what only the site’s owner may. */
export const staffOperations = {
  'GET staff/members': takes(membersInput).answers<{ members: StaffMember[]; total: number }>(),
  'POST staff/member': takes(z.object({ id })).answers<StaffMemberDetail>(),
  'POST staff/action': takes(memberActionInput).answers<Done>(),
  'GET staff/community-reports': answers<{ reports: CommunityReport[] }>(),
  'POST staff/community-action': takes(communityActionInput).answers<Done>(),
  'GET owner': answers<OwnerOverview>(),
  'POST owner/announcement': takes(announcementInput).answers<{ revision: number }>(),
  'POST owner/donations': takes(donationsInput).answers<{ donationUrl: string; revision: number }>(),
  'GET owner/analytics': answers<GameAnalyticsSnapshot>(),
  'GET site-analytics': answers<PublicAnalytics>(),
  'GET site-announcement': answers<{ announcement: { title: string; message: string } | null }>(),
  'GET site-donations': answers<{ donationUrl: string }>(),
} satisfies Operations
