import { findById } from '../../base/index-of-id.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import type { MapCamera } from '../../records/world/map-point.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { tabletopSessionOf } from '../../records/world/tabletop-session.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { tokenFootprint } from '../../records/world/token-size.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { groupBadge } from '../party/group-badge.ts'
import { groupPlaceCommand } from '../party/group-move-command.ts'
import { groupMembers, groupShipId, partyStandpoints } from '../party/group-members.ts'
import { groupPlace } from '../party/party-groups.ts'
import { defaultFormation, formationPlacement } from './formation.ts'
import type { GridSquare } from './measure.ts'
import { journeyPlaceName } from '../travel/journeys.ts'
import { mapOfCharacter } from '../world/zone-travel.ts'
import { parentMapOf } from './place-maps.ts'
import { inParts, takeBackTokens, type TokenPlacement } from './token-placements.ts'
import { snappedTokenPosition } from './tokens.ts'

/** Tokens go from one map to another as one change, which nobody sees by halves. */

type Id = () => string

interface Destination {
  readonly map: MapRecord
  /** By which way. */
  readonly hint: string
}

/** Where the party can go from a map: into the maps inside it, and along its entrances. */
export function partyMoveDestinations(
  maps: readonly MapRecord[],
  map: MapRecord,
): { submaps: Destination[]; connected: Destination[] } {
  const links = map.connected?.links ?? []
  const submaps = maps
    .filter((other) => other.id !== map.id && other.connected?.parentMapId === map.id)
    .map((inside) => {
      const link = links.find(({ targetMapId }) => targetMapId === inside.id)
      return { map: inside, hint: link ? `via ${link.label}` : 'submap' }
    })
  const parent = parentMapOf(maps, map)
  const known = new Set([map.id, ...submaps.map((entry) => entry.map.id)])
  const ways = [
    ...(parent ? [{ map: parent, hint: 'parent map' }] : []),
    ...links.flatMap(({ targetMapId, label }) => {
      const target = findById(maps, targetMapId)
      return target ? [{ map: target, hint: label }] : []
    }),
  ]
  const connected = ways.filter((way) => !known.has(way.map.id) && known.add(way.map.id))
  return { submaps, connected }
}

/** What those who arrive see first: the entrance that leads back, or the view that the DM chose for the way. */
export function mapEntryView(source: MapRecord, target: MapRecord): MapCamera {
  const back = target.connected?.links.find(({ targetMapId }) => targetMapId === source.id)
  if (back) return { x: back.x, y: back.y, zoom: back.entry?.zoom ?? 1 }
  const way = source.connected?.links.find(({ targetMapId }) => targetMapId === target.id)
  return way?.entry ?? mapTabletopSettings(target).initialView ?? { x: 0.5, y: 0.5, zoom: 1 }
}

interface Travellers {
  source: MapRecord
  target: MapRecord
  /** With the token that a character already has on the other map, if any. */
  travellers: readonly { token: MapToken; left?: MapToken | undefined; known?: MapToken | undefined }[]
}

/** The commands that set tokens down on another map, and take them off the one that they leave; none without room. */
function tokensToMap(table: CampaignTable, { source, target, travellers }: Travellers): readonly TokenPlacement[] {
  const { grid } = target
  if (!grid) return []
  const anchor = snappedTokenPosition(grid, { column: 0, row: 0 }, mapEntryView(source, target)) ?? middleOf(grid)
  const known = new Set(travellers.map((traveller) => traveller.known?.id))
  const { partyFormation = defaultFormation } = tabletopSessionOf(readWorld(table.journal.world))
  const { tokens } = formationPlacement({
    grid,
    others: (target.tokens ?? []).filter(({ id }) => !known.has(id)),
    tokens: travellers.map(({ token }) => token),
    anchor,
    formation: partyFormation,
    walls: mapTabletopSettings(target).walls,
  })
  const placed = tokens.flatMap((token) => {
    const traveller = travellers.find((each) => each.token.id === token.id)
    return traveller ? [{ ...traveller, token: traveller.left ? { ...token, cameFrom: source.id } : token }] : []
  })
  const { grid: leftGrid } = source
  return inParts(placed).map((part) => {
    const remove = part.flatMap(({ left }) =>
      leftGrid && left ? [{ mapId: source.id, grid: leftGrid, tokenId: left.id, before: left }] : [],
    )
    return {
      kind: 'map-tokens-place',
      mapId: target.id,
      grid,
      place: part.map(({ token, known: before = null }) => ({ tokenId: token.id, before, token })),
      ...(remove.length > 0 && { remove }),
    }
  })
}

const isCharacterOf = (purseId: string | undefined) => (token: MapToken) =>
  purseId !== undefined && token.kind === 'character' && token.entityId === purseId

const middleOf = ({ columns, rows }: MapGrid): GridSquare => ({
  column: Math.floor(columns / 2),
  row: Math.floor(rows / 2),
})

/** Without its place beside the middle of a square, which the other map may not have. */
const plain = ({ offsetX: _, offsetY: _y, ...token }: MapToken): MapToken => token

/** Sends tokens to where one enters another map from theirs. A character that already stands there isn't doubled. */
export function sendTokensCommands(
  table: CampaignTable,
  source: MapRecord,
  target: MapRecord,
  tokens: readonly MapToken[],
) {
  const travellers = tokens.map((token) => {
    const there = target.tokens ?? []
    const known = there.find(token.kind === 'character' ? isCharacterOf(token.entityId) : ({ id }) => id === token.id)
    return { token: plain({ ...token, id: known?.id ?? token.id }), left: token, known }
  })
  return tokensToMap(table, { source, target, travellers })
}

/** For a map on which a character has no token yet: as it was where the character stood last, in size, look and sight. */
export function partyToken(
  table: CampaignTable,
  { id: entityId, name: label }: Pick<Purse, 'id' | 'name'>,
  id: string,
): MapToken {
  const map = mapOfCharacter(table, readWorld(table.journal.world).maps, entityId)
  const last: Partial<MapToken> = map?.tokens?.find(isCharacterOf(entityId)) ?? {}
  const { encounterId: _, combatantId: _c, cameFrom: _f, locked: _l, offsetX: _x, offsetY: _y, ...kept } = last
  // A tiny one begins in the first quarter of a square.
  const quarter = tokenFootprint(kept) < 1 && { offsetX: -0.25, offsetY: -0.25 }
  return { ...kept, id, kind: 'character', entityId, label, column: 0, row: 0, visibility: 'party', ...quarter }
}

export interface PartyMoveOptions {
  /** The players' scene turns there, too. */
  follow: boolean
  placeTokens: boolean
  /** Who goes, of a party that isn't all together. */
  groupId?: string | undefined
}

/** Turns the players' scene to where the party went. */
export function playersFollow({ journal }: CampaignTable, source: MapRecord, target: MapRecord, newId: Id) {
  const world = readWorld(journal.world)
  return {
    kind: 'tabletop-session' as const,
    before: world.tabletop ?? null,
    session: {
      ...tabletopSessionOf(world),
      activeMapId: target.id,
      activationId: newId(),
      camera: { mapId: target.id, view: mapEntryView(source, target), nonce: newId() },
    },
  }
}

/** All that moving the party to another map takes; nothing when only the view changes. */
export function partyMoveCommands(
  table: CampaignTable,
  source: MapRecord,
  target: MapRecord,
  { follow, placeTokens, groupId = partyStandpoints(table)[0] ?? mainGroupId }: PartyMoveOptions,
  newId: Id,
) {
  const { locationId } = groupPlace(table, groupId)
  // Whoever is aboard is where the ship is, on whatever map they stand.
  const isAshore = groupShipId(table, groupId) === undefined
  const travels = isAshore && target.locationId !== null && target.locationId !== locationId
  const located = travels && groupPlaceCommand(table, groupId, target.locationId)
  const followed = follow && target.visible && playersFollow(table, source, target, newId)
  const travellers = groupMembers(table, groupId).map((purse) => {
    const [known, left] = [target, source].map(({ tokens = [] }) => tokens.find(isCharacterOf(purse.id)))
    // Whoever waited there hidden arrives with the others.
    const visibility = left?.visibility ?? 'party'
    return { token: plain({ ...(known ?? left ?? partyToken(table, purse, newId())), visibility }), left, known }
  })
  const placed = placeTokens ? tokensToMap(table, { source, target, travellers }) : []
  return [located, followed, ...placed].filter((command) => command !== false)
}

/** Undoes a party's move. The table is the one from which it left. */
export function partyMoveBack(table: CampaignTable, commands: ReturnType<typeof partyMoveCommands>, newId: Id) {
  const back = commands.flatMap((command) => {
    if (command.kind === 'map-tokens-place') return []
    if (command.kind === 'party-location') {
      const { before, locationId, groupId } = command
      const { position } = groupPlace(table, groupId ?? mainGroupId)
      const group = groupId === undefined ? {} : { groupId }
      if (!position) return { kind: command.kind, before: locationId, locationId: before, ...group }
      return { kind: 'party-map-position' as const, before: null, beforeLocationId: locationId, position, ...group }
    }
    // What is staged for the players is kept by its own rules.
    const { presentation: _, ...before } = command.session
    return {
      kind: command.kind,
      before,
      session: { ...tabletopSessionOf(readWorld(table.journal.world)), activationId: newId() },
    }
  })
  return [...back, ...takeBackTokens(commands.filter((command) => command.kind === 'map-tokens-place'))]
}

/** What the DM couldn't know of a map without a location: whoever goes there still shops where they were. */
export function keptPlace(
  table: CampaignTable,
  target: MapRecord,
  groupId = partyStandpoints(table)[0] ?? mainGroupId,
): string {
  const place = journeyPlaceName(table, groupPlace(table, groupId).locationId)
  if (target.locationId !== null || !place || groupShipId(table, groupId) !== undefined) return ''
  return `${target.name} belongs to no location: for shops, people and travel, they stay in ${place}.`
}

/** What the DM is asked before the party goes. */
export function partyMoveSummary(
  table: CampaignTable,
  source: MapRecord,
  target: MapRecord,
  commands: ReturnType<typeof partyMoveCommands>,
  groupId?: string,
): string {
  const leads = (from: MapRecord, to: MapRecord) =>
    from.connected?.links.find(({ targetMapId }) => targetMapId === to.id)?.label
  const entrance = leads(source, target) ?? leads(target, source) ?? 'entry'
  const placed = commands.flatMap((command) => (command.kind === 'map-tokens-place' ? command.place : []))
  return [
    `${groupBadge(table, groupId).name} moves to ${target.name}`,
    ...(commands.some(({ kind }) => kind === 'tabletop-session') ? ["players' scene switches"] : []),
    ...(placed.length > 0 ? [`${countOf(placed.length, 'token')} placed at the ${entrance}`] : []),
  ].join(' · ')
}
