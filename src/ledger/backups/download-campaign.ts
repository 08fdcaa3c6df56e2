import { must } from '#model/base/refusal.ts'
import { downloadJson } from '#platform/save-file.ts'
import { loadRoomClient } from '#rooms/resume-room.ts'
import { deviceBackupFileName } from '#storage/backup/backup-names.ts'
import type { CampaignBackup } from '#storage/backup/campaign-backup.ts'
import { exportCampaign, exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { withCampaignDb } from '#storage/db/campaign-db.ts'
import { backupCampaignKey, markCampaignDownloaded } from '#storage/device/backup-keys.ts'
import { readSeatLock, savesAskPassword } from '#storage/lock/seat-lock.ts'
import { campaignDatabaseName } from '#storage/state/active-campaign.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'
import { roomLink } from '#storage/state/room-link.ts'

/** Takes a copy of the open campaign; of a shared one, the newest is fetched first. */
export async function copyOpenCampaign<Copy>(take: () => Promise<Copy>): Promise<Copy> {
  return roomLink().joined ? (await loadRoomClient()).copyWholeRoom(take) : take()
}

/** The open campaign as one file. */
export function exportOpenCampaign(): Promise<CampaignBackup> {
  return copyOpenCampaign(exportDeviceCampaign)
}

/** Hands the open campaign out as a backup file, and remembers when. */
export async function downloadCampaign(): Promise<void> {
  const campaignKey = backupCampaignKey()
  must(!savesAskPassword(await readSeatLock()), 'Use Settings → Device backups to export with password protection.')
  await handOut(await exportOpenCampaign())
  markCampaignDownloaded(campaignKey)
}

/** The same with any campaign of this device. */
export async function downloadCampaignOf({ name, db }: CampaignEntry): Promise<void> {
  if (db === campaignDatabaseName()) return downloadCampaign()
  const backup = await withCampaignDb(db, (database) => exportCampaign(database, name))
  must(!backup.seatLock, `Open “${name}” and use Settings → Device backups to export with password protection.`)
  await handOut(backup)
}

async function handOut(backup: CampaignBackup): Promise<void> {
  const { campaignName = 'campaign', exportedAt } = backup
  const isSaved = await downloadJson(deviceBackupFileName(campaignName, exportedAt), backup)
  must(isSaved, 'Share was dismissed. The backup file was not saved.')
}
