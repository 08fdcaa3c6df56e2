/*
 * Reads and saves the site-wide settings, an announcement and a donation link, which share one row
 * of siteSettings. Both saves go through saveSettings, which checks the revision that the form was
 * loaded with in the same statement that writes, so that no other save can slip in between.
 */
import type { Kysely } from 'kysely'
import type {
  announcementInput,
  donationsInput,
  OwnerOverview,
  OwnerSettings,
} from '#contract/accounts/staff-operations.ts'
import type { z } from '#model/base/schema.ts'
import { hasValues } from '../database/has-values.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { countTotals } from '../monitor/components.ts'

type Settings = Schema['siteSettings']

/**
 * There is no condition, as the table is taken to hold a single row. Without that row this throws.
 */
export function readSiteSettings(db: Kysely<Schema>): Promise<Settings> {
  return db.selectFrom('siteSettings').selectAll().executeTakeFirstOrThrow()
}

export async function readOverview(db: Kysely<Schema>): Promise<OwnerOverview> {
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
export async function saveAnnouncement(
  db: Kysely<Schema>,
  { title, message, published, revision }: z.output<typeof announcementInput>,
): Promise<{ revision: number }> {
  // Hiding keeps the texts: they are saved along with published as 0.
  const saved = { title, message, published: published ? 1 : 0, revision: revision + 1 } as const
  await saveSettings(db, saved, { counter: 'revision', seen: revision, what: 'The announcement' })
  return { revision: saved.revision }
}

export async function saveDonations(
  db: Kysely<Schema>,
  { donationUrl, revision }: z.output<typeof donationsInput>,
): Promise<{ donationUrl: string; revision: number }> {
  // Only the donation revision goes up, so an announcement form that is open elsewhere can still
  // be saved.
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
  // The time is kept out of the values that are compared. When a save from revision 4 is sent
  // twice, the second finds 5 in the row, but also its own values, and succeeds; with a new time
  // among them it could not match.
  const row = { ...saved, updatedAt: Date.now() }
  const { numUpdatedRows } = await db
    .updateTable('siteSettings')
    .set(row)
    .where((eb) => eb.or([eb(counter, '=', seen), hasValues('siteSettings', saved)]))
    .executeTakeFirst()
  // Neither the revision seen nor the wanted values were there, so somebody else saved in between.
  if (numUpdatedRows === 0n)
    throw new HttpRefusal(409, `${what} was changed elsewhere. Nothing was saved: use Reload owner panel to see it.`)
}
