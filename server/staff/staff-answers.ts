/*
 * Answers the requests of the staff pages, the owner panel and the public site. Staff and owner
 * requests first resolve the signed-in account and check its role, and only then reach the
 * database work; finer limits by role are left to the functions that get the account. The public
 * answers check nobody and therefore pick out the few fields that visitors may have. Settings are
 * read and saved here too, with a revision check inside the update.
 */
import type { Context } from 'hono'
import type { Kysely } from 'kysely'
import type {
  announcementInput,
  donationsInput,
  OwnerOverview,
  OwnerSettings,
  staffOperations,
} from '#contract/accounts/staff-operations.ts'
import type { z } from '#model/base/schema.ts'
import type { AccountService } from '../accounts/account-service.ts'
import { assertOwner, assertStaff } from '../accounts/read-account.ts'
import type { Answers } from '../answer-operations.ts'
import { hasValues } from '../database/has-values.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { countTotals } from '../monitor/components.ts'
import { actOnMember } from './act-on-member.ts'
import { actOnProfile, listReports } from './community-reports.ts'
import { analyticsReader } from './count-rooms.ts'
import { listMembers, readMember } from './members.ts'

export function staffAnswers({ db, signedIn }: AccountService): Answers<typeof staffOperations> {
  // Made once and shared by the owner's and the public analytics, so that both use the same cached
  // reading. Made inside an answer, it would start with an empty cache at each request.
  const readAnalytics = analyticsReader(db)
  // Hands the account on, because the functions called with it decide by its id and role what to
  // show or refuse.
  const staff = async (context: Context) => {
    const account = await signedIn(context)
    assertStaff(account)
    return account
  }
  const owner = async (context: Context) => assertOwner(await signedIn(context))

  return {
    'GET staff/members': async (filter, context) => listMembers(db, await staff(context), filter),
    'POST staff/member': async ({ id }, context) => readMember(db, await staff(context), id),
    'POST staff/action': async (input, context) => {
      // A refusal is thrown, so the empty answer is reached only when the action went through.
      await actOnMember(db, await staff(context), input)
      return {}
    },
    'GET staff/community-reports': async (_, context) => ({ reports: await listReports(db, await staff(context)) }),
    'POST staff/community-action': async (input, context) => {
      // The empty answer also comes when the profile had been decided that way already:
      // actOnProfile then returns without another line in the history.
      await actOnProfile(db, await staff(context), input)
      return {}
    },

    'GET owner': async (_, context) => {
      // The account itself isn't used. The wait matters: without it, the reading would start
      // before the check could stop it.
      await owner(context)
      return readOverview(db)
    },
    'POST owner/announcement': async (input, context) => {
      await owner(context)
      return saveAnnouncement(db, input)
    },
    'POST owner/donations': async (input, context) => {
      await owner(context)
      return saveDonations(db, input)
    },
    'GET owner/analytics': async (_, context) => {
      await owner(context)
      return readAnalytics()
    },

    // What follows is for everybody, signed in or not.
    'GET site-analytics': {
      here: async () => {
        const { asOf, scope, metrics } = await readAnalytics()
        // The owner gets the whole snapshot; visitors get one sum of it, with its time and scope.
        return { asOf, scope, metrics: { spentCopper: metrics['spentCopper'] ?? 0 } }
      },
    },
    'GET site-announcement': {
      here: async () => {
        // An unpublished announcement is answered as null, so its stored title and message don't
        // reach visitors.
        const { published, title, message } = await readSiteSettings(db)
        return { announcement: published ? { title, message } : null }
      },
    },
    'GET site-donations': {
      here: async () => {
        const { donationUrl } = await readSiteSettings(db)
        return { donationUrl }
      },
    },
  }
}

type Settings = Schema['siteSettings']

/**
 * Expects exactly one row to be there and throws if the table is empty, which would also fail the
 * public announcement and donation answers.
 */
function readSiteSettings(db: Kysely<Schema>): Promise<Settings> {
  return db.selectFrom('siteSettings').selectAll().executeTakeFirstOrThrow()
}

async function readOverview(db: Kysely<Schema>): Promise<OwnerOverview> {
  const { title, message, published, revision, donationUrl, donationRevision, updatedAt } = await readSiteSettings(db)
  const settings: OwnerSettings = {
    title,
    message,
    published,
    revision,
    donation_url: donationUrl,
    donation_revision: donationRevision,
    updated_at: updatedAt,
  }
  return { settings, stats: await countTotals(db, Date.now()) }
}

/** Saves what all visitors read on the first page, or hides it. */
async function saveAnnouncement(
  db: Kysely<Schema>,
  { title, message, published, revision }: z.output<typeof announcementInput>,
): Promise<{ revision: number }> {
  // The form's yes or no becomes 1 or 0 for the column. The new revision is reckoned from the one
  // the form saw, not from the row: seen 7, saved 8.
  const saved = { title, message, published: published ? 1 : 0, revision: revision + 1 } as const
  await saveSettings(db, saved, { counter: 'revision', seen: revision, what: 'The announcement' })
  return { revision: saved.revision }
}

async function saveDonations(
  db: Kysely<Schema>,
  { donationUrl, revision }: z.output<typeof donationsInput>,
): Promise<{ donationUrl: string; revision: number }> {
  // The column has its own name for this revision, but the answer calls it plain revision, as the
  // input does; the next save has to send it back.
  const saved = { donationUrl, donationRevision: revision + 1 }
  await saveSettings(db, saved, { counter: 'donationRevision', seen: revision, what: 'The donation link' })
  return { donationUrl, revision: saved.donationRevision }
}

/** Each of the two settings has a revision of its own: saving one doesn't block the other's form. */
async function saveSettings(
  db: Kysely<Schema>,
  saved: Partial<Settings>,
  { counter, seen, what }: { counter: 'revision' | 'donationRevision'; seen: number; what: string },
): Promise<void> {
  // The update matches on the revision seen or on the wanted values being there already, so a
  // request repeated after a lost answer succeeds again. The time is added only to what is
  // written, since it differs at each attempt.
  const row = { ...saved, updatedAt: Date.now() }
  const { numUpdatedRows } = await db
    .updateTable('siteSettings')
    .set(row)
    .where((eb) => eb.or([eb(counter, '=', seen), hasValues('siteSettings', saved)]))
    .executeTakeFirst()
  // The count is a bigint, hence 0n: compared strictly with a plain 0, it would never be equal and
  // a stale save would pass for a success.
  if (numUpdatedRows === 0n)
    throw new HttpRefusal(409, `${what} was changed elsewhere. Nothing was saved: use Reload owner panel to see it.`)
}
