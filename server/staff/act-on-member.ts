import { randomUUID } from 'node:crypto'
import type { Kysely, Transaction, Updateable } from 'kysely'
import type { memberActionInput } from '#contract/accounts/staff-operations.ts'
import { banDurations, canActOnMember, type MemberAction, memberActions } from '#contract/staff-rights.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import type { Account } from '../accounts/read-account.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { currentStatus, inUtc } from './standing.ts'

const day = 86_400_000
/** How far the clock of whoever bans may be off. */
const clockTolerance = 3_600_000
/** Roles are given only by somebody who has just shown the password. */
const freshSignIn = 10 * 60_000

/** Actions after which an account has to sign in again. */
const endsSessions: ReadonlySet<MemberAction> = new Set(['ban', 'revoke', 'sessions', 'role'])

/** Does what a member of the staff decided, all or nothing, with its line in the history. */
export async function actOnMember(
  db: Kysely<Schema>,
  actor: Account,
  { id, revision, action, reason, role, until }: z.output<typeof memberActionInput>,
): Promise<void> {
  assertMay(actor, memberActions[action])
  if (action === 'ban') assertBanEnd(actor, until)
  if (action === 'role') await assertFreshSignIn(db, actor)
  await db.transaction().execute(async (change) => {
    const member =
      (await change
        .updateTable('user')
        .set({ revision: revision + 1 })
        .where('id', '=', id)
        .where('revision', '=', revision)
        .returning(['id', 'role', 'banUntil', currentStatus().as('status')])
        .executeTakeFirst()) ?? refuseStale()
    if (!canActOnMember(actor.id, actor.role, member)) refuseRole()
    if (action === 'ban') assertNoRelief(actor, member, until)

    const changes: Partial<Record<MemberAction, Updateable<Schema['user']>>> = {
      ban: { status: 'banned', banUntil: until },
      revoke: { status: 'revoked', banUntil: null },
      restore: { status: 'active', banUntil: null },
      role: { role },
    }
    const details: Partial<Record<MemberAction, string>> = {
      ban: until === null ? 'without an end' : `until ${inUtc(until)}`,
      role: `to ${role}`,
    }
    const standing = changes[action]
    if (standing) await change.updateTable('user').set(standing).where('id', '=', id).execute()
    if (endsSessions.has(action)) await change.deleteFrom('session').where('userId', '=', id).execute()
    if (action === 'clear-profile') await clearProfile(change, id)
    await recordModeration(change, { userId: id, actorId: actor.id, action, detail: details[action] ?? '', reason })
  })
}

export async function recordModeration(
  change: Transaction<Schema>,
  entry: Pick<Schema['moderation'], 'userId' | 'actorId' | 'action' | 'reason'> & { detail?: string },
): Promise<void> {
  await change
    .insertInto('moderation')
    .values({ id: randomUUID(), createdAt: Date.now(), detail: '', ...entry })
    .execute()
}

function refuseStale(): never {
  throw new HttpRefusal(409, 'This member changed meanwhile. Nothing was done: the current member revision is needed.')
}

export function refuseRole(): never {
  throw new HttpRefusal(403, 'This account is protected from this action by your role.')
}

function assertMay({ role }: Account, { roles }: { roles: readonly string[] }): void {
  if (!roles.includes(role)) refuseRole()
}

/** The end was reckoned by the clock of the actor's device: with a wrong one, a ban could be over at once. */
function assertBanEnd(actor: Account, until: number | null): void {
  const now = Date.now()
  const duration = Object.entries(banDurations).find(([days]) =>
    until === null ? days === 'permanent' : Math.abs(until - now - Number(days) * day) <= clockTolerance,
  )
  if (!duration)
    refuse(
      `The end of this ban doesn’t fit the server’s clock, where it is ${inUtc(now)}. Set the clock of your device and try again. Nothing was done.`,
    )
  assertMay(actor, duration[1])
}

/** A short ban in place of a longer restriction would lift it: only who may restore access can do that. */
function assertNoRelief({ role }: Account, member: { status: string; banUntil: number | null }, until: number | null) {
  const end = (time: number | null) => time ?? Infinity
  const isRelief = member.status !== 'active' && end(until) < end(member.banUntil)
  if (isRelief && !memberActions.restore.roles.includes(role))
    throw new HttpRefusal(403, 'This account is restricted for longer already. Only administrators can shorten that.')
}

async function assertFreshSignIn(db: Kysely<Schema>, { session }: Account): Promise<void> {
  const opened = await db.selectFrom('session').select('createdAt').where('token', '=', session).executeTakeFirst()
  must(
    opened && Date.now() - new Date(opened.createdAt).getTime() <= freshSignIn,
    'Sign out and sign in again before you change staff roles. That takes a sign-in of the last ten minutes.',
  )
}

async function clearProfile(change: Transaction<Schema>, userId: string): Promise<void> {
  await change
    .updateTable('communityProfile')
    .set(({ eb }) => ({ lfgNote: '', games: '', playTimes: '', discord: '', revision: eb('revision', '+', 1) }))
    .where('userId', '=', userId)
    .execute()
  await change
    .updateTable('memberProfile')
    .set(({ eb }) => ({
      introduction: '',
      portrait: '',
      contactEmail: '',
      shareContact: 0,
      // A device that still shows the old profile must not save it back.
      revision: eb('revision', '+', 1),
    }))
    .where('userId', '=', userId)
    .execute()
}
