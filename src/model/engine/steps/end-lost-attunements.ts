/*
 * Compares the attuned holdings from before and after a command, takes the attunement off those
 * that no longer qualify, and writes an event for each loss that the journal doesn't tell yet. The
 * ids to clear and the losses to tell are gathered apart, since a copy is cleared without a word,
 * while a holding that is gone can only be told. With nothing in either, the same table object
 * comes back.
 */
import { createDraft, finishDraft } from '../../base/draft.ts'
import { unfrozen } from '../../base/frozen.ts'
import { findById } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import { remembered } from '../../base/remembered.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import { itemAttune } from '../../commands/items/attunement.ts'
import { writeEvent } from '../../commands/write-event.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import { attunedCount, attunementLimitOf } from '../../rules/items/attunement.ts'
import { toldAttunement, toldHolding } from '../../rules/items/told-holding.ts'

const attunedHoldings = remembered((holdings: readonly Holding[]) =>
  unfrozen(holdings).filter((holding) => holding.attuned),
)

/** An attunement lasts only while its character carries the item; however it went, it ends and that is told. */
export function endLostAttunements(after: CampaignTable, run: CommandRun): CampaignTable {
  const { before, command } = run
  const known = attunedHoldings(before.holdings)
  // Keeps the holding as it was before the command, so that the event goes to the purse that lost
  // it and not to the one that has it now.
  const lost: { was: Holding; reason: string }[] = []
  const ended = new Set<string>()

  for (const holding of attunedHoldings(after.holdings)) {
    const was = findById(known, holding.id)
    // Only the command for it attunes. A copy that a gift or a split made doesn't take the attunement along.
    const reason = was
      ? reasonToEnd(after, holding, was.purseId)
      : command.kind === itemAttune.kind
        ? undefined
        : 'is a copy'
    if (!reason) continue
    ended.add(holding.id)
    if (was) lost.push({ was, reason })
  }
  // The loop above sees only what is attuned now. A holding that is still there but no longer
  // attuned lands in neither list, as the command itself took the attunement off.
  for (const was of known) if (!findById(after.holdings, was.id)) lost.push({ was, reason: 'left the character' })
  if (ended.size === 0 && lost.length === 0) return after

  const draft = createDraft(after) as TableDraft
  // Nothing has been added to or removed from the draft yet, so places in `after.holdings` fit it.
  for (const [place, { id }] of after.holdings.entries()) if (ended.has(id)) delete draft.holdings[place]?.attuned
  // In `after` the ended ones still have their flag, so they are left out before counting: of
  // three attuned items with one ended, two are told.
  const carried = after.holdings.filter((holding) => !ended.has(holding.id))
  const told = listChange(before.journal.events, after.journal.events).added
  for (const { was, reason } of lost) {
    // A command that already wrote this very change isn't repeated.
    if (told.some(({ change }) => change?.entityId === was.id && change.after?.['attuned'] === false)) continue
    const purse = findById(after.purses, was.purseId)
    const count = `${attunedCount(carried, was.purseId)}/${attunementLimitOf(purse)}`
    writeEvent(draft, run, {
      summary: `Attunement ended: ${toldHolding(was).name} (${purse?.name ?? 'Unassigned'}) ${reason}; attuned ${count}`,
      purseId: was.purseId,
      change: { entity: 'holding', entityId: was.id, before: { attuned: true }, after: { attuned: false } },
    })
  }
  return finishDraft(draft) as CampaignTable
}

/**
 * The first reason that fits is the one told, so an item that changed purses has left the
 * character, whatever else is true of it. Undefined lets the attunement go on.
 */
function reasonToEnd(table: CampaignTable, holding: Holding, purseBefore: string): string | undefined {
  if (holding.purseId !== purseBefore) return 'left the character'
  if (holding.pool) return 'went into the treasure pool'
  if (holding.custody || holding.reservedFor) return 'is no longer carried'
  const purse = findById(table.purses, holding.purseId)
  if (purse?.kind !== 'character') return 'is no longer held by a character'
  if (holding.kind !== 'item' || !toldAttunement(holding)) return 'no longer requires attunement'
  return undefined
}
