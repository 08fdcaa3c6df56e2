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

/**
 * The map with a token for everybody of an encounter who has none there yet; or nobody comes, for want of room. Players
 * see the party's side at once, and all others when the DM shows them.
 *
 * In the fog, players see not even their own tokens: the party's come first, and stand outside it, where there is room. The
 * DM, who plays on a large map, sees only what is around them: there, all others come.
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
  const isOfParty = ({ id }: Pick<Combatant, 'id'>) => {
    const purse = findById(table.purses, id)
    return purse?.kind === 'character' && isHero(table, purse)
  }
  const isBesideParty = (at: Pick<MapToken, 'column' | 'row'>) =>
    tokens.some(({ kind, visibility, column, row }) => {
      const squares = Math.max(Math.abs(column - at.column), Math.abs(row - at.row))
      return kind === 'character' && visibility === 'party' && squares <= 6
    })
  const arriving = withoutToken(table, map, encounterId, combatants)
  for (const one of [...arriving.filter(isOfParty), ...arriving.filter((other) => !isOfParty(other))]) {
    const purse = findById(table.purses, one.id)
    const sized = {
      ...(purse?.kind === 'character'
        ? partyToken(table, purse, newId())
        : { id: newId(), kind: 'creature' as const, encounterId, combatantId: one.id }),
      ...tokenSizePreset(one.size),
    }
    const [taken, across] = [occupiedSquares(tokens), tokenFootprint(sized)]
    const isSeen = (at: Pick<MapToken, 'column' | 'row'>) =>
      isFogRevealed(tokenImagePoint(grid, { ...sized, ...at }), fog)
    const square =
      firstFreeSquare(grid, taken, across, isOfParty(one) ? isSeen : isBesideParty) ||
      firstFreeSquare(grid, taken, across) ||
      refuse('The grid has no free tile for the entire roster. Enlarge it first.')
    tokens.push({ ...sized, label: one.name, ...square, visibility: isOfParty(one) ? 'party' : 'dm' })
  }
  return { ...map, encounterId, tokens }
}
