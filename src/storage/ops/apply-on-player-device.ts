/*
 * Works out the table after a player's command and, for gifts and listings, leaves a record in the
 * caller's transaction. The new table is only returned; storing it is up to the caller.
 */
import { derivedId } from '#model/base/derived-id.ts'
import { refuse } from '#model/base/refusal.ts'
import type { ApplyOptions } from '#model/commands/apply-options.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { type Command, commandDefinition } from '#model/engine/vocabulary.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { addPlayerLinkRecord, readPlayerLinkRecords } from '../db/player-link-records.ts'
import { applyEdit } from '../rules/apply-edit.ts'
import { giveAway } from '../rules/give-away.ts'

interface PlayerAction {
  actor: Actor
  command: Command
  options: ApplyOptions
  transaction: IDBTransaction
}

/**
 * Applies a command on a player's own device, which holds a copy of the DM's campaign, and keeps a record of what the
 * DM's device has to do about it.
 */
export async function applyOnPlayerDevice(
  before: CampaignTable,
  { actor, command, options, transaction }: PlayerAction,
): Promise<CampaignTable> {
  // Comes before any record is added, so a refused command leaves no trace.
  const refusal = commandDefinition(command)?.playerLinkRefusal
  if (refusal) refuse(refusal)
  if (command.kind === 'give') {
    // A gift becomes an edit, worked out with the stored roster, and never reaches `applyCommand`.
    // What the edit gives back is the record.
    const roster = await readPlayerLinkRecords(transaction, 'roster')
    const { table, result } = applyEdit(before, actor, giveAway(command, roster), command.id)
    await addPlayerLinkRecord(transaction, 'gifts', result)
    return table
  }
  // Runs before the sale is recorded: if it throws, no sale is added.
  const after = applyCommand(before, actor, command, options)
  if (command.kind === 'listing') {
    const { id, listingId, purseId, quantity } = command
    const sale = { id: derivedId(id, '-sale'), at: Date.now(), listingId, purseId, quantity }
    await addPlayerLinkRecord(transaction, 'sales', sale)
  }
  return after
}
