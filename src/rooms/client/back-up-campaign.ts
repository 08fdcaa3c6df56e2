import { saveDeviceBackup } from '#storage/backup/device-backups.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { readSeatLock } from '#storage/lock/seat-lock.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'

/** Keeps the open campaign among the device's backups, unless only those with a password are wanted. */
export async function backUpCampaign(name: string, prepare?: () => Promise<unknown>): Promise<boolean> {
  if ((await readSeatLock())?.protectSaves) return false
  await prepare?.()
  const file = await exportDeviceCampaign()
  await saveDeviceBackup({ name, campaignId: getActiveCampaignId(), file })
  return true
}
