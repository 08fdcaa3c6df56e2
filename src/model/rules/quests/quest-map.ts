/*
 * Works out where quests appear on maps and which of them matter at a group's location. A quest's
 * pins, objectives and places are turned into points on one map, filtered by what the viewer's
 * role may see, and thinned to one pin a spot. The link to the maps reuses that same calculation,
 * so it names a quest only if some map would really show it. Otherwise it falls back to a record.
 * Nothing is stored; results come from the table passed in.
 */
import { findById } from '../../base/index-of-id.ts'
import { capitalized } from '../../base/text.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Quest, QuestArea, QuestMarker, QuestObjective } from '../../records/quests/quest.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { mapRecordName } from '../maps/placed-records.ts'
import { characterPlacement } from '../party/character-placement.ts'
import { seatStandpoints } from '../party/group-members.ts'
import { groupPlace } from '../party/party-groups.ts'
import { locationAnchor } from '../places/location-anchor.ts'
import { campaignQuests, compareQuests, isQuestShared } from './quest-lists.ts'
import { questGiverName } from './quest-labels.ts'

/** Where a map has a pin, and what the pin is called. */
function mapPointOf(map: MapRecord, markerId: string): (MapPoint & { label: string }) | undefined {
  // A pin is either a marker drawn on the map or a placed record, and a quest's marker id may mean
  // either. Drawn markers win if both have the id.
  const marker = findById(map.markers, markerId) ?? findById(map.connected?.placements ?? [], markerId)
  return marker && { x: marker.x, y: marker.y, label: marker.label ?? '' }
}

/** Tells whether a pin that a quest names is on one of these maps. */
export function pinFinder(maps: readonly MapRecord[]): (marker: QuestMarker) => boolean {
  return ({ mapId, markerId }) => {
    const map = findById(maps, mapId)
    return map !== undefined && mapPointOf(map, markerId) !== undefined
  }
}

/**
 * Offers the same two kinds of pins that `mapPointOf` can find, so that a chosen one can be
 * resolved later.
 */
export function questPinOptions(table: CampaignTable, map: MapRecord): (QuestMarker & { label: string })[] {
  const mapId = map.id
  const markers = map.markers.map(({ id, label }) => ({
    mapId,
    markerId: id,
    label: label || 'Marker',
  }))
  // A placement's own label goes first, then the name of its record, then the kind of record.
  const records = (map.connected?.placements ?? []).map(({ id, label, record }) => {
    const kind = capitalized(record.kind)
    return { mapId, markerId: id, label: label ?? mapRecordName(table, record) ?? kind }
  })
  return [...markers, ...records]
}

interface QuestPin extends MapPoint {
  key: string
  questId: string
  label: string
}

type AreaOnMap = Pick<QuestArea, 'x' | 'y' | 'r' | 'label'> & {
  key: string
  questId: string
  areaId: string
}

/**
 * The open objectives are those the viewer may read, so for the DM they include hidden ones,
 * though hidden ones get no pin.
 */
export interface QuestOnMap {
  quest: Quest
  pins: QuestPin[]
  areas: AreaOnMap[]
  openObjectives: QuestObjective[]
}

/** What the quests in play put on a map. */
export function questMapMarkers(table: CampaignTable, map: MapRecord, viewer: Pick<Rights, 'role'>): QuestOnMap[] {
  const quests = campaignQuests(table).toSorted(compareQuests)
  return quests.flatMap((quest) => questOnMap(table, map, quest, viewer) ?? [])
}

function questOnMap(
  table: CampaignTable,
  map: MapRecord,
  quest: Quest,
  { role }: Pick<Rights, 'role'>,
): QuestOnMap | undefined {
  if (!isPursued(quest, role)) return undefined
  const openObjectives = quest.objectives.filter(({ state, hidden }) => state === 'open' && (role === 'dm' || !hidden))
  // An area tied to an objective disappears once that objective is closed, or while it is hidden
  // from the viewer. One without an objective stays as long as the quest is pursued.
  const isShown = ({ mapId, objectiveId }: QuestArea) =>
    mapId === map.id && (objectiveId === undefined || openObjectives.some(({ id }) => id === objectiveId))
  const areas = quest.areas.filter(isShown).map(({ id, x, y, r, label }): AreaOnMap => {
    return {
      key: `${quest.id}:a:${id}`,
      questId: quest.id,
      areaId: id,
      x,
      y,
      r,
      ...(label && { label }),
    }
  })
  const pins = pinsOf(quest, map, table)
  // A quest with nothing to show gives undefined rather than empty lists: `questMapMarkers` drops
  // it, and `questMapLink` takes any result as proof that the map shows it.
  return pins.length + areas.length > 0 ? { quest, pins, areas, openObjectives } : undefined
}

/**
 * Drafts count as pursued for the DM alone.
 */
function isPursued(quest: Quest, role: Rights['role']): boolean {
  return quest.status === 'active' && !quest.archived && (role === 'dm' || isQuestShared(quest))
}

/** Each spot has one pin of a quest: the first, in this order. */
function pinsOf(quest: Quest, map: MapRecord, table: CampaignTable): QuestPin[] {
  // Pins of other maps get no point here, and are skipped below along with those that can't be
  // found.
  const at = (marker: QuestMarker | undefined) =>
    marker?.mapId === map.id ? mapPointOf(map, marker.markerId) : undefined
  const open = quest.objectives.filter(({ state, hidden }) => state === 'open' && !hidden)
  // The order decides which label a shared spot gets: the quest's own pins, then open objectives,
  // then the quest's places. The key prefixes keep a marker, an objective and a place apart even
  // if their ids are equal.
  const candidates = [
    ...quest.markers.map((marker) => ({
      key: `m:${marker.markerId}`,
      label: quest.title,
      point: at(marker),
    })),
    ...open.flatMap(({ id, text, marker, locationId }) => [
      { key: `om:${id}`, label: text, point: at(marker) },
      { key: `ol:${id}`, label: text, point: locationAnchor(map, table, locationId) },
    ]),
    ...quest.locationIds.map((id) => ({
      key: `l:${id}`,
      label: quest.title,
      point: locationAnchor(map, table, id),
    })),
  ]
  const spots = new Set<string>()
  return candidates.flatMap(({ key, label, point }) => {
    // Points are compared after rounding to four decimals: x of 0.12341 and 0.12344 both read
    // "0.1234", so with equal y the later candidate is dropped.
    const spot = point && `${point.x.toFixed(4)}:${point.y.toFixed(4)}`
    if (!point || !spot || spots.has(spot)) return []
    spots.add(spot)
    return {
      key: `${quest.id}:${key}`,
      questId: quest.id,
      x: point.x,
      y: point.y,
      label,
    }
  })
}

/** The quests in play that lead to where a group stands, to a place around it, or to one inside. */
export function questsAtLocation(table: CampaignTable, viewer: Rights, groupId?: string): Quest[] {
  const market = readMarket(table.journal.market)
  // Without a group given, the seat's first standpoint is used.
  const here = groupPlace(table, groupId ?? seatStandpoints(table, viewer)[0]).locationId
  if (!here) return []
  const around = locationChain(market, here).map(({ id }) => id)
  // Nearness is tested from both ends: the target lies on the chain of `here`, or `here` lies on
  // the chain of the target. Two separate places inside the same town are therefore not near each
  // other.
  const isNear = (locationId: string | null | undefined) =>
    typeof locationId === 'string' &&
    (around.includes(locationId) || locationChain(market, locationId).some(({ id }) => id === here))
  const { npcs } = readWorld(table.journal.world)
  return campaignQuests(table)
    .filter((quest) => {
      // A giver who is gone leaves `stands` undefined, which `isNear` rejects, so the quest can
      // still match by its other places.
      const giver = quest.giverNpcId === undefined ? undefined : findById(npcs, quest.giverNpcId)
      const leadsTo = quest.objectives.flatMap(({ state, hidden, locationId }) =>
        state === 'open' && !hidden ? locationId : [],
      )
      const stands = giver && characterPlacement(table, giver).locationId
      return isPursued(quest, viewer.role) && [...leadsTo, ...quest.locationIds, stands].some(isNear)
    })
    .toSorted(compareQuests)
}

/** The record that stands for where a quest leads. */
function questRecordRef(table: CampaignTable, quest: Quest): string | undefined {
  // Open objectives without a place are passed over, so this may be a later one than the next to
  // do. After that come the quest's first place and, last, its giver.
  const next = quest.objectives.find(({ state, hidden, locationId }) => state === 'open' && !hidden && locationId)
  const locationId = next?.locationId ?? quest.locationIds[0]
  if (locationId) return `location:${locationId}`
  return questGiverName(table, quest) === undefined ? undefined : `npc:${quest.giverNpcId}`
}

/** Where the maps show a quest, if they can. */
export function questMapLink(table: CampaignTable, quest: Quest, viewer: Rights): string | undefined {
  const { maps } = readWorld(table.journal.world)
  if (maps.length === 0) return undefined
  // The viewer's role counts here: an area of a hidden objective can give the DM this link where a
  // player gets the record instead.
  if (maps.some((map) => questOnMap(table, map, quest, viewer))) return `/maps?quest=${encodeURIComponent(quest.id)}`
  const record = questRecordRef(table, quest)
  return record && `/maps?record=${encodeURIComponent(record)}`
}
