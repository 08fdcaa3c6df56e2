import { isRecord } from '../../base/is-record.ts'
import { listReader, type Reader, recordReader } from '../../base/reader.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { readPropertyOperations } from '../estates/property-operations.ts'
import { parseDowntimeActivities } from '../finance/downtime-activities.ts'
import { readFactionAdjustments, readFactions } from '../factions/faction.ts'
import { parseFinance } from '../finance/finance-state.ts'
import { readFleet } from '../fleet/fleet-state.ts'
import { referencePolicySchema } from '../library/reference-policy.ts'
import { readResourceLibrary } from '../library/resource-library.ts'
import { readMarket } from '../places/market-state.ts'
import { readServices } from '../places/services-state.ts'
import { readSettlements } from '../places/settlements.ts'
import { readQuests } from '../quests/quest.ts'
import { readBlacksmith } from '../smithing/blacksmith-state.ts'
import { markupModeSchema } from '../shops/markup-mode.ts'
import { readShopLists } from '../shops/shop-lists.ts'
import { readMarketAdjustments, readMarketEvents } from '../trade/market-event.ts'
import { readNextSeason } from '../trade/next-season.ts'
import { readPastSeasons, withSeasonsApart } from '../trade/past-season.ts'
import { readTradeEconomy } from '../trade/trade-economy.ts'
import { fairnessExtensionSchema } from '../treasure/fairness-extension.ts'
import { readLootClaims } from '../treasure/loot-claims.ts'
import { readWorld } from '../world/world-state.ts'
import { activityEventSchema } from './activity-event.ts'
import { campaignReportSchema } from './campaign-report.ts'
import { coinSplitSettingsSchema } from './coin-split.ts'
import { editReportSchema } from './edit-report.ts'
import { journalEntrySchema } from './journal-entry.ts'
import { readLastTalk } from './last-talk.ts'
import { readNews } from './news.ts'
import { paymentRequestSchema } from './payment-request.ts'
import { playSessionSchema } from './play-session.ts'

/** Whether the end of a session asks for downtime, and for how many days. */
const downtimePromptSchema = z.object({ enabled: z.boolean(), days: z.int().min(0).max(3650) })

/**
 * Everything of a campaign that has no store of its own, section by section. A feature adds its section's reader here;
 * a section stays absent until its feature first writes it.
 */
const sections = {
  coinSplit: recordReader(coinSplitSettingsSchema),
  lootClaims: readLootClaims,
  /** Only in a player's copy. */
  fairness: recordReader(fairnessExtensionSchema),
  quests: readQuests,
  downtimeActivities: parseDowntimeActivities,
  blacksmith: readBlacksmith,
  services: readServices,
  referenceAccess: recordReader(referencePolicySchema),
  resourceLibrary: readResourceLibrary,
  tradeEconomy: readTradeEconomy,
  nextSeason: readNextSeason,
  pastSeasons: readPastSeasons,
  world: readWorld,
  propertyOperations: readPropertyOperations,
  fleet: readFleet,
  market: readMarket,
  downtimePrompt: recordReader(downtimePromptSchema),
  blackMarketMarkup: recordReader(markupModeSchema),
  marketEvents: readMarketEvents,
  marketAdjustments: readMarketAdjustments,
  factions: readFactions,
  factionAdjustments: readFactionAdjustments,
  settlements: readSettlements,
  shopLists: readShopLists,
  finance: parseFinance,
  reports: listReader(campaignReportSchema),
  entries: listReader(journalEntrySchema),
  editReports: listReader(editReportSchema),
  news: readNews,
  lastTalk: readLastTalk,
} satisfies Record<string, Reader<unknown>>

/** The campaign's own history: always there, empty at first. */
const histories = {
  sessions: listReader(playSessionSchema),
  requests: listReader(paymentRequestSchema),
  events: listReader(activityEventSchema),
}

type Sections = typeof sections
type Histories = typeof histories

export type Journal = { [K in keyof Sections]?: ReturnType<Sections[K]> } & {
  [K in keyof Histories]: ReturnType<Histories[K]>
}

/**
 * The journal with every default in place and nothing that isn't a section; the very same object when that changes
 * nothing. A section that doesn't read refuses the whole journal.
 */
export function readJournal(value: unknown): Journal {
  const given = value ?? {}
  must(isRecord(given), 'The campaign’s journal can’t be read.')
  const stored = withSeasonsApart(given)
  const journal: Record<string, unknown> = {}
  for (const [name, read] of Object.entries(sections)) {
    if (stored[name] !== undefined) journal[name] = read(stored[name])
  }
  for (const [name, read] of Object.entries(histories)) journal[name] = read(stored[name])
  const names = Object.keys(stored).filter((name) => stored[name] !== undefined)
  const unchanged =
    names.length === Object.keys(journal).length && names.every((name) => journal[name] === stored[name])
  return (unchanged ? stored : journal) as Journal
}
