import { sameCanonical } from '#model/base/canonical-json.ts'
import { must, Refusal } from '#model/base/refusal.ts'
import { byId } from '#model/base/text.ts'
import { realmDefaults } from '#model/rules/prices/realm-conditions.ts'
import { askPrompt } from '#platform/dialogs.ts'
import { readJsonFile } from '#platform/read-json-file.ts'
import type { CampaignBackup } from '#storage/backup/campaign-backup.ts'
import { saveDeviceBackup } from '#storage/backup/device-backups.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { notABackup, parseCampaignBackup } from '#storage/backup/parse-backup.ts'
import { restoreCampaignBackup } from '#storage/backup/restore-backup.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { givenCampaignName, renameCampaign } from '#storage/device/campaign-registry.ts'
import { followMessages } from '#storage/device/message-notices.ts'
import { isLockedSave, lockSave, unlockSave } from '#storage/lock/locked-save.ts'
import { mayUseSaves, readSeatLock } from '#storage/lock/seat-lock.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { starterCatalogItems } from '#storage/rules/starter-catalog.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { assertOutsideRoom } from '#storage/state/room-link.ts'
import { assertDmSeat } from '../guards.ts'
import { publishTable } from '../snapshot.ts'
import { assertSameBackupContext, type BackupContext, readBackupContext } from './backup-context.ts'

/** Puts a backup file in the place of the open campaign; false when its user gave up on the file's password. */
export async function restoreFile(file: Blob, password?: string): Promise<boolean> {
  must(
    await mayUseSaves(await readSeatLock(), password),
    'Use Settings → Device backups to restore with the campaign password.',
  )
  const backup = await unlocked(await readJsonFile(file, notABackup))
  if (backup === undefined) return false
  // What is no backup replaces nothing, and leaves no copy behind.
  await replaceCampaign(await parseCampaignBackup(backup), password)
  return true
}

/** What a file holds. The password of a locked one is asked for until it fits, or until its user gives up. */
export async function unlocked(file: unknown, fault?: string): Promise<unknown> {
  if (!isLockedSave(file)) return file
  const password = await askPrompt({
    title: 'Password of this copy',
    body: fault ?? 'This copy is protected. Enter the password that its campaign had when it was saved.',
    label: 'Password',
    isSecret: true,
    confirmLabel: 'Open',
  })
  if (password === null) return undefined
  try {
    return await unlockSave(file, password)
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return unlocked(file, error.message)
  }
}

/** Puts a copy in the place of the open campaign, which joins the copies of this device. */
export async function replaceCampaign(backup: unknown, password?: string): Promise<void> {
  assertOutsideRoom()
  assertDmSeat()
  const context = await readBackupContext()
  await keepReplaced(context, password)
  await assertSameBackupContext(context)
  await restoreCampaignBackup(backup)
  takeOverName(backup)
  // Older files lack some of what a campaign has by now.
  await ensureDeviceCampaignReady()
  // An earlier copy brings back messages that are no news.
  followMessages(undefined)
  publishTable(await readCampaign())
}

/** Whoever loads the wrong copy, or loads it into the wrong campaign, finds among the others what was there before. */
async function keepReplaced(context: BackupContext, password?: string): Promise<void> {
  try {
    const campaign = await exportDeviceCampaign()
    if (isAsBegun(campaign)) return
    const file = await lockedAsNeeded(campaign, context, password)
    await saveDeviceBackup({ name: 'Before restoring a copy', campaignId: context.campaignId, file })
  } catch {
    // A campaign that can't be read any more, or a full device, must not keep its copy from being used.
  }
}

/**
 * Whether nobody has made anything in a new campaign yet. Who prepares one for each group would find an empty copy above
 * the one that they load.
 */
function isAsBegun({ catalog = [], settings, journal, ...others }: CampaignBackup): boolean {
  const isEmpty = (value: unknown) => (Array.isArray(value) ? value.length === 0 : typeof value !== 'object')
  return (
    Object.values({ ...others, ...journal }).every(isEmpty) &&
    sameCanonical(settings, realmDefaults) &&
    (catalog.length === 0 || sameCanonical(catalog, starterCatalogItems().toSorted(byId)))
  )
}

/** Locked with the campaign's password, where it protects its copies. */
export async function lockedAsNeeded(backup: CampaignBackup, { lock }: BackupContext, password?: string) {
  return lock?.protectSaves && password !== undefined ? lockSave(backup, password) : backup
}

/** A campaign without a name gets the file's. The name that its DM gave it stays: an old copy would bring an old one back. */
function takeOverName(backup: unknown): void {
  const { campaignName } = backup as CampaignBackup
  if (typeof campaignName !== 'string' || givenCampaignName() !== undefined) return
  try {
    renameCampaign(getActiveCampaignId(), campaignName)
  } catch {
    // The campaign is there by now, whatever it is called.
  }
}
