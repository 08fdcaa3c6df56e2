/*
 * Gives commands the parts of the draft that they write to: changing what these functions return
 * changes the table being built.
 */
import { refuse } from '../../base/refusal.ts'
import type { PartyGroup } from '../../records/party/party-group.ts'
import { emptyWorld, type WorldState } from '../../records/world/world-state.ts'
import type { CommandContext } from '../command-context.ts'

/**
 * A table without a world gets an empty one, stored in the draft so that later calls find it.
 */
export function draftWorld({ draft }: CommandContext): WorldState {
  return (draft.journal.world ??= emptyWorld())
}

/** The record of a group that split off, to be written to. */
export function draftGroup(context: CommandContext, groupId: string): PartyGroup {
  // Searches the draft rather than `before`, so earlier writes of the command are seen.
  const group = draftWorld(context).groups?.find(({ id }) => id === groupId)
  return group ?? refuse('This group no longer exists. Refresh before saving.')
}
