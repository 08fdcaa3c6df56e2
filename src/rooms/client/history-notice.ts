import type { CampaignTable } from '#model/records/campaign-table.ts'
import { isDeferredReport } from '#model/rules/journal/deferred-report.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { accountRequest } from '../account-service/account-request.ts'
import { hasUnloadedHistory, historyOf } from '../history/held-history.ts'

const noticeId = 'coinreckoner-history-device-notice'
const text =
  "Coinreckoner: this device's copy ended before all of the shared campaign's earlier messages, ledger lines and archived sessions were loaded. The whole campaign is kept online with the shared campaign: My account → Campaigns (Download a copy). Nothing was deleted."

/** Whether an ended session is there by its name alone. */
export function lacksHistory({ journal }: CampaignTable): boolean {
  return journal.reports?.some(({ deferred }) => deferred) ?? false
}

/** So long the DM waits for a copy of their own, in milliseconds. */
const patience = 15_000

/**
 * Where another device closed the room, it gives no ended session any more, but the account does. The newest come first:
 * all figures of the DM's copy would lack them for good.
 */
export async function fetchEndedSessions(code: string): Promise<void> {
  const signal = AbortSignal.timeout(patience)
  const { reports = [] } = (await readCampaign()).journal
  for (const report of reports.filter(isDeferredReport).toSorted((a, b) => b.at - a.at)) {
    const { id, deferred: _, ...named } = report
    const query = new URLSearchParams({ code, id }).toString()
    // One that can't be read keeps back none of the others.
    const answer = await accountRequest(`records?${query}`, undefined, signal).catch(() => undefined)
    const [found] = answer?.reports ?? []
    if (!found?.snapshot) continue
    const whole = { ...named, id, snapshot: JSON.stringify(found.snapshot) }
    historyOf().reports.set(id, whole)
    await changeCampaign(({ journal, ...table }) => ({
      ...table,
      journal: { ...journal, reports: journal.reports?.map((each) => (each.id === id ? whole : each)) },
    }))
  }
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
