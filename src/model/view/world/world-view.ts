import { readWorld, type WorldState } from '../../records/world/world-state.ts'
import { assembled } from '../assembled.ts'
import { partyCharacters } from '../people/purses.ts'
import { shownPositions } from '../people/positions.ts'
import { viewPart, type ViewPart } from '../viewing.ts'
import { shownGroupRequests, shownGroups, shownPartyPosition } from './groups.ts'
import { shownMaps } from './maps.ts'
import { metNpcs, shownConversations, shownTimeHistory, shownTrades } from './people.ts'
import { shownMoveRequests, shownZoneRequests, shownZones } from './zones.ts'

type WorldParts = { readonly [Part in keyof Required<WorldState>]: ViewPart<WorldState[Part]> }

/** A part that stays with the DM. */
const dmOnly = () => undefined

/** A part whose rules for players aren't part of this version yet: they get nothing of it until its feature is here. */
const notYet = () => undefined

/** What a player sees of each part of the world. */
const parts: WorldParts = {
  combat: dmOnly,
  tabletop: notYet,
  characterPositions: shownPositions,
  partyCharacters,
  maps: shownMaps,
  partyPosition: shownPartyPosition,
  journeys: notYet,
  travel: notYet,
  groups: (viewing) => shownGroups(viewing).groups,
  mainGroup: (viewing) => shownGroups(viewing).mainGroup,
  groupRequests: shownGroupRequests,
  zones: shownZones,
  splitRule: ({ table }) => readWorld(table.journal.world).splitRule,
  zoneRequests: shownZoneRequests,
  moveRequests: shownMoveRequests,
  npcs: metNpcs,
  trades: shownTrades,
  conversations: shownConversations,
  npcBarter: notYet,
  blackMarketActive: ({ table }) => readWorld(table.journal.world).blackMarketActive,
  companionFundsVisible: ({ table }) => readWorld(table.journal.world).companionFundsVisible,
  timeHistory: shownTimeHistory,
}

const names = Object.keys(parts) as (keyof WorldParts)[]

export const shownWorld = viewPart(
  (viewing) => [
    viewing.table.journal.world !== undefined || viewing.options.directory,
    ...names.map((name) => parts[name](viewing)),
  ],
  (isThere, ...values) => (isThere ? assembled<WorldState>(names, values) : undefined),
)
