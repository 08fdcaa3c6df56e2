import { refuse } from '../../base/refusal.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { tokenFootprint } from '../../records/world/token-size.ts'
import { tokenOf } from './token-squares.ts'
import { firstFreeSquare, occupiedSquares, tokenSizePreset } from './tokens.ts'

/**
 * The map with a hidden token for everybody of an encounter who has none there yet; or nobody comes, for want of room.
 * Characters fight under their own ids.
 */
export function mapWithRoster(
  map: MapRecord,
  encounterId: string,
  combatants: readonly Pick<Combatant, 'id' | 'name' | 'size'>[],
  characterIds: ReadonlySet<string>,
  newId: () => string,
): MapRecord {
  const { grid = refuse('This map has no combat grid.') } = map
  const tokens = [...(map.tokens ?? [])]
  const isHere = (combatantId: string) =>
    tokens.some((token) => token.encounterId === encounterId && token.combatantId === combatantId) ||
    (characterIds.has(combatantId) && tokenOf({ tokens }, combatantId) !== undefined)
  for (const { id: combatantId, name: label, size } of combatants) {
    if (isHere(combatantId)) continue
    const sized = tokenSizePreset(size)
    const square =
      firstFreeSquare(grid, occupiedSquares(tokens), tokenFootprint(sized)) ??
      refuse('The grid has no free tile for the entire roster. Enlarge it first.')
    const token: MapToken = {
      id: newId(),
      label,
      ...(characterIds.has(combatantId)
        ? { kind: 'character', entityId: combatantId }
        : { kind: 'creature', encounterId, combatantId }),
      ...sized,
      ...square,
      visibility: 'dm',
    }
    tokens.push(token)
  }
  return { ...map, encounterId, tokens }
}
