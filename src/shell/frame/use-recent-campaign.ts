import { useEffect } from 'react'
import { useCampaignName } from '#ledger/use-campaign-name.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useLedgerState, useLedgerValue } from '#ledger/use-ledger.ts'
import { recordRecentCampaign } from '#platform/campaign-recents.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'

/** Notes which campaign this device played last, and how far it is, for the opening screen. */
export function useRecentCampaign(): void {
  const name = useCampaignName()
  const { ready } = useLedgerState()
  const sessions = useLedgerValue((table) => table.journal.sessions)
  const open = sessions?.findIndex(({ endedAt }) => endedAt === undefined) ?? -1
  const session = sessions && sessions.length > 0 ? (open < 0 ? sessions.length : open) + 1 : undefined
  useEffect(() => {
    // Right after a change of campaign, the sessions that were drawn are still the other one's.
    if (!ready || !getSnapshot().ready || isGuestSession()) return
    recordRecentCampaign(getActiveCampaignId(), { name, ...(session && { session }) })
  }, [ready, name, session])
}
