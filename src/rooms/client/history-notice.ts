import type { CampaignTable } from '#model/records/campaign-table.ts'
import { editCampaign } from '#storage/ops/edit-campaign.ts'
import { hasUnloadedHistory } from '../history/held-history.ts'

const noticeId = 'coinreckoner-history-device-notice'
const text =
  "Coinreckoner: this device's copy ended before all of the shared campaign's earlier messages, ledger lines and archived sessions were loaded. The whole campaign is kept online with the shared campaign: My account → Campaigns (Download a copy). Nothing was deleted."

/** Whether an ended session is there by its name alone. */
export function lacksHistory({ journal }: CampaignTable): boolean {
  return journal.reports?.some(({ deferred }) => deferred) ?? false
}

/** Leaves a message in a copy that outlives the room without everything that the room has. */
export async function addHistoryDeviceNotice(): Promise<void> {
  await editCampaign(({ before, draft, now }) => {
    const isWhole = !hasUnloadedHistory() && !lacksHistory(before)
    if (isWhole || before.notes.some(({ id }) => id === noticeId)) return
    const at = before.notes.reduce((newest, note) => Math.max(newest, note.at), 0) || now
    draft.notes.push({ id: noticeId, at, from: 'dm', to: 'party', purseId: '', text })
  })
}
