/*
 * Merges a parsed player file into the campaign on this device and notes down the state the player
 * starts from. withPlayerFile builds the merged table without touching the database;
 * openPlayerFile then orders, freezes and checks it inside changeCampaign and puts the meta
 * records in the same transaction. Of these, readPlayerDevice reads shareBase back when a report
 * is due.
 */
import { deepFreeze } from '#model/base/frozen.ts'
import { assertCampaign } from '#model/checks/assert-campaign.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { mergeImportedSheets } from '#model/records/lists/imported-sheets.ts'
import { mergeRequestRecords } from '#model/records/lists/loan-record.ts'
import { mergeMessages } from '#model/records/notes/chat-note.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { normalizeShop, normalizeStockLine } from '#model/records/shops/read-defaults.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { changeCampaign } from '../db/change-table.ts'
import { assertOutsideRoom } from '../state/room-link.ts'
import type { PlayerFile } from './player-file.ts'

/** Takes a player's part of a campaign over onto the player's own device. */
export async function openPlayerFile(file: PlayerFile): Promise<CampaignTable> {
  assertOutsideRoom()
  return changeCampaign((table, transaction) => {
    // The clone is what gets frozen, so the caller's file and the current table keep their own
    // objects as they were.
    const after = inIdOrder(deepFreeze(structuredClone(withPlayerFile(table, file))), table)
    // Comes before the puts, so a table that fails the check throws before a meta record is
    // written.
    assertCampaign(after, { relaxed: true })
    const meta = transaction.objectStore('meta')
    const { purses, holdings, seatLock, roster = [] } = file
    const quantities = (list: readonly { id: string; quantity: number | null }[] = []) =>
      list.map(({ id, quantity }) => ({ id, quantity }))
    // Taken from the file, not from the merged table: a holding whose unknown locationId is
    // dropped below would otherwise differ from the DM's record and look like a conflict when the
    // report comes home.
    const value = { purses, holdings, stock: quantities(file.stock), listings: quantities(file.listings) }
    meta.put({ id: 'shareBase', value })
    meta.put({ id: 'roster', people: roster })
    if (seatLock) meta.put({ id: 'seatLock', ...seatLock })
    return after
  })
}

/**
 * The file wins by id. With shops a and b here and b and c in the file, a stays, and b and c come
 * from the file. Stock and holdings follow their owner, so a line that the file no longer has
 * disappears with the old copy.
 */
function withPlayerFile(table: CampaignTable, file: PlayerFile): CampaignTable {
  const shopIds = new Set(file.shops.map(({ id }) => id))
  const purseIds = new Set(file.purses.map(({ id }) => id))
  // The places come from this device's own journal, because a player file carries none.
  const places = new Set(readMarket(table.journal.market).locations.map(({ id }) => id))
  /** A place that this device doesn't know would refuse every later command. */
  const atKnownPlace = <T extends { locationId?: string | undefined }>({ locationId, ...record }: T) =>
    (locationId && places.has(locationId) ? { ...record, locationId } : record) as T
  return {
    ...table,
    realm: normalizeRealm(file.realm),
    shops: [...table.shops.filter(({ id }) => !shopIds.has(id)), ...file.shops.map(normalizeShop).map(atKnownPlace)],
    // What belongs to nobody on this device would make its backups unreadable.
    stock: [
      ...table.stock.filter(({ shopId }) => !shopIds.has(shopId)),
      ...file.stock.filter(({ shopId }) => shopIds.has(shopId)).map(normalizeStockLine),
    ],
    purses: [...table.purses.filter(({ id }) => !purseIds.has(id)), ...file.purses],
    holdings: [
      ...table.holdings.filter(({ purseId }) => !purseIds.has(purseId)),
      ...file.holdings.filter(({ purseId }) => purseIds.has(purseId)).map(atKnownPlace),
    ],
    listings: file.listings?.map(atKnownPlace) ?? table.listings,
    loans: mergeRequestRecords(table.loans, file.loans ?? []),
    sheets: mergeImportedSheets(table.sheets, file.sheets ?? []),
    handouts: file.handouts,
    notes: mergeMessages(table.notes, file.notes ?? []),
  }
}
