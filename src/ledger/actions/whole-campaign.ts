import { must } from '#model/base/refusal.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { loadEngine } from '../engine.ts'
import { assertDmSeat } from '../guards.ts'
import { publishTable } from '../snapshot.ts'

export const wholeCampaignActions = {
  /** Empties the campaign and begins anew with the starter content. */
  resetAll: async (): Promise<void> => {
    must(!roomLink().joined, 'Return to Local Mode before importing or replacing campaign data.')
    assertDmSeat()
    const { resetDeviceCampaign } = await loadEngine()
    await resetDeviceCampaign()
    setSeat(defaultSeat)
    publishTable(await readCampaign())
  },
}
