import { unfrozen } from '../../base/frozen.ts'
import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { MapLink } from '../../records/world/connected-map.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { tabletopSessionOf } from '../../records/world/tabletop-session.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isSceneOpen } from '../../rules/maps/movement.ts'
import { isCharacterVisible } from '../../rules/party/character-placement.ts'
import { anyOf } from '../any-of.ts'
import { openLand } from '../estates/open-properties.ts'
import { ownPurses, seat, secretPeople, setting } from '../setting.ts'
import { viewPart, type Viewing } from '../viewing.ts'
import { playerMapView } from './player-map-view.ts'

/** Whose figures stand on no player's map. A player's copy lacks others, too, of whom it has nothing but the figure. */
const hiddenPeople = viewPart(
  (viewing) => [setting(viewing)],
  (table): ReadonlySet<string> =>
    new Set(table.purses.filter((purse) => !isCharacterVisible(table, purse)).map(({ id }) => id)),
)

/** The ways by which the viewer's characters came to where they are. */
const waysBack = viewPart(
  (viewing) => [readWorld(viewing.table.journal.world).maps, ownPurses(viewing)],
  (maps, own) =>
    maps.flatMap(({ id: to, tokens = [] }) =>
      unfrozen(tokens).flatMap(({ cameFrom: from, entityId = '' }) =>
        from !== undefined && own.has(entityId) ? { from, to } : [],
      ),
    ),
)

/**
 * Whether a figure is on a map for these people alone, as a familiar is. Whoever is in an encounter stays: to go with its
 * leader would tell on whose side an innkeeper is.
 */
function isBroughtBy(people: ReadonlySet<string>, token: MapToken | undefined): boolean {
  const { kind, entityId = '', encounterId, controllerPurseIds = [] } = token ?? {}
  const leaders = kind === 'character' ? [entityId] : encounterId === undefined ? controllerPurseIds : []
  return leaders.length > 0 && leaders.every((id) => people.has(id))
}

/** The areas of spells that players have laid. */
const isPlayersArea = ({ tabletop }: MapRecord, id: string) =>
  findById(tabletop?.templates ?? [], id)?.controllerPurseId !== undefined

const playerMap = viewPart(
  (viewing) => [
    hiddenPeople(viewing),
    setting(viewing),
    seat(viewing),
    openLand(viewing),
    waysBack(viewing),
    ownPurses(viewing),
    secretPeople(viewing),
    viewing.options,
  ],
  (hidden, table, actor, land, ways, own, secret, { tabletopProjected = false }) =>
    remembered((map: MapRecord): MapRecord => {
      const shown = tabletopProjected ? map : playerMapView(table, map, actor)
      const { tokens: seen, markers, propertyId, connected, ...rest } = shown
      // Nobody forgets the entrance that they went through, though nobody sees it now.
      const isShownLink = (link: MapLink) =>
        connected?.links.includes(link) ||
        (link.visibility === 'party' && ways.some(({ from, to }) => from === map.id && to === link.targetMapId))
      const isOf = ({ kind, entityId = '' }: MapToken, people: ReadonlySet<string>) =>
        kind === 'character' && people.has(entityId)
      const standing = seen?.filter((token) => token.visibility === 'party' && !isOf(token, hidden))
      // Whoever stands there, too, sees also those whose ways are their own.
      const isHere = standing?.some((token) => isOf(token, own))
      const isWatched = !isHere && secret.size > 0
      // An empty list would tell that there is something on the map.
      const tokens = anyOf(
        isWatched ? standing?.filter(({ id }) => !isBroughtBy(secret, findById(map.tokens ?? [], id))) : standing,
      )
      // Where nobody else is, whose area it is would tell who is there.
      const hidesAreas = isWatched && !tokens?.some(({ kind }) => kind === 'character')
      return {
        ...rest,
        ...(hidesAreas &&
          rest.tabletop && {
            tabletop: {
              ...rest.tabletop,
              templates: rest.tabletop.templates.filter(({ id }) => !isPlayersArea(map, id)),
            },
          }),
        ...(connected && { connected: { ...connected, links: map.connected?.links.filter(isShownLink) ?? [] } }),
        ...(propertyId && findById(land, propertyId) && { propertyId }),
        markers: markers.filter((marker) => marker.visibility === 'party'),
        ...(tokens && { tokens }),
      }
    }),
)

const session = ({ table }: Viewing) => readWorld(table.journal.world).tabletop

/** The maps that players may open now, each as the viewer sees it but for its connections. */
export const openMaps = viewPart(
  (viewing) => [readWorld(viewing.table.journal.world).maps, session(viewing), playerMap(viewing)],
  (maps, tabletop, shown) => {
    const scene = tabletopSessionOf({ tabletop })
    return maps.filter((map) => isSceneOpen(scene, map)).map((map) => shown(map))
  },
)

export const shownMapIds = viewPart(
  (viewing) => [openMaps(viewing)],
  (maps): ReadonlySet<string> => new Set(maps.map(({ id }) => id)),
)

/** What the table looks at, as far as players have its maps. */
export const shownSession = viewPart(
  (viewing) => [session(viewing), shownMapIds(viewing)],
  (tabletop, mapIds) => {
    if (!tabletop) return undefined
    const { activeMapId, camera, presentation } = tabletop
    return {
      ...tabletop,
      tvEnabled: false,
      activeMapId: activeMapId !== null && mapIds.has(activeMapId) ? activeMapId : null,
      camera: camera && mapIds.has(camera.mapId) ? camera : null,
      ...(presentation && !mapIds.has(presentation.mapId) && { presentation: null }),
    }
  },
)
