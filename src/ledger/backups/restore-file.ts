import { must } from '#model/base/refusal.ts'
import { readJsonFile } from '#platform/read-json-file.ts'
import type { CampaignBackup } from '#storage/backup/campaign-backup.ts'
import { notABackup } from '#storage/backup/parse-backup.ts'
import { restoreCampaignBackup } from '#storage/backup/restore-backup.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { givenCampaignName, renameCampaign } from '#storage/device/campaign-registry.ts'
import { mayUseSaves, readSeatLock } from '#storage/lock/seat-lock.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { assertDmSeat, assertMayReplaceCampaign } from '../guards.ts'
import { publishTable } from '../snapshot.ts'

/** Puts a backup file in the place of the open campaign. */
export async function restoreFile(file: Blob, password?: string): Promise<void> {
  must(
    await mayUseSaves(await readSeatLock(), password),
    'Use Settings → Device backups to restore with the campaign password.',
  )
  await replaceCampaign(await readJsonFile(file, notABackup))
}

export async function replaceCampaign(backup: unknown): Promise<void> {
  assertMayReplaceCampaign()
  assertDmSeat()
  await restoreCampaignBackup(backup)
  takeOverName(backup)
  // Older files lack some of what a campaign has by now.
  await ensureDeviceCampaignReady()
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
