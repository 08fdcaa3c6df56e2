import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { tokenFootprint } from '../../records/world/token-size.ts'
import { isHero } from '../party/character-placement.ts'
import { tokenOf } from './token-squares.ts'
import { firstFreeSquare, occupiedSquares, tokenSizePreset } from './tokens.ts'

/**
 * The map with a token for everybody of an encounter who has none there yet; or nobody comes, for want of room. Players
 * see the party's side at once, and all others when the DM shows them. Characters fight under their own ids.
 */
export function mapWithRoster(
  table: CampaignTable,
  map: MapRecord,
  encounterId: string,
  combatants: readonly Pick<Combatant, 'id' | 'name' | 'size'>[],
  newId: () => string,
): MapRecord {
  const { grid = refuse('This map has no combat grid.') } = map
  const tokens = [...(map.tokens ?? [])]
  for (const { id: combatantId, name: label, size } of combatants) {
    const purse = findById(table.purses, combatantId)
    const isCharacter = purse?.kind === 'character'
    const isHere =
      (isCharacter && tokenOf({ tokens }, combatantId) !== undefined) ||
      tokens.some((token) => token.encounterId === encounterId && token.combatantId === combatantId)
    if (isHere) continue
    const sized = tokenSizePreset(size)
    const square =
      firstFreeSquare(grid, occupiedSquares(tokens), tokenFootprint(sized)) ??
      refuse('The grid has no free tile for the entire roster. Enlarge it first.')
    const token: MapToken = {
      id: newId(),
      label,
      ...(isCharacter ? { kind: 'character', entityId: combatantId } : { kind: 'creature', encounterId, combatantId }),
      ...sized,
      ...square,
      visibility: isCharacter && isHero(table, purse) ? 'party' : 'dm',
    }
    tokens.push(token)
  }
  return { ...map, encounterId, tokens }
}
