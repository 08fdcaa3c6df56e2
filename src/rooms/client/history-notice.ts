import type { CampaignTable } from '#model/records/campaign-table.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { hasUnloadedHistory } from '../history/held-history.ts'

const noticeId = 'coinreckoner-history-device-notice'
const text =
  "Coinreckoner: this device's copy ended before all of the shared campaign's earlier messages, ledger lines and archived sessions were loaded. The whole campaign is kept online with the shared campaign: My account → Campaigns (Download a copy). Nothing was deleted."

/** Whether an ended session is there by its name alone. */
export function lacksHistory({ journal }: CampaignTable): boolean {
  return journal.reports?.some(({ deferred }) => deferred) ?? false
}

/**
 * Leaves a message in a copy that outlives the room without everything that the room has. Nobody does that by hand: it may
 * be after its DM has signed out.
 */
export async function addHistoryDeviceNotice(): Promise<void> {
  await changeCampaign((table) => {
    const { notes } = table
    const isWhole = !hasUnloadedHistory() && !lacksHistory(table)
    if (isWhole || notes.some(({ id }) => id === noticeId)) return table
    const at = notes.reduce((newest, note) => Math.max(newest, note.at), 0) || Date.now()
    return { ...table, notes: [...notes, { id: noticeId, at, from: 'dm', to: 'party', purseId: '', text }] }
  })
}
