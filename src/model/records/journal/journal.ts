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
import { formerCharacterSchema } from './former-character.ts'
import { journalEntrySchema } from './journal-entry.ts'
import { id } from '../fields.ts'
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

/** What a section consists of, and how it is read. */
const section = <T>(schema: z.ZodType, read: Reader<T>) => ({ schema, read })
const record = <S extends z.ZodType>(schema: S) => section(schema, recordReader(schema))
const list = <S extends z.ZodType>(schema: S) => section(z.array(schema), listReader(schema))

/**
 * Everything of a campaign that has no store of its own. A feature adds its section here; it stays absent until its feature
 * first writes it.
 */
const sections = {
  coinSplit: record(coinSplitSettingsSchema),
  lootClaims: section(lootClaimsSchema, readLootClaims),
  /** Only in a player's copy. */
  fairness: record(fairnessExtensionSchema),
  quests: section(questsSchema, readQuests),
  downtimeActivities: section(downtimeActivitiesSchema, parseDowntimeActivities),
  blacksmith: section(blacksmithStateSchema, readBlacksmith),
  services: section(servicesStateSchema, readServices),
  referenceAccess: record(referencePolicySchema),
  resourceLibrary: section(resourceLibrarySchema, readResourceLibrary),
  tradeEconomy: section(tradeEconomySchema, readTradeEconomy),
  nextSeason: section(nextSeasonSchema, readNextSeason),
  pastSeasons: section(z.array(pastSeasonSchema), readPastSeasons),
  world: section(worldStateSchema, readWorld),
  propertyOperations: section(propertyOperationsSchema, readPropertyOperations),
  fleet: section(fleetSchema, readFleet),
  market: section(marketStateSchema, readMarket),
  downtimePrompt: record(downtimePromptSchema),
  blackMarketMarkup: record(markupModeSchema),
  marketEvents: section(z.array(marketEventSchema), readMarketEvents),
  marketAdjustments: section(z.array(marketAdjustmentSchema), readMarketAdjustments),
  factions: section(z.array(factionSchema), readFactions),
  factionAdjustments: section(z.array(factionAdjustmentSchema), readFactionAdjustments),
  settlements: section(settlementsSchema, readSettlements),
  shopLists: section(shopListLibrarySchema, readShopLists),
  finance: section(financeSchema, parseFinance),
  reports: list(campaignReportSchema),
  entries: list(journalEntrySchema),
  editReports: list(editReportSchema),
  news: section(z.array(newsSchema), readNews),
  lastTalk: section(lastTalkSchema, readLastTalk),
  /** The awards of ended sessions that the DM took back, by their entries in the history: their encounters may give anew. */
  takenBackAwards: list(id),
  formerCharacters: list(formerCharacterSchema),
}

/** The campaign's own history: always there, empty at first. */
const histories = {
  sessions: list(playSessionSchema),
  requests: list(paymentRequestSchema),
  events: list(activityEventSchema),
}

type Sections = typeof sections
type Histories = typeof histories

export type Journal = { [K in keyof Sections]?: ReturnType<Sections[K]['read']> } & {
  [K in keyof Histories]: ReturnType<Histories[K]['read']>
}

/** Sections as they are before anything is written to them; one that has to say something has no such state. */
export const newSections: { readonly [Name in keyof Sections]?: unknown } = Object.fromEntries(
  Object.entries(sections).map(([name, { read }]) => {
    const readAs = (nothing?: []) => attempt(() => ({ value: read(nothing) }))
    const made = [readAs(), readAs([])].find((each) => typeof each !== 'string')
    return [name, made?.value]
  }),
)

/** What the sections consist of: by it, players' views leave out whatever is `dmOnly`. */
export const journalSchemas = Object.fromEntries(
  Object.entries({ ...sections, ...histories }).map(([name, { schema }]) => [name, schema]),
) as Record<keyof Journal, z.ZodType>

/**
 * The journal with every default in place and nothing that isn't a section; the very same object when that changes
 * nothing. A section that doesn't read refuses the whole journal.
 */
export function readJournal(value: unknown): Journal {
  const given = value ?? {}
  must(isRecord(given), 'The campaign’s journal can’t be read.')
  const stored = withSeasonsApart(given)
  const journal: Record<string, unknown> = {}
  for (const [name, { read }] of Object.entries(sections)) {
    if (stored[name] !== undefined) journal[name] = read(stored[name])
  }
  for (const [name, { read }] of Object.entries(histories)) journal[name] = read(stored[name])
  const names = Object.keys(stored).filter((name) => stored[name] !== undefined)
  const unchanged =
    names.length === Object.keys(journal).length && names.every((name) => journal[name] === stored[name])
  return (unchanged ? stored : journal) as Journal
}
