import { isRecord } from '../../base/is-record.ts'
import { listReader, type Reader, recordReader } from '../../base/reader.ts'
import { attempt, must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { propertyOperationsSchema, readPropertyOperations } from '../estates/property-operations.ts'
import { downtimeActivitiesSchema, parseDowntimeActivities } from '../finance/downtime-activities.ts'
import { factionAdjustmentSchema, factionSchema, readFactionAdjustments, readFactions } from '../factions/faction.ts'
import { financeSchema, parseFinance } from '../finance/finance-state.ts'
import { fleetSchema, readFleet } from '../fleet/fleet-state.ts'
import { referencePolicySchema } from '../library/reference-policy.ts'
import { readResourceLibrary, resourceLibrarySchema } from '../library/resource-library.ts'
import { marketStateSchema, readMarket } from '../places/market-state.ts'
import { readServices, servicesStateSchema } from '../places/services-state.ts'
import { readSettlements, settlementsSchema } from '../places/settlements.ts'
import { questsSchema, readQuests } from '../quests/quest.ts'
import { blacksmithStateSchema, readBlacksmith } from '../smithing/blacksmith-state.ts'
import { markupModeSchema } from '../shops/markup-mode.ts'
import { readShopLists, shopListLibrarySchema } from '../shops/shop-lists.ts'
import {
  marketAdjustmentSchema,
  marketEventSchema,
  readMarketAdjustments,
  readMarketEvents,
} from '../trade/market-event.ts'
import { nextSeasonSchema, readNextSeason } from '../trade/next-season.ts'
import { pastSeasonSchema, readPastSeasons, withSeasonsApart } from '../trade/past-season.ts'
import { readTradeEconomy, tradeEconomySchema } from '../trade/trade-economy.ts'
import { fairnessExtensionSchema } from '../treasure/fairness-extension.ts'
import { lootClaimsSchema, readLootClaims } from '../treasure/loot-claims.ts'
import { readWorld, worldStateSchema } from '../world/world-state.ts'
import { activityEventSchema } from './activity-event.ts'
import { campaignReportSchema } from './campaign-report.ts'
import { coinSplitSettingsSchema } from './coin-split.ts'
import { editReportSchema } from './edit-report.ts'
import { journalEntrySchema } from './journal-entry.ts'
import { lastTalkSchema, readLastTalk } from './last-talk.ts'
import { newsSchema, readNews } from './news.ts'
import { paymentRequestSchema } from './payment-request.ts'
import { playSessionSchema } from './play-session.ts'

/** Whether the end of a session asks for downtime, and for how many days. */
const downtimePromptSchema = z.object({
  enabled: z.boolean(),
  days: z.int().min(0).max(3650),
  /** Whether the next market season comes now, where the DM decided otherwise than the calendar would. */
  advanceSeason: z.boolean().optional(),
})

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

/** Sections as they are before anything is written to them; one that has to say something has no such state. */
export const newSections: { readonly [Name in keyof Sections]?: unknown } = Object.fromEntries(
  Object.entries(sections).map(([name, read]: [string, Reader<unknown>]) => {
    const section = (nothing?: []) => attempt(() => ({ value: read(nothing) }))
    const made = [section(), section([])].find((each) => typeof each !== 'string')
    return [name, made?.value]
  }),
)

/** What the sections consist of: by it, players' views leave out whatever is `dmOnly`. */
export const journalSchemas: Record<keyof Journal, z.ZodType> = {
  coinSplit: coinSplitSettingsSchema,
  lootClaims: lootClaimsSchema,
  fairness: fairnessExtensionSchema,
  quests: questsSchema,
  downtimeActivities: downtimeActivitiesSchema,
  blacksmith: blacksmithStateSchema,
  services: servicesStateSchema,
  referenceAccess: referencePolicySchema,
  resourceLibrary: resourceLibrarySchema,
  tradeEconomy: tradeEconomySchema,
  nextSeason: nextSeasonSchema,
  pastSeasons: z.array(pastSeasonSchema),
  world: worldStateSchema,
  propertyOperations: propertyOperationsSchema,
  fleet: fleetSchema,
  market: marketStateSchema,
  downtimePrompt: downtimePromptSchema,
  blackMarketMarkup: markupModeSchema,
  marketEvents: z.array(marketEventSchema),
  marketAdjustments: z.array(marketAdjustmentSchema),
  factions: z.array(factionSchema),
  factionAdjustments: z.array(factionAdjustmentSchema),
  settlements: settlementsSchema,
  shopLists: shopListLibrarySchema,
  finance: financeSchema,
  reports: z.array(campaignReportSchema),
  entries: z.array(journalEntrySchema),
  editReports: z.array(editReportSchema),
  news: z.array(newsSchema),
  lastTalk: lastTalkSchema,
  sessions: z.array(playSessionSchema),
  requests: z.array(paymentRequestSchema),
  events: z.array(activityEventSchema),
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
