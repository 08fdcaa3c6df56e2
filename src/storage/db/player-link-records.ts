/*
 * Reads and extends three lists, each kept whole as one record of the `meta` store under its name
 * in `lists`. Loading opens a transaction of its own, while the other two functions work within
 * the caller's, so that a change to a list can be stored together with others.
 */
import { type GiftRecord, readGiftRecords } from '#model/records/lists/gift-record.ts'
import { readRoster, type RosterEntry } from '#model/records/lists/roster-entry.ts'
import { readSaleRecords, type SaleRecord } from '#model/records/lists/sale-record.ts'
import { openCampaignDb } from './campaign-db.ts'
import { idbRequest } from './idb.ts'

/** What a player's own device keeps for the DM's: gifts and purchases that the DM's campaign doesn't know of yet. */
const lists = {
  gifts: { field: 'gifts', read: readGiftRecords, unreadable: 'Gifts could not be read.' },
  sales: { field: 'sales', read: readSaleRecords, unreadable: 'The market could not be read.' },
  roster: { field: 'people', read: readRoster, unreadable: 'Gifts could not be read.' },
} as const

interface PlayerLinkRecords {
  gifts: GiftRecord
  sales: SaleRecord
  /** Everybody whom the player can give something to. */
  roster: RosterEntry
}

type PlayerLinkList = keyof PlayerLinkRecords

export async function loadPlayerLinkRecords<K extends PlayerLinkList>(name: K): Promise<PlayerLinkRecords[K][]> {
  const db = await openCampaignDb()
  return readPlayerLinkRecords(db.transaction('meta'), name)
}

export async function readPlayerLinkRecords<K extends PlayerLinkList>(
  transaction: IDBTransaction,
  name: K,
): Promise<PlayerLinkRecords[K][]> {
  const { read, unreadable } = lists[name]
  // A list that was never stored arrives as undefined, which its reader has to cope with.
  const stored = await idbRequest<unknown>(transaction.objectStore('meta').get(name), unreadable)
  return read(stored) as PlayerLinkRecords[K][]
}

/**
 * Needs a transaction that may write to `meta`. The list is read and put back within it, so two
 * additions can't overwrite each other. Duplicates aren't looked for.
 */
export async function addPlayerLinkRecord<K extends PlayerLinkList>(
  transaction: IDBTransaction,
  name: K,
  record: PlayerLinkRecords[K],
): Promise<void> {
  const held = await readPlayerLinkRecords(transaction, name)
  // For the roster this puts `{ id: 'roster', people: [...] }`: the field isn't always the list's
  // name.
  transaction.objectStore('meta').put({ id: name, [lists[name].field]: [...held, record] })
}
