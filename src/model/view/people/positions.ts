/*
 * Turns the stored character positions into those that a viewer may have. Positions of purses that
 * the view doesn't name are dropped; the others are copied, with places, ships and groups hidden
 * or added by what the viewer knows. Ship facts come from the fleet's list of who is aboard,
 * matched by purse id.
 */
import { findById } from '../../base/index-of-id.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { viewPart } from '../viewing.ts'
import { isAwayFromPlaces } from '../../rules/services/presence.ts'
import { ownPurses, secretPeople, setting } from '../setting.ts'
import { shownPurseIds, visiblePurses } from './purses.ts'

/** Where the characters are whom the view names. */
export const shownPositions = viewPart(
  (viewing) => [
    setting(viewing),
    shownPurseIds(viewing),
    visiblePurses(viewing),
    ownPurses(viewing),
    secretPeople(viewing),
  ],
  (table, shownIds, visible, own, secret) => {
    const { aboard } = readFleet(table.journal.fleet)
    // Only own purses get a ship's name.
    const shipNames = new Map(
      aboard
        .filter(({ purseId }) => own.has(purseId))
        .map(({ purseId, propertyId }) => [purseId, findById(table.holdings, propertyId)?.name]),
    )
    const isKnown = (purseId: string) => visible.has(purseId) || own.has(purseId)
    const returning = new Set(aboard.flatMap(({ purseId, returnInParty }) => (returnInParty ? purseId : [])))
    // The group is taken out first and returns only for visible purses. Later spreads win, so a
    // secret character's null location replaces the stored one.
    return readWorld(table.journal.world)
      .characterPositions.filter(({ purseId }) => shownIds.has(purseId))
      .map(({ groupId, ...position }) => ({
        ...position,
        ...(secret.has(position.purseId) && { locationId: null, ...(!position.inParty && { away: true as const }) }),
        ...(shipNames.has(position.purseId) && { shipName: shipNames.get(position.purseId) }),
        ...(isAwayFromPlaces(table, { id: position.purseId }) && { away: true as const }),
        // Whose ship it is, not every copy tells.
        ...(returning.has(position.purseId) && isKnown(position.purseId) && { shipReturnInParty: true }),
        ...(groupId && visible.has(position.purseId) && { groupId }),
      }))
  },
)
