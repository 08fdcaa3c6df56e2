/*
 * Reads accounts for the staff's member list and member page, and the notices that a member gets
 * about decisions. Nothing here changes data. What a viewer's role keeps from them is left blank
 * or left out of the answer, while a member that doesn't exist is refused. Staff read the entries
 * of the moderation table with their reasons; the member concerned gets a narrower choice of the
 * same entries, partly in fixed words.
 */
import type { ExpressionBuilder, Kysely } from 'kysely'
import type { staffOperations, StaffMember, StaffMemberDetail } from '#contract/accounts/staff-operations.ts'
import type { ParsedInputOf } from '#contract/operation.ts'
import { refuse } from '#model/base/refusal.ts'
import type { Account } from '../accounts/read-account.ts'
import { contains } from '../database/contains.ts'
import type { Schema } from '../database/schema.ts'
import type { ModerationAction } from './staff-tables.ts'
import { currentStatus, isJudge } from './standing.ts'

/**
 * The offset of a request counts members, not pages: the second page starts at 30.
 */
const pageSize = 30
/**
 * A year. Older entries drop out of the notices, but the history that the staff reads has no such
 * limit.
 */
const noticeTime = 365 * 86_400_000

/**
 * The detail of an entry is put right behind these words, so both have to read as one phrase:
 * "Site role changed" and "to moderator", for example.
 */
const deeds: Record<ModerationAction, string> = {
  warn: 'Warning',
  ban: 'Ban',
  'clear-profile': 'Profile content cleared',
  revoke: 'Account access revoked',
  restore: 'Account access restored',
  sessions: 'All sessions signed out',
  role: 'Site role changed',
  hide: 'Community profile hidden',
  show: 'Community profile shown again',
  dismiss: 'Community reports dismissed',
}

/** What a member is told of a deed whose reason is for the staff alone. A warning is written for its member. */
const tellings: Partial<Record<ModerationAction, string>> = {
  'clear-profile': 'The picture and the texts of your profile were cleared.',
  hide: 'Your community profile was hidden. The Profile tab tells whether it still is.',
}

const memberGone = 'This member is no longer there. Use Search / refresh members.'

/** A page of the accounts, the newest first. */
export async function listMembers(
  db: Kysely<Schema>,
  viewer: Account,
  { q, status, offset }: ParsedInputOf<(typeof staffOperations)['GET staff/members']>,
): Promise<{ members: StaffMember[]; total: number }> {
  // For moderators the address is left out of the search as well as the answer: otherwise a hit
  // would tell them what a hidden address contains.
  const seesEmail = viewer.role !== 'moderator'
  // One moment for the filter, the count and the status shown, so that they can't judge the same
  // account by different times.
  const now = Date.now()
  // Without a search text and with the status "all" no condition is left, and an empty "and" is
  // true for every account.
  const matches = (is: ExpressionBuilder<Schema, 'user'>) =>
    is.and([
      ...(q
        ? [is.or([contains(is.ref('user.name'), q), ...(seesEmail ? [contains(is.ref('user.email'), q)] : [])])]
        : []),
      ...(status === 'all' ? [] : [is(currentStatus(now), '=', status)]),
    ])
  const { total } = await db
    .selectFrom('user')
    .select(({ fn }) => fn.countAll<number>().as('total'))
    .where(matches)
    .executeTakeFirstOrThrow()
  // An account without a profile row stays in the list, with no last time online. The id settles
  // the order of accounts created at the same moment, which would otherwise be free to change from
  // page to page.
  const found = await db
    .selectFrom('user')
    .leftJoin('memberProfile', 'memberProfile.userId', 'user.id')
    .select(['user.id', 'user.name', 'user.email', 'user.role', 'user.banUntil', 'user.createdAt', 'user.revision'])
    .select(['memberProfile.lastOnline', currentStatus(now).as('status')])
    .where(matches)
    .orderBy('user.createdAt', 'desc')
    .orderBy('user.id')
    .limit(pageSize)
    .offset(offset)
    .execute()
  // An end is given only while the status is banned; null then means a ban without an end. The
  // revision passes through unchanged, since actOnMember compares it before it acts.
  const members = found.map(({ email, banUntil, createdAt, lastOnline, ...member }): StaffMember => ({
    ...member,
    email: seesEmail ? email : '',
    ban_until: member.status === 'banned' ? banUntil : null,
    member_since: new Date(createdAt).getTime(),
    last_online: lastOnline,
  }))
  return { members, total }
}

export async function readMember(db: Kysely<Schema>, viewer: Account, id: string): Promise<StaffMemberDetail> {
  // Only a missing account is refused. One without a profile row is found with nulls, which become
  // empty texts below.
  const found =
    (await db
      .selectFrom('user')
      .leftJoin('memberProfile', 'memberProfile.userId', 'user.id')
      .select(['portrait', 'introduction', 'contactEmail', 'shareContact'])
      .where('user.id', '=', id)
      .executeTakeFirst()) ?? refuse(memberGone)
  // A moderator sees the contact address only if the member shares it; other viewers see it
  // regardless.
  const seesContact = viewer.role !== 'moderator' || found.shareContact === 1
  // Entries stay even when the account of whoever acted is gone; the actor's name is then empty.
  const history = await db
    .selectFrom('moderation')
    .leftJoin('user as actor', 'actor.id', 'moderation.actorId')
    .select([
      'moderation.action',
      'moderation.detail',
      'moderation.createdAt',
      'moderation.reason',
      'actor.name as actor',
    ])
    .where('moderation.userId', '=', id)
    .orderBy('moderation.createdAt', 'desc')
    .orderBy('moderation.id')
    .execute()
  // Staff who look at themselves get no history at all, not an empty one, unless isJudge holds for
  // them. An empty detail is filtered out, so that no space trails behind the action.
  return {
    profile: {
      portrait: found.portrait ?? '',
      introduction: found.introduction ?? '',
      contact_email: (seesContact && found.contactEmail) || '',
    },
    ...((viewer.id !== id || isJudge(viewer)) && {
      history: history.map(({ action, detail, createdAt, actor, reason }) => ({
        action: [deeds[action], detail].filter(Boolean).join(' '),
        created_at: createdAt,
        actor: actor ?? '',
        reason,
      })),
    }),
  }
}

/** What an account still reads of the staff, the newest first. */
export async function readNotices(db: Kysely<Schema>, userId: string) {
  const notices = await db
    .selectFrom('moderation')
    .select(['createdAt as created_at', 'reason', 'action'])
    .where('userId', '=', userId)
    .where('action', 'in', ['warn', 'clear-profile', 'hide'])
    .where('createdAt', '>', Date.now() - noticeTime)
    .orderBy('createdAt', 'desc')
    .orderBy('id')
    .execute()
  // Only a warning passes its stored reason on. Another action added to the query above needs its
  // own entry in tellings, or the member would read what was written for the staff.
  return notices.map(({ created_at, action, reason }) => ({ created_at, reason: tellings[action] ?? reason }))
}
