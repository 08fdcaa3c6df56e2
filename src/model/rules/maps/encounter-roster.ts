import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { tokenFootprint } from '../../records/world/token-size.ts'
import { isHero } from '../party/character-placement.ts'
import { isFogRevealed } from './fog.ts'
import { partyToken } from './party-move.ts'
import { tokenOf } from './token-squares.ts'
import { firstFreeSquare, occupiedSquares, tokenImagePoint, tokenSizePreset } from './tokens.ts'

/** Who fights in an encounter and has no token on a map yet. Characters fight under their own ids. */
export function withoutToken<T extends Pick<Combatant, 'id'>>(
  table: CampaignTable,
  { tokens = [] }: Pick<MapRecord, 'tokens'>,
  encounterId: string,
  combatants: readonly T[],
): T[] {
  return combatants.filter(({ id }) => {
    const isCharacter = findById(table.purses, id)?.kind === 'character'
    return !(
      (isCharacter && tokenOf({ tokens }, id)) ||
      tokens.some((token) => token.encounterId === encounterId && token.combatantId === id)
    )
  })
}

/** Whoever plays on a large map sees the party, and not its far corner: there, the DM would look for the foes in vain. */
const isBeside =
  (party: readonly MapToken[]) =>
  ({ column, row }: Pick<MapToken, 'column' | 'row'>) => {
    const squaresTo = (one: MapToken) => Math.max(Math.abs(one.column - column), Math.abs(one.row - row))
    const squares = Math.min(...party.map(squaresTo))
    return squares >= 3 && squares <= 6
  }

/**
 * The map with a token for everybody of an encounter who has none there yet; or nobody comes, for want of room. Players
 * see the party's side at once, and all others when the DM shows them.
 *
 * In the fog, players see not even their own tokens: the party's stand outside it, where there is room.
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
  const { fog } = mapTabletopSettings(map)
  const party = tokens.filter(({ kind, visibility }) => kind === 'character' && visibility === 'party')
  for (const { id: combatantId, name: label, size } of withoutToken(table, map, encounterId, combatants)) {
    const purse = findById(table.purses, combatantId)
    const isCharacter = purse?.kind === 'character'
    const sized = {
      ...(isCharacter
        ? partyToken(table, purse, newId())
        : { id: newId(), kind: 'creature' as const, encounterId, combatantId }),
      ...tokenSizePreset(size),
    }
    const isOfParty = isCharacter && isHero(table, purse)
    const [taken, across] = [occupiedSquares(tokens), tokenFootprint(sized)]
    const willDo = isOfParty
      ? (at: Pick<MapToken, 'column' | 'row'>) => isFogRevealed(tokenImagePoint(grid, { ...sized, ...at }), fog)
      : isBeside(party)
    const square =
      firstFreeSquare(grid, taken, across, willDo) ||
      firstFreeSquare(grid, taken, across) ||
      refuse('The grid has no free tile for the entire roster. Enlarge it first.')
    const token: MapToken = { ...sized, label, ...square, visibility: isOfParty ? 'party' : 'dm' }
    tokens.push(token)
  }
  return { ...map, encounterId, tokens }
}
