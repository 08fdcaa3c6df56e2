import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { TestWindow } from './open-window.ts'

/** Puts a campaign online from the device of its DM. */
export function shareCampaign(dm: TestWindow, table: CampaignTable, mode: 'live' | 'turns' = 'live'): Promise<void> {
  return dm.run(async ({ changeCampaign, setRoomMode, shareMaps }) => {
    await changeCampaign(() => table)
    await setRoomMode(mode)
    // What it loads on demand belongs to the window that was opened last: another one would get this one's database.
    await shareMaps()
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
