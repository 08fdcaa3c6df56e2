import { refuse } from '../base/refusal.ts'
import type { ApplyOptions } from '../commands/apply-options.ts'
import { assertGroupHasMembers } from '../commands/groups/group-checks.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { validatePartyGroups } from '../checks/world/validate-party-groups.ts'
import { applyCommand } from './apply-command.ts'
import type { CommandInput } from './vocabulary.ts'

/**
 * Applies several commands in their order, all or none. What one of them leaves wrong, a later one may put right: merchants
 * who can't pay, and whose purse the seller may not know, and the party's groups are judged once, at the end.
 */
export function applyCommands(
  table: CampaignTable,
  actor: Actor,
  commands: readonly CommandInput[],
  optionsFor: (command: CommandInput) => ApplyOptions = () => ({}),
): CampaignTable {
  const merchantShortfalls: string[] = []
  const emptiedGroups = new Set<string>()
  const after = commands.reduce<CampaignTable>(
    (current, command) =>
      applyCommand(current, actor, command, { ...optionsFor(command), merchantShortfalls, emptiedGroups }),
    table,
  )
  if (merchantShortfalls[0] !== undefined) refuse(merchantShortfalls[0])
  for (const groupId of emptiedGroups) assertGroupHasMembers(after, groupId)
  validatePartyGroups(after)
  return after
}
