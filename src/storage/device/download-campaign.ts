/*
 * Exports the open campaign as JSON unless its saves ask for a password, and marks it as
 * downloaded only after the file was handed over.
 */
import { must } from '#model/base/refusal.ts'
import { downloadJson } from '#platform/save-file.ts'
import { exportDeviceCampaign } from '../backup/export-campaign.ts'
import { readSeatLock, savesAskPassword } from '../lock/seat-lock.ts'
import { backupCampaignKey, markCampaignDownloaded } from './backup-keys.ts'

/** Hands the open campaign out as a backup file, and remembers when. */
export async function downloadCampaign(): Promise<void> {
  // Taken before the first await, so that the mark at the end keeps this key even if another
  // campaign is opened meanwhile.
  const campaignKey = backupCampaignKey()
  must(!savesAskPassword(await readSeatLock()), 'Use Settings → Device backups to export with password protection.')
  const backup = await exportDeviceCampaign()
  // The day is in UTC: an export at 01:30 in UTC+2 carries the date of the day before.
  const day = new Date(backup.exportedAt).toISOString().slice(0, 10)
  must(await downloadJson(`coinreckon-${day}.json`, backup), 'Share was dismissed. The backup file was not saved.')
  markCampaignDownloaded(campaignKey)
}
