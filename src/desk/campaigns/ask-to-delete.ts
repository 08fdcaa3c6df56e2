import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import { toast } from '#platform/toasts.ts'
import { assertMayDelete, deleteCampaign, getCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { readRoomSeatOf } from '#storage/device/room/room-seat.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'
import { askToLoseCampaign } from './ask-to-lose-campaign.ts'
import { failureText } from '#platform/failure-text.ts'

const consequences =
  'Delete this campaign’s shops, money, catalog and PDFs from this device? Device backups and other campaigns remain. This does not delete a hosted room or another player’s data. Deleting the last campaign opens a new campaign.'

/** The same person may lead it there in another window just now, and would find another campaign on the next page. */
function roomText(campaignId: string): string {
  const seat = readRoomSeatOf(campaignId)
  if (!seat) return ''
  const unsent = seat.pending.length
  const loss = unsent > 0 ? ` ${countOf(unsent, 'change')} that the room doesn’t have yet would be lost.` : ''
  return `This device also leaves the campaign’s room ${seat.code}, even while another window plays in it. My account leads back there.${loss}\n\n`
}

/** Deletes a campaign from this device, if the user means it, and says so; true: it is gone. */
export async function askToDelete(campaign: CampaignEntry, isOpen: boolean): Promise<boolean> {
  const { id, name } = campaign
  try {
    // Nobody answers three questions only to hear that they are in a room.
    assertMayDelete()
    const isMeant = await askToLoseCampaign(campaign, {
      title: isOpen ? `Delete ${name} from this device?` : 'Remove this campaign?',
      body: roomText(id) + consequences,
      confirmLabel: isOpen ? 'Delete campaign' : 'Remove campaign',
    })
    if (!isMeant) return false
    const { campaigns } = getCampaignRegistry()
    await deleteCampaign(id)
    const next = findById(campaigns, getActiveCampaignId())
    toast.success(`“${name}” was deleted.${isOpen ? ` ${next ? `“${next.name}”` : 'A new one'} is open now.` : ''}`)
    return true
  } catch (error) {
    toast.error(failureText(error, 'That campaign could not be removed.'))
    return false
  }
}
