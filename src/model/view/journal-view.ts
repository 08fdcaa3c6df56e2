import type { Journal } from '../records/journal/journal.ts'
import { parseFinance } from '../records/finance/finance-state.ts'
import { assembled } from './assembled.ts'
import { shownFleet } from './estates/fleet.ts'
import { shownOperations } from './estates/operations.ts'
import { shownTradeEconomy } from './goods/trade-economy.ts'
import { shownEditReports, shownEntries } from './history/entries.ts'
import { shownEvents } from './history/events.ts'
import { shownCoinSplit } from './people/coin-split.ts'
import { shownMarket } from './places.ts'
import { shownServices } from './services.ts'
import { ownPurses } from './setting.ts'
import { viewPart, type ViewPart } from './viewing.ts'
import { covered } from './covers.ts'
import { shownWorld } from './world/world-view.ts'

/** The campaign's day, and the agreements of the viewer's own accounts. */
const shownFinance = viewPart(
  (viewing) => [viewing.table.journal.finance, ownPurses(viewing)],
  (stored, own) => {
    if (!stored) return undefined
    const { day, minuteOfDay, loans, rules } = parseFinance(stored)
    return {
      day,
      ...(minuteOfDay !== undefined && { minuteOfDay }),
      loans: loans.filter(({ purseId }) => own.has(purseId)),
      rules: rules.filter(({ purseId }) => own.has(purseId)),
      downtime: [],
    }
  },
)

const ownRequests = viewPart(
  (viewing) => [viewing.table.journal.requests, ownPurses(viewing)],
  (requests, own) => requests.filter(({ purseId }) => own.has(purseId)),
)

/** Archived reports are whole campaigns, each a view of its own. */
type PlayerSections = { readonly [Section in Exclude<keyof Journal, 'reports'>]-?: ViewPart<Journal[Section]> }

/** A section that stays with the DM. */
const dmOnly = () => undefined

/** A section whose rules for players aren't part of this version yet: they get nothing of it until its feature is here. */
const notYet = () => undefined

/** What a player sees of each section. A new section doesn't compile without an answer here. */
const sections: PlayerSections = {
  coinSplit: shownCoinSplit,
  lootClaims: notYet,
  quests: notYet,
  downtimeActivities: notYet,
  blacksmith: notYet,
  services: shownServices,
  referenceAccess: notYet,
  resourceLibrary: dmOnly,
  tradeEconomy: shownTradeEconomy,
  world: shownWorld,
  propertyOperations: shownOperations,
  fleet: shownFleet,
  market: shownMarket,
  downtimePrompt: ({ table }) => table.journal.downtimePrompt,
  blackMarketMarkup: ({ table }) => table.journal.blackMarketMarkup,
  marketEvents: notYet,
  marketAdjustments: notYet,
  factions: notYet,
  factionAdjustments: notYet,
  settlements: notYet,
  shopLists: dmOnly,
  finance: shownFinance,
  entries: shownEntries,
  editReports: shownEditReports,
  sessions: ({ table }) => table.journal.sessions,
  requests: ownRequests,
  events: shownEvents,
}

const names = Object.keys(sections) as (keyof PlayerSections)[]
const parts = names.map((name) => covered<unknown>(sections[name]))

export const playerSections = viewPart(
  (viewing) => parts.map((part) => part(viewing)),
  (...values) => assembled<Omit<Journal, 'reports'>>(names, values),
)
