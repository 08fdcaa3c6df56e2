import { toast } from '#platform/toasts.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { loadEngine } from '../engine.ts'
import { assertOutsideRoom } from '#storage/state/room-link.ts'
import { assertDmSeat } from '../guards.ts'
import { publishTable } from '../snapshot.ts'

export const wholeCampaignActions = {
  /** Hands the open campaign out as a backup file. */
  download: async (): Promise<void> => {
    const { downloadCampaign } = await import('../backups/download-campaign.ts')
    await downloadCampaign()
  },

  /** Puts a backup file in the place of the open campaign. */
  restoreFile: async (file: Blob, password?: string): Promise<void> => {
    const { restoreFile } = await import('../backups/restore-file.ts')
    if (await restoreFile(file, password)) toast.success('Copy restored on this device.')
  },

  /** Empties the campaign and begins anew with the starter content. */
  resetAll: async (): Promise<void> => {
    assertOutsideRoom()
    assertDmSeat()
    const { resetDeviceCampaign } = await loadEngine()
    await resetDeviceCampaign()
    setSeat(defaultSeat)
    publishTable(await readCampaign())
  },
}
