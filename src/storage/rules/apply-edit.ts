import { createDraft, finishDraft } from '#model/base/draft.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { assertCampaign } from '#model/checks/assert-campaign.ts'
import { CommandContext } from '#model/commands/command-context.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import { stepsAfterEdits } from '#model/engine/steps/steps-after-edits.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable, TableDraft } from '#model/records/campaign-table.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { randomId } from '#contract/cryptography.ts'

/**
 * A change by hand, for which there is no command: a shop's fields, a new purse. It works with what commands work
 * with, and knows nothing of databases, so that a shared room can apply it to its own copy.
 */
export type CampaignEdit<Result = void> = (context: CommandContext) => Result

export interface Edited<Result> {
  table: CampaignTable
  result: Result
}

/** Applies an edit; the id is what its events and ledger lines are named after. */
export function applyEdit<Result>(
  table: CampaignTable,
  actor: Actor,
  edit: CampaignEdit<Result>,
  id: string = randomId(),
  now = Date.now(),
): Edited<Result> {
  const before = inIdOrder(table)
  const run = { command: { id, kind: 'edit' }, actor, options: {}, now, arrivedAt: now, before, written: new Map() }
  const draft = createDraft(before) as TableDraft
  const result = edit(new CommandContext(run, draft))
  let edited = finishDraft(draft) as CampaignTable
  for (const step of stepsAfterEdits) edited = step(edited, run)
  if (edited === before) return { table, result }
  const journal = readJournal(edited.journal)
  const after = inIdOrder(deepFreeze(journal === edited.journal ? edited : { ...edited, journal }), before)
  refuseNewFault(after, before)
  return { table: after, result }
}

/**
 * A campaign that breaks a rule refuses every command, so an edit must not leave one behind. Where a rule was broken
 * already, edits are the only way to mend it and go through.
 */
function refuseNewFault(after: CampaignTable, before: CampaignTable): void {
  try {
    assertCampaign(after, { before })
  } catch (fault) {
    if (isSound(before)) throw fault
  }
}

function isSound(table: CampaignTable): boolean {
  try {
    assertCampaign(table)
    return true
  } catch {
    return false
  }
}
