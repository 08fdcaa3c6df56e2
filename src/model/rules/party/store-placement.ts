import type { TableDraft } from '../../records/campaign-table.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { emptyWorld } from '../../records/world/world-state.ts'

/**
 * The one way in which a character's place is written. One of the world's people has its place in two more records, and
 * a campaign in which they disagree refuses every further command.
 */
export function storePlacement(
  { draft }: { readonly draft: Pick<TableDraft, 'purses' | 'journal'> },
  placement: CharacterPosition,
): void {
  const { shipId: _ship, shipReturnInParty: _return, away: _away, shipName: _name, groupId, ...place } = placement
  const { purseId, inParty, visible, locationId } = place
  const stored: CharacterPosition =
    inParty && groupId !== undefined && groupId !== mainGroupId ? { ...place, groupId } : place

  draft.journal.world ??= emptyWorld()
  const { characterPositions, npcs } = draft.journal.world
  const index = characterPositions.findIndex((position) => position.purseId === purseId)
  if (index < 0) characterPositions.push(stored)
  else characterPositions[index] = stored

  const npc = npcs.find((candidate) => candidate.id === purseId)
  const purse = draft.purses.find(({ id }) => id === purseId)
  if (!npc || !purse) return
  purse.nonParty = !inParty
  npc.visible = visible
  if (locationId !== null) npc.locationId = locationId
}
