import { createDraft, finishDraft } from '../../base/draft.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { PartyGroupRequest } from '../../records/party/party-group-request.ts'
import { activeGroupId, purseGroupId } from '../../rules/party/party-groups.ts'

/** Where somebody wanted to go with a group ends as they leave it: those who stay could neither withdraw that nor ask themselves. */
export function withdrawGroupRequests(after: CampaignTable, { now, options }: CommandRun): CampaignTable {
  const hasLeft = ({ status, purseId, groupId }: PartyGroupRequest) => {
    if (status !== 'pending') return false
    const own = purseGroupId(after, purseId)
    return own === undefined || activeGroupId(after, own) !== groupId
  }
  // A player's copy doesn't know who travels with whom.
  if (options.preview || !after.journal.world?.groupRequests?.some(hasLeft)) return after
  const draft = createDraft(after) as TableDraft
  const reason = { text: 'Your character left the group.', showToPlayer: true }
  for (const request of draft.journal.world?.groupRequests ?? [])
    if (hasLeft(request)) Object.assign(request, { status: 'withdrawn', decidedAt: now, reason })
  return finishDraft(draft) as CampaignTable
}
