import { deepFreeze } from '#model/base/frozen.ts'
import { findById } from '#model/base/index-of-id.ts'
import { beingWritten } from '#model/base/reader.ts'
import { cutText } from '#model/base/text.ts'
import type { Zone } from '#model/records/party/zone.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { mapPlaceKey, placeKeyName, placeOfKey, type Places } from '#model/rules/world/place-keys.ts'
import { placeKindOf, placeTravelSettings } from '#model/rules/world/place-travel.ts'

/** The campaign's places as they would be with other zones. */
export function withDraftZones({ journal }: Places, zones: readonly Zone[]): Places {
  const { maps, travel } = readWorld(journal.world)
  const world = { ...emptyWorld(), maps, zones: [...zones], ...(travel && { travel }) }
  return deepFreeze({ journal: { market: journal.market, world: beingWritten(world) } })
}

const zonesOf = ({ journal }: Places): readonly Zone[] => readWorld(journal.world).zones ?? []

/** Every place that a map shows, and every zone. */
export function placesOfMapsAndZones(table: Places): string[] {
  const { maps } = readWorld(table.journal.world)
  const keys = [...maps.map(({ id }) => mapPlaceKey(table, id)), ...zonesOf(table).map(({ id }) => `zone:${id}`)]
  return [...new Set(keys)]
}

/** What the DM's draft becomes by one change, and the key by which the changed place goes now. */
export interface ZoneChange {
  zones: readonly Zone[]
  key: string
}

/** Changes what is said of a place. One that was no zone yet becomes one. */
export function changeZone(table: Places, key: string, newId: () => string, change: (zone: Zone) => Zone): ZoneChange {
  const zones = zonesOf(table)
  const { zone } = placeOfKey(table, key)
  if (zone) return { key, zones: zones.map((each) => (each === zone ? change(zone) : each)) }
  const [kind, id] = [key.slice(0, key.indexOf(':')), key.slice(key.indexOf(':') + 1)]
  const made: Zone = {
    id: newId(),
    name: cutText(placeKeyName(table, key), 80),
    kind: placeKindOf(table, key),
    mapIds: kind === 'map' ? [id] : [],
    locationIds: [],
    ...(kind !== 'map' && { derivedFrom: key }),
    settings: placeTravelSettings(table, key),
  }
  const known = zones.map((each) => ({ ...each, settings: withOtherKey(each.settings, key, `zone:${made.id}`) }))
  return { key: `zone:${made.id}`, zones: [...known, change(made)] }
}

/** What was said of a place under its old key still holds. */
function withOtherKey({ adjacent, notAdjacent, ...settings }: Zone['settings'], key: string, next: string) {
  const renamed = (keys: readonly string[]) => keys.map((each) => (each === key ? next : each))
  return {
    ...settings,
    ...(adjacent && { adjacent: renamed(adjacent) }),
    ...(notAdjacent && { notAdjacent: renamed(notAdjacent) }),
  }
}

const without = (ids: readonly string[], id: string) => ids.filter((each) => each !== id)

/** Adds a map or a location to a place, and takes it out of every other zone. */
export function joinToZone(
  table: Places,
  key: string,
  newId: () => string,
  list: 'mapIds' | 'locationIds',
  id: string,
): ZoneChange {
  const { zones, key: next } = changeZone(table, key, newId, (zone) => zone)
  const joined = zones.map((zone) => {
    const others = without(zone[list], id)
    if (`zone:${zone.id}` === next) return { ...zone, [list]: [...others, id] }
    return others.length < zone[list].length ? { ...zone, [list]: others } : zone
  })
  return { key: next, zones: joined }
}

/** Says whether one gets to another place without a journey. */
export function setAdjacent(
  table: Places,
  key: string,
  newId: () => string,
  { to, isNear }: { to: string; isNear: boolean },
): ZoneChange {
  const { zones, key: next } = changeZone(table, key, newId, ({ settings, ...zone }) => {
    const { adjacent = [], notAdjacent = [], ...rest } = settings
    const [near, far] = [without(adjacent, to), without(notAdjacent, to)]
    return { ...zone, settings: withLists(rest, isNear ? [...near, to] : near, isNear ? far : [...far, to]) }
  })
  // What the other place says against it would win.
  const other = isNear ? findById(zones, to.replace(/^zone:/, '')) : undefined
  if (!other?.settings.notAdjacent?.includes(next)) return { zones, key: next }
  const { adjacent = [], notAdjacent = [], ...rest } = other.settings
  const agreed = { ...other, settings: withLists(rest, adjacent, without(notAdjacent, next)) }
  return { key: next, zones: zones.map((zone) => (zone === other ? agreed : zone)) }
}

function withLists(settings: Zone['settings'], adjacent: string[], notAdjacent: string[]): Zone['settings'] {
  return {
    ...settings,
    ...(adjacent.length > 0 && { adjacent }),
    ...(notAdjacent.length > 0 && { notAdjacent }),
  }
}
