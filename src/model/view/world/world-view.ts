/*
 * Puts together the world as one viewer may see it, with one function for each key of
 * `WorldState`. Combat is withheld, a few plain settings are read straight from the journal, and
 * the rest is left to the part functions of other modules. `shownWorld` decides beforehand whether
 * those functions run at all.
 */
import { readWorld, type WorldState } from '../../records/world/world-state.ts'
import { assemble } from '../assemble.ts'
import { notShown } from '../not-shown.ts'
import { partyCharacters } from '../people/purses.ts'
import { shownPositions } from '../people/positions.ts'
import type { ViewPart } from '../viewing.ts'
import { shownMaps } from './connected-maps.ts'
import { shownGroupRequests, shownGroups, shownPartyPosition } from './groups.ts'
import { shownJourneys, shownTravel } from './journeys.ts'
import { shownSession } from './maps.ts'
import { shownNpcs, shownBarter, shownConversations, shownTimeHistory, shownTrades } from './people.ts'
import { shownMoveRequests, shownZoneRequests, shownZones } from './zones.ts'

/** What a player sees of each part of the world. */
const world = assemble<WorldState>({
  combat: notShown,
  tabletop: shownSession,
  characterPositions: shownPositions,
  partyCharacters,
  maps: shownMaps,
  partyPosition: shownPartyPosition,
  journeys: shownJourneys,
  travel: shownTravel,
  // This and `mainGroup` are two halves of what `shownGroups` returns, so a change to its rules
  // reaches both.
  groups: (viewing) => shownGroups(viewing).groups,
  mainGroup: (viewing) => shownGroups(viewing).mainGroup,
  groupRequests: shownGroupRequests,
  zones: shownZones,
  splitRule: ({ table }) => readWorld(table.journal.world).splitRule,
  zoneRequests: shownZoneRequests,
  moveRequests: shownMoveRequests,
  npcs: shownNpcs,
  trades: shownTrades,
  conversations: shownConversations,
  npcBarter: shownBarter,
  blackMarketActive: ({ table }) => readWorld(table.journal.world).blackMarketActive,
  companionFundsVisible: ({ table }) => readWorld(table.journal.world).companionFundsVisible,
  timeHistory: shownTimeHistory,
})

/**
 * With `directory` set the parts run even when the journal holds no world, so each of them has to
 * cope with that.
 */
export const shownWorld: ViewPart<WorldState | undefined> = (viewing) =>
  viewing.table.journal.world || viewing.options.directory ? world(viewing) : undefined
