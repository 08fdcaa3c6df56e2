import { findById } from '#model/base/index-of-id.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { sendCommand } from '../run.ts'
import { getSnapshot } from '../snapshot.ts'

/** The figures on a map that were called like their fighters, by the names that those have now. */
function renamedFigures({ tokens = [] }: MapRecord, encounterId: string, before: Encounter, after: Encounter) {
  return tokens.flatMap((token) => {
    const nameIn = ({ combatants }: Encounter) => findById(combatants, token.combatantId ?? '')?.name
    const label = nameIn(after)
    const isFollowing = token.encounterId === encounterId && token.label === nameIn(before)
    return isFollowing && label && label !== token.label
      ? { tokenId: token.id, before: token, token: { ...token, label } }
      : []
  })
}

/** Players know fighters by their figures: a new name in the tracker is for them, too. */
export async function renameFigures(encounterId: string, before: Encounter, after: Encounter): Promise<void> {
  const { table } = getSnapshot()
  for (const map of table ? readWorld(table.journal.world).maps : []) {
    const edits = renamedFigures(map, encounterId, before, after)
    if (edits.length > 0) await sendCommand({ kind: 'map-tokens-edit', mapId: map.id, edits })
  }
}
