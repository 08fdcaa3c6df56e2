import { must, Refusal } from '#model/base/refusal.ts'
import { askPrompt } from '#platform/dialogs.ts'
import { readJsonFile } from '#platform/read-json-file.ts'
import type { CampaignBackup } from '#storage/backup/campaign-backup.ts'
import { notABackup } from '#storage/backup/parse-backup.ts'
import { restoreCampaignBackup } from '#storage/backup/restore-backup.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { givenCampaignName, renameCampaign } from '#storage/device/campaign-registry.ts'
import { followMessages } from '#storage/device/message-notices.ts'
import { isLockedSave, unlockSave } from '#storage/lock/locked-save.ts'
import { mayUseSaves, readSeatLock } from '#storage/lock/seat-lock.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { assertOutsideRoom } from '#storage/state/room-link.ts'
import { assertDmSeat } from '../guards.ts'
import { publishTable } from '../snapshot.ts'

/** Puts a backup file in the place of the open campaign; false when its user gave up on the file's password. */
export async function restoreFile(file: Blob, password?: string): Promise<boolean> {
  must(
    await mayUseSaves(await readSeatLock(), password),
    'Use Settings → Device backups to restore with the campaign password.',
  )
  const backup = await unlocked(await readJsonFile(file, notABackup))
  if (backup === undefined) return false
  await replaceCampaign(backup)
  return true
}

/** What a file holds. The password of a locked one is asked for until it fits, or until its user gives up. */
async function unlocked(file: unknown, fault?: string): Promise<unknown> {
  if (!isLockedSave(file)) return file
  const password = await askPrompt({
    title: 'Password of this copy',
    body: fault ?? 'This copy is protected. Enter the password that its campaign had when it was saved.',
    label: 'Password',
    isSecret: true,
    confirmLabel: 'Restore',
  })
  if (password === null) return undefined
  try {
    return await unlockSave(file, password)
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return unlocked(file, error.message)
  }
}

export async function replaceCampaign(backup: unknown): Promise<void> {
  assertOutsideRoom()
  assertDmSeat()
  await restoreCampaignBackup(backup)
  takeOverName(backup)
  // Older files lack some of what a campaign has by now.
  await ensureDeviceCampaignReady()
  // An earlier copy brings back messages that are no news.
  followMessages(undefined)
  publishTable(await readCampaign())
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
