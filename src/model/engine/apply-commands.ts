import { refuse } from '../base/refusal.ts'
import type { ApplyOptions } from '../commands/apply-options.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { applyCommand } from './apply-command.ts'

/**
 * Applies several commands in their order, all or none. Merchants who can't pay, and whose purse the seller may not know,
 * refuse the whole batch at its end.
 */
export function applyCommands(
  table: CampaignTable,
  actor: Actor,
  commands: readonly unknown[],
  optionsFor: (command: unknown) => ApplyOptions = () => ({}),
): CampaignTable {
  const merchantShortfalls: string[] = []
  const after = commands.reduce<CampaignTable>(
    (current, command) => applyCommand(current, actor, command, { ...optionsFor(command), merchantShortfalls }),
    table,
  )
  return merchantShortfalls[0] === undefined ? after : refuse(merchantShortfalls[0])
}
