/*
 * Decides whether somebody may use what a pinned record offers. `recordAccessible` first makes
 * sure that the record exists and is of the right kind, then lets the DM through, and for others
 * asks the rule for that kind in `services`. Most rules are built by `among`, which finds the
 * record in its list and hands it to a test of reach, ownership or visibility.
 */
import { findById } from '../../base/index-of-id.ts'
import type { Actor, Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import type { RecordReference } from '../../records/world/record-reference.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { canAccessPropertyStorage, canUseFacility } from '../estates/storage-access.ts'
import { canSeeEntry } from '../journal/journal-entries.ts'
import { npcPresentForGroups } from '../npcs/npc-presence.ts'
import { canViewSheet } from '../party/can-view-sheet.ts'
import { seatStandpoints } from '../party/group-members.ts'
import { atGroupLocation, shopVisitable } from '../party/reach.ts'
import { exchangeReachable } from '../trade/exchange-reach.ts'
import { findPlacedRecord } from './placed-records.ts'

/**
 * Without `shopIds` no shop is ruled out, whereas an empty list rules out every shop: the shop
 * rule falls back to true only if the field is absent.
 */
interface Viewer extends Rights, Partial<Pick<Actor, 'id'>> {
  /** The shops that a player's seat is limited to. */
  readonly shopIds?: readonly string[]
}

type Test<T> = (record: T, table: CampaignTable, viewer: Viewer) => boolean

/** A record that is gone serves nobody. */
function among<T extends { readonly id: string }>(list: (table: CampaignTable) => readonly T[], test: Test<T>) {
  // The lookup runs on each call, so the answer follows the table that is passed in and nothing is
  // kept between calls.
  return (table: CampaignTable, id: string, viewer: Viewer) => {
    const record = findById(list(table), id)
    return record !== undefined && test(record, table, viewer)
  }
}

/**
 * The type demands a rule for every kind of record, so a new kind doesn't compile until one is
 * added here.
 */
const services: Readonly<
  Record<RecordReference['kind'], (table: CampaignTable, id: string, viewer: Viewer) => boolean>
> = {
  // These two don't look the record up themselves. They rely on `recordAccessible` having found it
  // before.
  location: () => true,
  handout: () => true,
  shop: among(
    ({ shops }) => shops,
    (shop, table, viewer) =>
      (viewer.shopIds?.includes(shop.id) ?? true) && shopVisitable(shop, table, seatStandpoints(table, viewer)),
  ),
  npc: among(
    ({ journal }) => readWorld(journal.world).npcs,
    (npc, table, viewer) => npcPresentForGroups(npc, table, seatStandpoints(table, viewer)),
  ),
  character: among(
    ({ purses }) => purses,
    (purse, table, viewer) => canViewSheet(table, purse, viewer),
  ),
  property: among(
    ({ holdings }) => holdings,
    ({ id, purseId }, table, viewer) => {
      // Having the owner's purse is enough by itself; somebody else's property is open only
      // through access to its storage.
      const operations = readPropertyOperations(table.journal.propertyOperations)
      return viewer.purseIds.includes(purseId) || canAccessPropertyStorage(table, operations, id, viewer)
    },
  ),
  listing: among(
    ({ listings }) => listings,
    (listing, table, viewer) =>
      listing.quantity !== 0 &&
      listing.status !== 'withdrawn' &&
      atGroupLocation(listing, table, seatStandpoints(table, viewer)),
  ),
  exchange: among(
    ({ journal }) => readTradeEconomy(journal.tradeEconomy).exchanges,
    (exchange, table, viewer) => exchange.visible && exchangeReachable(table, exchange, seatStandpoints(table, viewer)),
  ),
  facility: among(
    ({ journal }) => readFleet(journal.fleet).facilities,
    (facility, table, viewer) => canUseFacility(table, facility, viewer),
  ),
  entry: among(
    ({ journal }) => journal.entries ?? [],
    (entry, _table, viewer) => canSeeEntry(entry, viewer),
  ),
}

/** Whether somebody may use what a record offers, from wherever a map shows it. */
export function recordAccessible(table: CampaignTable, reference: RecordReference, viewer: Viewer): boolean {
  // This comes before the look at the role, so that even the DM gets false for a record that is
  // gone, or for a purse that is no character.
  if (!findPlacedRecord(table, reference)) return false
  return viewer.role === 'dm' || services[reference.kind](table, reference.id, viewer)
}
