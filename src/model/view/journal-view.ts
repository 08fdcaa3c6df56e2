/*
 * Builds a player's journal section by section: the table at the end gives each section a function
 * from the viewing to what that player may read. Many of these come from other modules, while past
 * days, finance, requests, news and the last talk are cut down here, largely by the viewer's own
 * purses. Finance takes two steps, because past days need the ledger and event redactions before
 * their result joins the loans and rules. Some sections are handed on as stored, and those that
 * stay with the DM give undefined.
 */
import type { Journal } from '../records/journal/journal.ts'
import type { DowntimeReceipt } from '../records/finance/downtime-receipt.ts'
import { parseFinance } from '../records/finance/finance-state.ts'
import { canSeeNote } from '../rules/journal/can-see-note.ts'
import type { PartsOf } from './assemble.ts'
import { shownFleet } from './estates/fleet.ts'
import { shownOperations } from './estates/operations.ts'
import { shownBlacksmith } from './forges.ts'
import { shownFactions, unknownFactions } from './goods/factions.ts'
import { shownFactionAdjustments, shownMarketAdjustments, shownMarketEvents } from './goods/told-prices.ts'
import { shownTradeEconomy } from './goods/trade-economy.ts'
import { shownEditReports, shownEntries } from './history/entries.ts'
import { shownEvent, shownEvents } from './history/events.ts'
import { shownLine } from './history/ledger.ts'
import { notShown } from './not-shown.ts'
import { isOwnRequest } from './own-orders.ts'
import { shownCoinSplit } from './people/coin-split.ts'
import { shownMarket } from './places.ts'
import { shownQuests } from './quests/shown-quests.ts'
import { shownServices } from './services.ts'
import { ownPurses } from './setting.ts'
import { shownSettlements } from './settlements.ts'
import { shownFairness } from './treasure/fairness.ts'
import { shownActivities } from './training.ts'
import { shownLootClaims } from './treasure/pool.ts'
import { viewPart } from './viewing.ts'
import { shownWorld } from './world/world-view.ts'

/** The days that passed lately, with what they brought the viewer. How the DM called them is left out. */
const shownDays = viewPart(
  (viewing) => [
    parseFinance(viewing.table.journal.finance).downtime,
    ownPurses(viewing),
    shownLine(viewing),
    shownEvent(viewing),
  ],
  (downtime, own, line, event) =>
    downtime.flatMap(({ brought, ...receipt }): DowntimeReceipt[] => {
      // A receipt without a record of what it brought is dropped whole. One whose lines and events
      // all belong to others still stays, with empty lists.
      if (!brought) return []
      // Own purses only: a companion's line stays out here, although the ledger view includes it.
      const ledger = brought.ledger.filter(({ purseId }) => own.has(purseId)).map((entry) => line(entry))
      // An event that the redaction answers with nothing becomes an empty list, which flatMap
      // drops.
      const events = brought.events.flatMap((entry) => event(entry) ?? [])
      const quote = { loans: [], rules: [], lines: [], balances: [] }
      const { fromDay = receipt.fromDay } = brought
      // The end stays put when the start moves: 5 days from day 10, told from day 12, become 10 +
      // 5 - 12 = 3 days.
      const days = receipt.fromDay + receipt.days - fromDay
      // These fields must follow the spread, or the stored name and quote would win over the
      // neutral name and the emptied quote.
      return [{ ...receipt, fromDay, days, name: 'Downtime', quote, brought: { ledger, events } }]
    }),
)

/** The campaign's day, and the agreements of the viewer's own purses, with what others owe them. */
const shownFinance = viewPart(
  (viewing) => [viewing.table.journal.finance, ownPurses(viewing), shownDays(viewing)],
  (stored, own, downtime) => {
    const { day, minuteOfDay, loans, rules } = parseFinance(stored)
    // A loan shows from both sides, to whoever owes and whoever lends; a rule shows only to the
    // owner of its purse.
    return {
      day,
      ...(minuteOfDay !== undefined && { minuteOfDay }),
      loans: loans.filter(({ purseId, lenderId }) => own.has(purseId) || own.has(lenderId)),
      rules: rules.filter(({ purseId }) => own.has(purseId)),
      downtime,
    }
  },
)

const ownRequests = viewPart(
  (viewing) => [viewing.table.journal.requests, isOwnRequest(viewing)],
  (requests, isOwn) => requests.filter(isOwn),
)

/**
 * Both conditions must hold: news for an own purse is still withheld while its faction is unknown
 * to the viewer.
 */
const ownNews = viewPart(
  (viewing) => [viewing.table.journal.news, ownPurses(viewing), unknownFactions(viewing)],
  (news, own, unknown) => news?.filter(({ purseId, factionId = '' }) => own.has(purseId) && !unknown.has(factionId)),
)

const shownLastTalk = viewPart(
  (viewing) => [viewing.table.journal.lastTalk, viewing.actor],
  (talk, actor) => {
    const notes = talk?.notes.filter((note) => canSeeNote(note, actor))
    // Without a single readable note the whole talk is left out, so its other fields don't tell
    // that there was one.
    return talk && notes?.length ? { ...talk, notes } : undefined
  },
)

/**
 * What a player sees of each section; archived reports are whole campaigns, each a view of its own. A new section
 * doesn't compile without an answer here.
 */
export const playerSections: PartsOf<Omit<Journal, 'reports'>> = {
  coinSplit: shownCoinSplit,
  lootClaims: shownLootClaims,
  fairness: shownFairness,
  quests: shownQuests,
  downtimeActivities: shownActivities,
  blacksmith: shownBlacksmith,
  services: shownServices,
  // Handed on as stored, so a field added to this record reaches players at once.
  referenceAccess: ({ table }) => table.journal.referenceAccess,
  resourceLibrary: notShown,
  tradeEconomy: shownTradeEconomy,
  nextSeason: notShown,
  pastSeasons: notShown,
  world: shownWorld,
  propertyOperations: shownOperations,
  fleet: shownFleet,
  market: shownMarket,
  downtimePrompt: ({ table }) => table.journal.downtimePrompt,
  blackMarketMarkup: ({ table }) => table.journal.blackMarketMarkup,
  marketEvents: shownMarketEvents,
  marketAdjustments: shownMarketAdjustments,
  factions: shownFactions,
  factionAdjustments: shownFactionAdjustments,
  settlements: shownSettlements,
  shopLists: notShown,
  finance: shownFinance,
  entries: shownEntries,
  editReports: shownEditReports,
  news: ownNews,
  lastTalk: shownLastTalk,
  takenBackAwards: notShown,
  formerCharacters: ({ table }) => table.journal.formerCharacters,
  sessions: ({ table }) => table.journal.sessions,
  requests: ownRequests,
  events: shownEvents,
}
