import { remembered } from '../../base/remembered.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { isCharacterVisible } from '../../rules/party/character-placement.ts'
import { setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'

/** Who and what may stand on a player's map. */
const shownFigures = viewPart(
  (viewing) => [setting(viewing)],
  (table): ReadonlySet<string> =>
    new Set([
      ...table.purses.filter((purse) => isCharacterVisible(table, purse)).map(({ id }) => `character:${id}`),
      ...readFleet(table.journal.fleet).vessels.map(({ propertyId }) => `ship:${propertyId}`),
    ]),
)

const playerMap = viewPart(
  (viewing) => [shownFigures(viewing), viewing.options],
  (figures, { tabletopProjected = false }) =>
    remembered((map: MapRecord): MapRecord | undefined => {
      const uncovered = tabletopProjected ? map : withoutConcealed(map)
      if (!uncovered) return undefined
      const { encounterId: _, tokens, ...rest } = uncovered
      const isShown = (token: MapToken) =>
        token.visibility === 'party' &&
        ((token.kind !== 'character' && token.kind !== 'ship') || figures.has(`${token.kind}:${token.entityId}`))
      return {
        ...rest,
        markers: rest.markers.filter((marker) => marker.visibility === 'party'),
        ...(tokens && { tokens: tokens.filter(isShown) }),
      }
    }),
)

/**
 * A map as a player may see it. Settings for play can cover parts of the picture and what stands there, and connections
 * name records of their own: until the rules for both are part of this version, players don't get them.
 */
function withoutConcealed({ connected: _, ...map }: MapRecord): MapRecord | undefined {
  return map.tabletop === undefined ? map : undefined
}

/** The maps that players may open. While a scene is shared, its rules decide; they aren't part of this version yet. */
export const shownMaps = viewPart(
  ({ table, ...viewing }) => {
    const { maps, tabletop } = readWorld(table.journal.world)
    return [maps, tabletop, playerMap({ table, ...viewing }), viewing.options]
  },
  (maps, tabletop, shown, { tabletopProjected }) =>
    tabletop !== undefined && !tabletopProjected
      ? []
      : maps.filter((map) => map.visible).flatMap((map) => shown(map) ?? []),
)

export const shownMapIds = viewPart(
  (viewing) => [shownMaps(viewing)],
  (maps): ReadonlySet<string> => new Set(maps.map(({ id }) => id)),
)
