import { seenHash } from '../../base/as-seen.ts'
import { canonicalHash, hashText } from '../../base/canonical-hash.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { remembered } from '../../base/remembered.ts'
import { byCodeUnit, byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { readWorld } from '../../records/world/world-state.ts'

/**
 * What hours and days are worked out from, as older clients tell it: whatever changed of all this refuses them. The DM's device and the room's server must come to the same, so nothing here
 * tells when something was done by the clock on the wall, and nothing that one of them doesn't have.
 */
const parts: Record<string, (table: CampaignTable, hashSeen: typeof hashOf) => string> = {
  finance({ journal }) {
    const { downtime: _, ...agreed } = parseFinance(journal.finance)
    return canonicalHash(agreed)
  },
  market: ({ journal }) => hashOf(readMarket(journal.market)),
  estate: ({ journal }) => hashOf(readPropertyOperations(journal.propertyOperations)),
  sessions: ({ journal }) => canonicalHash(journal.sessions.find(({ endedAt }) => endedAt === undefined)?.id),
  blackMarketActive: ({ journal }) => canonicalHash(readWorld(journal.world).blackMarketActive),
  characterPositions: ({ journal }) => hashOf(readWorld(journal.world).characterPositions),
  groups: ({ journal }, hashSeen) => hashSeen(readWorld(journal.world).groups ?? none),
  npcs: ({ journal }) => hashOfPlaces(readWorld(journal.world).npcs),
  fleet: ({ journal }) => hashOf(readFleet(journal.fleet)),
  // Receipts of trades only grow: no day is worked out from them.
  exchanges({ journal }) {
    const { settings, commodities, exchanges } = readTradeEconomy(journal.tradeEconomy)
    return hashText([settings, commodities, ...exchanges].map(hashOf).join())
  },
  prices: ({ realm, journal: { marketEvents = none, factions = none } }, hashSeen) =>
    hashText([realm, marketEvents, factions].map(hashSeen).join()),
  purses: ({ purses }) => hashOfList(purses.toSorted(byId), hashOfPurse),
  holdings: ({ holdings }) => hashOfList(holdings.toSorted(byId), hashOfHolding),
  shops: ({ shops }) => hashOfList(shops.toSorted(byId), hashOf),
  stock: ({ stock }) => hashOfList(stock.toSorted(byId), hashOf),
  sheets: ({ sheets }, hashSeen) =>
    hashOfList(
      sheets.toSorted((a, b) => byCodeUnit(a.purseId, b.purseId)),
      hashSeen,
    ),
}

const none = Object.freeze([])
const hashOf = remembered((value: object) => canonicalHash(value))
const hashWithoutTimes = remembered((value: object) => seenHash(value))
const hashOfPurse = remembered(({ editBaseline: _, rolls: _rolls, ...purse }: Purse) => canonicalHash(purse))
const hashOfPlaces = remembered((npcs: readonly Npc[]) =>
  canonicalHash(npcs.map(({ id, locationId }) => [id, locationId])),
)
const hashOfHolding = remembered(({ pool: _, deed: _deed, ...holding }: Holding) => canonicalHash(holding))

function hashOfList<T extends object>(list: readonly T[], hash: (record: T) => string): string {
  return hashText(list.map(hash).join())
}

/** Tells the campaign that somebody saw a preview of: a hash for each part that time is worked out from. */
export function economyFingerprint(table: CampaignTable, hashSeen = hashWithoutTimes): string {
  return canonicalJson(Object.fromEntries(Object.entries(parts).map(([part, hash]) => [part, hash(table, hashSeen)])))
}

/** As older clients sent it, the oldest with times in it. */
export function economyFingerprints(table: CampaignTable): string[] {
  return [economyFingerprint(table), economyFingerprint(table, hashOf)]
}
