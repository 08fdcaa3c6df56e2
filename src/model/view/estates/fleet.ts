/*
 * Cuts the fleet down to what one viewer gets, in two steps. The first chooses records, mostly by
 * whether their property is open to the viewer, and the second takes purse ids that the viewer
 * doesn't know out of the result.
 */
import { type FleetState, readFleet } from '../../records/fleet/fleet-state.ts'
import { canUseFacility } from '../../rules/estates/storage-access.ts'
import { shownPurseIds } from '../people/purses.ts'
import { seat, setting } from '../setting.ts'
import { viewPart } from '../viewing.ts'
import { shownMapIds } from '../world/maps.ts'
import { openProperties } from './open-properties.ts'

/** The ships that are open to the viewer, and the docks where they lie or may lie. */
export const ownFleet = viewPart(
  (viewing) => [setting(viewing), seat(viewing), openProperties(viewing), shownMapIds(viewing)],
  (table, actor, open, mapIds): FleetState => {
    const fleet = readFleet(table.journal.fleet)
    const atOpen = <T extends { propertyId: string }>(records: readonly T[]) =>
      records.filter((record) => open.has(record.propertyId))
    const vessels = atOpen(fleet.vessels)
    // A dock where an open ship lies is kept even if the viewer can't use it, so that the ship's
    // `facilityId` still finds its dock.
    const berths = new Set(vessels.map(({ facilityId }) => facilityId))
    // A voyage whose map the viewer isn't shown stays in the list and loses only its `mapRoute`.
    // Boarding goes by the viewer's own purses instead of by property.
    return {
      vessels,
      facilities: fleet.facilities.filter(
        (facility) => berths.has(facility.id) || canUseFacility(table, facility, actor),
      ),
      voyages: atOpen(fleet.voyages).map(({ mapRoute, ...voyage }) => ({
        ...voyage,
        ...(mapRoute && mapIds.has(mapRoute.mapId) && { mapRoute }),
      })),
      boarding: fleet.boarding.filter(({ purseId }) => actor.purseIds.includes(purseId)),
      aboard: atOpen(fleet.aboard),
      work: atOpen(fleet.work),
    }
  },
)

/** The ships and docks as the viewer gets them, without the purses that the viewer doesn't know. */
export const shownFleet = viewPart(
  (viewing) => [ownFleet(viewing), shownPurseIds(viewing)],
  (fleet, purseIds): FleetState => {
    const known = (list: readonly string[]) => list.filter((purseId) => purseIds.has(purseId))
    // Lists of purses only get shorter, but a record in `aboard` is about one purse and goes
    // entirely when that purse is unknown.
    return {
      ...fleet,
      facilities: fleet.facilities.map((facility) => ({
        ...facility,
        accessPurseIds: known(facility.accessPurseIds),
      })),
      voyages: fleet.voyages.map((voyage) => ({ ...voyage, crewPurseIds: known(voyage.crewPurseIds) })),
      aboard: fleet.aboard.filter(({ purseId }) => purseIds.has(purseId)),
    }
  },
)
