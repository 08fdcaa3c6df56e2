import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { TestWindow } from './open-window.ts'

/** Puts a campaign online from the device of its DM. */
export function shareCampaign(dm: TestWindow, table: CampaignTable, mode: 'live' | 'turns' = 'live'): Promise<void> {
  return dm.run(async ({ changeCampaign, setRoomMode }) => {
    await changeCampaign(() => table)
    await setRoomMode(mode)
  })
}

/** Goes on in a room from My account, as on a device that has never seen the campaign. */
export async function takeUpRoom(window: TestWindow, code: string): Promise<void> {
  await window.run(async ({ accountRequest, keepVerifiedAccount, resumeAccountCampaign }) => {
    const seat = await accountRequest('resume', { code })
    keepVerifiedAccount(seat.userId)
    await resumeAccountCampaign(seat)
  })
  await window.reload()
  await window.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
}
