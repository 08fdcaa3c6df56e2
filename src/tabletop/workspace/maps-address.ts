import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { parseRecordReference, type RecordReference } from '#model/records/world/record-reference.ts'
import { findPlacedRecord } from '#model/rules/maps/placed-records.ts'
import { bestMapForRecord, recordSpots } from '#model/rules/maps/record-spots.ts'
import { journeysOf } from '#model/rules/travel/journeys.ts'
import { questMapMarkers } from '#model/rules/quests/quest-map.ts'
import type { Seat } from '#storage/device/seat.ts'
import { journeyIdOf } from '../travel/journey-words.ts'

/** What a link to the maps may ask for. */
export interface MapsAddress {
  map?: string | undefined
  /** A record that some map shows, as `recordReferenceKey` writes it. */
  record?: string | undefined
  /** The id of a quest that some map shows. */
  quest?: string | undefined
  /** A record that the DM is to pin to the map. */
  place?: string | undefined
  /**
   * `party` to plan a journey, `journey:` with the id of one, or `ship:` with the id of a ship to plan its voyage; `fight`
   * to see whose turn it is, or to begin one here; `display` for the settings of the screen at the table.
   */
  plan?: string | undefined
}

/** The record that an address asks the DM to pin. */
export function recordToPin(table: CampaignTable, { role }: Seat, { place }: MapsAddress): RecordReference | undefined {
  const reference = role === 'dm' ? parseRecordReference(place ?? '') : undefined
  return reference && findPlacedRecord(table, reference) ? reference : undefined
}

/** A journey is looked at on its own map. */
export function withJourneyMap(table: CampaignTable, address: MapsAddress): MapsAddress {
  const journey = findById(journeysOf(table), journeyIdOf(address.plan) ?? '')
  return journey?.mapId === undefined ? address : { ...address, map: journey.mapId }
}

/** What an address comes to for whoever opens it. */
type Asked =
  | { mapId?: string | undefined; spot?: undefined; isLost: boolean }
  | { mapId: string; spot: MapPoint; reference: RecordReference; isLost: false }

/**
 * Addresses are old, sent by others or typed: whatever one names may not be there. A map may still come, such as one that
 * the DM is about to share.
 */
export function askedBy(table: CampaignTable, maps: readonly MapRecord[], seat: Seat, address: MapsAddress): Asked {
  const { map: mapId, record, quest, place } = address
  const named = findById(maps, mapId ?? '')
  if (place && seat.role === 'dm') {
    const reference = recordToPin(table, seat, address)
    const best = named ?? (reference && bestMapForRecord(table, reference, maps))
    return { mapId: best?.id ?? mapId, isLost: !reference }
  }
  if (record) {
    const reference = parseRecordReference(record)
    const spots = reference ? recordSpots(table, reference, seat, maps) : []
    const spot = spots.find(({ map }) => map === named) ?? spots[0]
    if (!reference || !spot) return { mapId, isLost: true }
    return { mapId: spot.map.id, spot: spot.point, reference, isLost: false }
  }
  const showsQuest = (map: MapRecord) => questMapMarkers(table, map, seat).some((on) => on.quest.id === quest)
  const found = quest && !(named && showsQuest(named)) ? maps.find(showsQuest) : undefined
  return { mapId: found?.id ?? mapId, isLost: false }
}
