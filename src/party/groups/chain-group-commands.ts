import { randomId } from '#contract/cryptography.ts'
import { loadEngine } from '#ledger/engine.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { partyLayoutFingerprint } from '#model/rules/party/group-members.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'

type GroupChange = Extract<DeviceCommand, { kind: 'party-group-edit' | 'party-group-assign' }>
type Unseen<Change> = Change extends GroupChange ? Omit<Change, 'id' | 'before'> : never

/**
 * Several changes to the groups as one batch: each names the groups as the one before it leaves them. What they leave
 * wrong on the way is judged at the batch's end. They go without ids, so that the same batch is the same action.
 */
export async function chainGroupCommands(
  table: CampaignTable,
  changes: readonly Unseen<GroupChange>[],
): Promise<GroupChange[]> {
  const { applyCommand } = await loadEngine()
  const dm = { id: 'dm', name: 'DM', role: 'dm', purseIds: [] } as const
  const emptiedGroups = new Set<string>()
  let current = table
  return changes.map((change) => {
    const command = { ...change, before: partyLayoutFingerprint(current) }
    current = applyCommand(current, dm, { ...command, id: randomId() }, { emptiedGroups })
    return command
  })
}
