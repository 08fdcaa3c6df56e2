import { findById } from '#model/base/index-of-id.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { toast } from '#platform/toasts.ts'
import { confirmInOtherWindows } from '#shell/drafts/context-guard.ts'
import { deleteCampaign, getCampaignRegistry } from '#storage/device/campaign-registry.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import type { CampaignEntry } from '#storage/state/campaign-entries.ts'
import { tellRefusal } from './tell-refusal.ts'

const consequences =
  'Delete this campaign’s shops, money, catalog and PDFs from this device? Export a copy first if you want to keep it. Device backups and other campaigns remain. This does not delete a hosted room or another player’s data. Deleting the last campaign opens a new campaign.'

/** Deletes a campaign from this device, if the user means it, and says so; true: it is gone. */
export async function askToDelete({ id, name, db }: CampaignEntry, isOpen: boolean): Promise<boolean> {
  const isMeant = await askConfirm({
    title: isOpen ? `Delete ${name} from this device?` : 'Remove this campaign?',
    body: consequences,
    tone: 'danger',
    confirmLabel: isOpen ? 'Delete campaign' : 'Remove campaign',
  })
  if (!isMeant || !(await confirmInOtherWindows(db))) return false
  try {
    const { campaigns } = getCampaignRegistry()
    await deleteCampaign(id)
    const next = findById(campaigns, getActiveCampaignId())
    toast.success(`“${name}” was deleted.${isOpen ? ` ${next ? `“${next.name}”` : 'A new one'} is open now.` : ''}`)
    return true
  } catch (error) {
    tellRefusal(error, 'That campaign could not be removed.')
    return false
  }
}
