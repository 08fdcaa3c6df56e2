/*
 * Lists the people whom one group can meet where it stands, and for the DM also those who are
 * there unseen.
 */
import { findById } from '../../base/index-of-id.ts'
import { cutText } from '../../base/text.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { npcPresentForGroups } from '../npcs/npc-presence.ts'
import { characterLocationId } from '../party/character-location.ts'
import type { HereRow, Surroundings } from './place-service-row.ts'

export function peopleHere({ table, viewer, groupId, placeIds }: Surroundings): HereRow[] {
  return readWorld(table.journal.world).npcs.flatMap((npc): HereRow[] => {
    const { id, name: label, description } = npc
    const isPresent = npcPresentForGroups(npc, table, [groupId])
    if (!isPresent) {
      // The purse is looked up by the npc's own id, so an absent person without such a purse has
      // no known place and is left out even for the DM.
      const purse = viewer.role === 'dm' ? findById(table.purses, id) : undefined
      // The DM also sees who keeps out of sight here.
      if (!purse || !placeIds.has(characterLocationId(table, purse) ?? '')) return []
    }
    return [
      {
        reference: { kind: 'npc', id },
        label,
        group: 'people',
        kind: 'Person',
        detail: firstLine(description),
        action: 'Talk',
        dmOnly: !isPresent,
      },
    ]
  })
}

function firstLine(text: string): string {
  const line = text.split('\n', 1)[0]?.trim() ?? ''
  // A line of 81 characters becomes 79 and an ellipsis, so it stays within 80.
  return line.length > 80 ? `${cutText(line, 79)}…` : line
}
