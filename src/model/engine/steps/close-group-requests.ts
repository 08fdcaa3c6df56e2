import { createDraft, finishDraft } from '../../base/draft.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { PartyGroupRequest } from '../../records/party/party-group-request.ts'
import { activeGroupId, groupPlace, purseGroupId } from '../../rules/party/party-groups.ts'

/**
 * Where somebody wanted to go with a group ends as they leave it, and once the group is there, whichever way it went: the
 * others could neither withdraw that nor ask themselves.
 */
export function closeGroupRequests(after: CampaignTable, { now, options }: CommandRun): CampaignTable {
  const outcomeOf = ({ status, purseId, groupId, locationId }: PartyGroupRequest) => {
    if (status !== 'pending') return undefined
    const own = purseGroupId(after, purseId)
    if (own === undefined || activeGroupId(after, own) !== groupId)
      return { status: 'withdrawn', reason: { text: 'Your character left the group.', showToPlayer: true } } as const
    return groupPlace(after, groupId).locationId === locationId ? ({ status: 'approved' } as const) : undefined
  }
  // A player's copy doesn't know who travels with whom.
  if (options.preview || !after.journal.world?.groupRequests?.some(outcomeOf)) return after
  const draft = createDraft(after) as TableDraft
  for (const request of draft.journal.world?.groupRequests ?? []) {
    const outcome = outcomeOf(request)
    if (outcome) Object.assign(request, { ...outcome, decidedAt: now })
  }
  return finishDraft(draft) as CampaignTable
}
