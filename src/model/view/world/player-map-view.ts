import { findById } from '../../base/index-of-id.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ConnectedMap } from '../../records/world/connected-map.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import {
  isStillOpen,
  mapTabletopSettings,
  type TabletopSettings,
  tabletopSettingsSchema,
} from '../../records/world/tabletop-settings.ts'
import { isAllFog, isFogHiding } from '../../rules/maps/fog.ts'
import { isPointVisible, isSharedInSecret, sightPoints, visionSources } from '../../rules/maps/sight.ts'
import { isCharacterVisible, isHero } from '../../rules/party/character-placement.ts'
import { anyOf } from '../any-of.ts'

/** Stands for the picture of a map that hides something: one black pixel. Older clients look for this very text. */
export const redactedMapImage =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNk+A8AAQUBAScY42YAAAAASUVORK5CYII='

/** Whether a map hides something, so that players get pictures of what they see instead of the map's own. */
export function needsProtectedPlayerView({ vision, fog }: TabletopSettings): boolean {
  return vision !== 'off' || isFogHiding(fog)
}

/** Whether a player's copy still waits for the DM's device to draw what the player sees. */
export function isRedactedMapImage(map: MapRecord): boolean {
  return map.image === redactedMapImage && mapTabletopSettings(map).frames.length === 0
}

/**
 * A map as somebody sees it, or with `party` the whole party: no picture, fog, walls or lights of one that hides
 * something, and nothing that stands where they don't see.
 */
export function playerMapView(table: CampaignTable, map: MapRecord, actor: Rights, party = false): MapRecord {
  // Of the party's view, the DM's window makes the table's display, which tells itself who fights.
  const withoutSecrets = (token: MapToken) =>
    party ? token : shownToken(isMasked(table, token) ? masked(token, actor.purseIds) : token, actor.purseIds)
  if (!map.tabletop) return { ...map, ...(map.tokens && { tokens: map.tokens.map(withoutSecrets) }) }
  const settings = mapTabletopSettings(map)
  const sources = visionSources(table, map, actor, party)
  const isSeen = (point: MapPoint) => isPointVisible(point, settings, map.grid, sources)
  const isShown = (mark: MapPoint & { visibility: 'party' | 'dm' }) => mark.visibility === 'party' && isSeen(mark)
  const { grid, tokens, connected } = map
  const shared = (grid && tokens?.filter(({ visibility }) => visibility === 'party')) ?? []
  const isTokenSeen = (token: MapToken) => grid !== undefined && sightPoints(grid, token, settings).some(isSeen)
  return {
    ...map,
    image: needsProtectedPlayerView(settings) ? redactedMapImage : map.image,
    ...(connected && { connected: shownConnections(connected, isShown) }),
    anchors: map.anchors.filter(isSeen),
    markers: map.markers.filter(isShown),
    ...(tokens && {
      tokens: shared.filter(isTokenSeen).map(withoutSecrets),
    }),
    tabletop: shownSettings(!party && isSharedInSecret(table, map, actor) ? { ...settings, frames: [] } : settings, {
      purseIds: actor.purseIds,
      party,
      isBlind: sources.length === 0,
      isSeen,
      covered: anyOf(shared.filter((token) => isOwnToken(token, actor.purseIds) && !isTokenSeen(token))),
    }),
  }
}

interface Eyes {
  purseIds: readonly string[]
  /** The whole party's. */
  party: boolean
  /** Nobody on the map sees for them. */
  isBlind: boolean
  isSeen: (point: MapPoint) => boolean
  /** Their own characters who stand where they don't see. */
  covered: readonly MapToken[] | undefined
}

function shownSettings(
  settings: TabletopSettings,
  { purseIds, party, isBlind, isSeen, covered }: Eyes,
): TabletopSettings {
  const { revision, coveredRevision, vision, fog, lockedPurseIds = [], gridHidden, movement, initialView } = settings
  const isOwnView = !party && vision === 'individual'
  const audiences = isOwnView ? purseIds.map((id) => `purse:${id}`) : ['party']
  const isProtected = needsProtectedPlayerView(settings)
  const frames = isProtected
    ? settings.frames.filter((frame) => isStillOpen(settings, frame) && audiences.includes(frame.audience))
    : []
  const media = isProtected ? frames[0]?.media : settings.media
  const locked = lockedPurseIds.filter((id) => purseIds.includes(id))
  const { playerMovement, playerTemplates, snap, unitLabel, unitsPerFoot, ambientLight } = settings
  return tabletopSettingsSchema.parse({
    // It counts what the DM changes, and only players' own pictures go by it.
    revision: isProtected ? revision : 0,
    playerMovement,
    playerTemplates,
    snap,
    unitLabel,
    unitsPerFoot,
    vision,
    ambientLight,
    frames,
    ...(isProtected && coveredRevision !== undefined && { coveredRevision }),
    ...(movement && { movement }),
    ...(gridHidden && { gridHidden }),
    ...(initialView && { initialView }),
    ...(locked.length > 0 && { lockedPurseIds: locked }),
    ...(covered && { coveredPurseIds: covered.map(({ entityId }) => entityId) }),
    ...(media && { media }),
    ...((isAllFog(fog) || (vision !== 'off' && isBlind)) && { allFog: true }),
    // Where players see by eyes, they can't tell what is fog.
    fog: { enabled: vision === 'off' && isFogHiding(fog) },
    templates: settings.templates
      .filter((template) => template.visibility === 'party' && isSeen(template.origin))
      .map(({ controllerPurseId, ...template }) => ({
        ...template,
        ...(controllerPurseId !== undefined && purseIds.includes(controllerPurseId) && { controllerPurseId }),
      })),
  })
}

function shownConnections(
  connected: ConnectedMap,
  isShown: (mark: MapPoint & { visibility: 'party' | 'dm' }) => boolean,
): ConnectedMap {
  return {
    ...connected,
    placedRecords: connected.placements.map(({ record }) => record),
    links: connected.links.filter(isShown),
    placements: connected.placements.filter(isShown),
  }
}

const isOwnToken = ({ kind, entityId }: Pick<MapToken, 'kind' | 'entityId'>, purseIds: readonly string[]) =>
  kind === 'character' && entityId !== undefined && purseIds.includes(entityId)

/**
 * Whether one of the world's people goes by another name on a map than players know them by: to tell who it is would lift
 * the mask. A part of the name is no mask, nor a number after it.
 */
export function isMasked(table: CampaignTable, { kind, entityId = '', label }: MapToken): boolean {
  const purse = kind === 'character' ? findById(table.purses, entityId) : undefined
  if (!purse || purse.name.includes(label) || label.startsWith(purse.name)) return false
  return isCharacterVisible(table, purse) && !isHero(table, purse)
}

function masked(whole: MapToken, purseIds: readonly string[]): MapToken {
  if (isOwnToken(whole, purseIds)) return whole
  const { entityId: _, ...token } = whole
  return { ...token, kind: 'other' }
}

/**
 * Who else may move a token, what others' eyes can do and which way they came is nobody's business. Nor is who will fight:
 * the innkeeper would give the ambush away.
 */
export function shownToken(whole: MapToken, purseIds: readonly string[]): MapToken {
  const { controllerPurseIds, vision, cameFrom, encounterId: _e, combatantId: _c, ...token } = whole
  const controllers = anyOf(controllerPurseIds?.filter((id) => purseIds.includes(id)))
  const isOwn = isOwnToken(token, purseIds)
  return {
    ...token,
    ...(token.kind === 'creature' && { kind: 'other' }),
    ...(controllers && { controllerPurseIds: controllers }),
    ...(isOwn && vision && { vision }),
    ...(isOwn && cameFrom !== undefined && { cameFrom }),
  }
}
