import { listDeviceBackups, saveDeviceBackup } from '#storage/backup/device-backups.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { markSafe, needsSafetyBackup } from '#storage/device/backup-keys.ts'
import { getSeat } from '#storage/device/seat.ts'
import { readSeatLock } from '#storage/lock/seat-lock.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { roomLink } from '#storage/state/room-link.ts'

const name = 'Before illustrated UI update'

/**
 * Keeps one copy of each campaign as earlier versions left it. It waits for a DM at home; what fails is tried again the
 * next time the campaign opens.
 */
export async function keepSafetyBackup(): Promise<void> {
  const campaignId = getActiveCampaignId()
  const isHome = getSeat().role === 'dm' && !isPreviewing() && !isGuestSession() && !roomLink().joined
  if (!isHome || !needsSafetyBackup(campaignId) || (await readSeatLock())?.protectSaves) return
  const backups = await listDeviceBackups(campaignId)
  if (!backups.some((backup) => backup.name === name)) {
    const file = await exportDeviceCampaign()
    // Another one may have been opened meanwhile: then nobody knows whose copy this is.
    if (campaignId !== getActiveCampaignId()) return
    await saveDeviceBackup({ name, campaignId, file })
  }
  markSafe(campaignId)
}
