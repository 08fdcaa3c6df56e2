import type { Kysely } from 'kysely'
import type { communityActionInput, CommunityReport } from '#contract/accounts/staff-operations.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import type { Account } from '../accounts/read-account.ts'
import type { Schema } from '../database/schema.ts'
import { recordModeration, refuseRole } from './act-on-member.ts'
import { isJudge } from './standing.ts'

/** Older ones follow when some of these are decided. */
const mostShown = 500

/**
 * What members reported of community profiles, the newest first: where nobody has decided yet, and of hidden profiles,
 * since nobody could show them again otherwise. What is about the reader is for the others.
 */
export async function listReports(db: Kysely<Schema>, reader: Account): Promise<CommunityReport[]> {
  const all = db
    .selectFrom('communityReport')
    .innerJoin('communityProfile', 'communityProfile.userId', 'communityReport.userId')
    .innerJoin('user', 'user.id', 'communityReport.userId')
    .leftJoin('user as reporter', 'reporter.id', 'communityReport.reporterId')
    .select(['communityReport.id', 'handle', 'user.name', 'hidden', 'reason', 'reporter.name as reporter'])
    .select('communityReport.createdAt')
    .where((is) => is.or([is('open', '=', 1), is('hidden', '=', 1)]))
    // Another report of the same member took its place.
    .where((eb) =>
      eb.not(
        eb.exists(
          eb
            .selectFrom('communityReport as later')
            .select('later.id')
            .whereRef('later.userId', '=', 'communityReport.userId')
            .whereRef('later.reporterId', '=', 'communityReport.reporterId')
            .whereRef('later.createdAt', '>', 'communityReport.createdAt'),
        ),
      ),
    )
    // Whoever gave up the handle is seen by nobody. The reports are back with the next handle.
    .where('handleKey', 'is not', null)
    .orderBy('communityReport.createdAt', 'desc')
    .orderBy('communityReport.id')
    .limit(mostShown)
  const reports = await (isJudge(reader) ? all : all.where('communityReport.userId', '!=', reader.id)).execute()
  return reports.map(({ hidden, reporter, createdAt, ...report }) => ({
    ...report,
    community_hidden: hidden === 1,
    reporter: reporter ?? 'Former member',
    created_at: createdAt,
  }))
}

/** When somebody last reported a profile that the reader has to decide about. */
export async function lastReportedAt(db: Kysely<Schema>, reader: Account): Promise<number | undefined> {
  if (reader.role === 'member') return undefined
  return (await listReports(db, reader)).find(({ community_hidden }) => !community_hidden)?.created_at
}

/** Decides about a profile that was reported, with a line in its member's history. */
export async function actOnProfile(
  db: Kysely<Schema>,
  actor: Account,
  { handle, action, reason, read_until: readUntil = Number.MAX_SAFE_INTEGER }: z.output<typeof communityActionInput>,
): Promise<void> {
  await db.transaction().execute(async (change) => {
    const { userId, hidden, role } =
      (await change
        .selectFrom('communityProfile')
        .innerJoin('user', 'user.id', 'communityProfile.userId')
        .select(['communityProfile.userId', 'communityProfile.hidden', 'user.role'])
        .where('handleKey', '=', handle.toLowerCase())
        .executeTakeFirst()) ?? refuse('This profile is no longer there. Refresh the page.')
    must(
      userId !== actor.id || isJudge(actor),
      'This is your own profile: somebody else of the staff has to decide about it.',
    )
    if (action === 'hide' && role === 'owner' && actor.role !== 'owner') refuseRole()
    must(
      action !== 'dismiss' || hidden === 0,
      'This profile is hidden, and its reports are closed. It stays in the list so that you can show it again.',
    )
    const wanted = action === 'hide' ? 1 : 0
    const closed =
      action !== 'show' &&
      (await change
        .updateTable('communityReport')
        .set({ open: 0 })
        .where('userId', '=', userId)
        .where('open', '=', 1)
        // Whoever hides a profile still finds all of them in the list.
        .$if(action === 'dismiss', (reports) => reports.where('createdAt', '<=', readUntil))
        .executeTakeFirst())
    // It was decided already: by this very request, whose answer was lost, or by somebody else of the staff.
    if (hidden === wanted && !(closed && closed.numUpdatedRows > 0n)) return
    await change.updateTable('communityProfile').set({ hidden: wanted }).where('userId', '=', userId).execute()
    await recordModeration(change, { userId, actorId: actor.id, action, reason })
  })
}
