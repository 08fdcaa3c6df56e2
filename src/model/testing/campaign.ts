/*
 * Builds the records that tests start from, and joins them into a whole campaign table. The
 * defaults refer to each other by id: the rope and the position belong to purse "ana", and the
 * lantern and the guild point to shop "shop". A test that changes one of these ids has to change
 * it in the records that point there. Fields given by the caller are spread last and win over the
 * defaults.
 */
import { combatPresentationSchema } from '../records/world/combat-presentation.ts'
import { deepFreeze } from '../base/frozen.ts'
import { coinsToCopper, copperToCoins, emptyCoins } from '../base/money/coins.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { Purse } from '../records/characters/purse.ts'
import type { Faction } from '../records/factions/faction.ts'
import type { Holding } from '../records/items/holding.ts'
import { type Journal, readJournal } from '../records/journal/journal.ts'
import type { CharacterPosition } from '../records/party/character-position.ts'
import type { Quest } from '../records/quests/quest.ts'
import { blankShop, type Shop } from '../records/shops/shop.ts'
import type { StockLine } from '../records/shops/stock-line.ts'
import type { MarketEvent } from '../records/trade/market-event.ts'
import { type MapRecord, mapRecordSchema } from '../records/world/map-record.ts'
import { blankFaction } from '../rules/factions/blank-faction.ts'

/** Small valid records for tests: each takes only what the test is about. */

export function purse(fields: Partial<Purse> & { copper?: number } = {}): Purse {
  // The copper amount is taken out first because it is no field of a purse; it becomes coins.
  // Coins given directly still win, as rest is spread after them.
  const { copper = 10_000, ...rest } = fields
  return { id: 'ana', name: 'Ana', kind: 'character', coins: copperToCoins(copper), ...rest }
}

export function holding(fields: Partial<Holding> = {}): Holding {
  return { id: 'rope', purseId: 'ana', name: 'Rope', kind: 'item', quantity: 1, unitCopper: 100, notes: '', ...fields }
}

export function shop(fields: Partial<Shop> = {}): Shop {
  return {
    ...blankShop,
    id: 'shop',
    name: 'The Full Sack',
    keeper: 'Mira',
    ...fields,
  }
}

export function stockLine(fields: Partial<StockLine> = {}): StockLine {
  // The current and the base price are separate fields with the same default. Overriding copper
  // alone leaves baseCopper at 500.
  return {
    id: 'lantern',
    shopId: 'shop',
    name: 'Lantern',
    copper: 500,
    quantity: 3,
    notes: '',
    baseCopper: 500,
    rarity: 'common',
    ...fields,
  }
}

/** A festival that makes everything dearer by a half. */
export function marketEvent(fields: Partial<MarketEvent> = {}): MarketEvent {
  // The factor is in thousandths, so 1500 takes a price of 500 copper to 750.
  return {
    id: 'fair',
    name: 'Fair',
    scope: { kind: 'realm' },
    permille: 1500,
    startDay: 0,
    endDay: 7,
    ...fields,
  }
}

/** A guild that controls the shop and is on neutral terms with everybody. */
export function faction(fields: Partial<Faction> = {}): Faction {
  // Overrides are not merged in depth: a caller who gives controls replaces both lists and has to
  // name the shop again.
  const controls = { locationIds: [], shopIds: ['shop'] }
  return { ...blankFaction(), id: 'guild', name: 'The Guild', controls, standing: {}, revision: 0, ...fields }
}

/** A quest that nobody but the DM knows. */
export function quest(fields: Partial<Quest> = {}): Quest {
  return {
    id: 'ledger',
    title: 'The missing ledger',
    summary: '',
    status: 'active',
    audience: { kind: 'none' },
    locationIds: [],
    markers: [],
    areas: [],
    objectives: [],
    rewardLinks: [],
    log: [],
    createdAt: 1,
    updatedAt: 1,
    revision: 0,
    ...fields,
  }
}

/** A fight that players see on a map. */
export const combatOn = (mapId: string, encounterId: string) =>
  combatPresentationSchema.parse({
    id: `at-${encounterId}`,
    encounterId,
    encounterRevision: 0,
    mapId,
    mode: 'theatre',
    phase: 'active',
    scaleConfirmed: false,
    showPlayers: true,
    returnMapId: mapId,
    returnCamera: { x: 0, y: 0, zoom: 1 },
  })

/**
 * The record goes through the schema, so fields can be typed as a loose object, and a value that
 * the schema rejects throws here instead of later in the test.
 */
export function mapRecord(id: string, fields: object = {}): MapRecord {
  const blank = { locationId: null, visible: true, anchors: [], markers: [] }
  return mapRecordSchema.parse({ id, name: id, image: 'data:image/png;base64,AAAA', ...blank, ...fields })
}

/** Where a character is: with the party, for everybody to see. */
export function position(fields: Partial<CharacterPosition> = {}): CharacterPosition {
  return { purseId: 'ana', inParty: true, locationId: null, visible: true, sheetVisible: true, ...fields }
}

export function campaign(
  stores: Partial<Omit<CampaignTable, 'journal'>> & { journal?: Partial<Journal> } = {},
): CampaignTable {
  // A store that the caller gives replaces the default one entirely, so holdings or purses are
  // never merged with those here. The journal has to come after the spread: the caller's may be
  // partial, and readJournal turns it into the full one.
  return deepFreeze({
    purses: [purse()],
    holdings: [],
    shops: [shop()],
    stock: [stockLine()],
    ledger: [],
    listings: [],
    loans: [],
    sheets: [],
    handouts: [],
    notes: [],
    realm: { inflation: 1, scarcity: 1, gpDollars: 250, season: 1, shortage: 0, war: 0, plague: 0, roads: 1 },
    ...stores,
    journal: readJournal(stores.journal),
  })
}

/** What a purse holds, in copper. */
export function money(table: CampaignTable, purseId: string): number {
  // An unknown purse id counts as empty coins and does not throw, so a mistyped id in a test looks
  // like a purse without money.
  return coinsToCopper(table.purses.find(({ id }) => id === purseId)?.coins ?? emptyCoins())
}

export const dm = { id: 'local', name: 'Dungeon master', role: 'dm', purseIds: [] } as const

/** A player who acts for these purses. */
export function player(...purseIds: string[]) {
  // The id is the same whatever purses are given, so two players made here differ only in their
  // purses. Records that name their requester, such as barnJob, use this id.
  return { id: 'seat', name: 'Player', role: 'player', purseIds } as const
}
