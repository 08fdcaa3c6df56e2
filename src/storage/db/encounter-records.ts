import { deepFreeze } from '#model/base/frozen.ts'
import { isRecord } from '#model/base/is-record.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { DeviceEncounter, EncounterStatus } from '#model/records/encounters/kept-encounter.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { campaignOnDevice, type RoomEncounter } from '#model/rules/encounters/room-encounter.ts'
import { readMeta, withCampaignDb } from './campaign-db.ts'
import { idbRequest } from './idb.ts'
import { writeMeta } from './write-transaction.ts'

/*
 * Each encounter has a record of its own, which `localEncounters` lists: in a single one, every roll would write all of
 * them again. Older versions had them whole in that record; the next change takes it apart.
 */

const unreadable = 'The encounters could not be read.'
const listId = 'localEncounters'
const recordId = (id: string) => `encounter:${id}`

/** What the list tells of an encounter without reading it. */
interface ListedEncounter {
  id: string
  name: string
  status: EncounterStatus
  updated_at: number
}

/** An encounter as it is stored. It may be one that this version can't read: then the others are still usable. */
type StoredEncounter = Partial<Record<string, unknown>> & { id: string }

interface StoredList {
  encounters?: readonly ListedEncounter[]
  /** All of them, as older versions kept them. */
  rows?: readonly unknown[]
}

async function readStoredList(meta: IDBObjectStore): Promise<StoredList> {
  return (await idbRequest<StoredList | undefined>(meta.get(listId), unreadable)) ?? {}
}

export async function readEncounterList(meta: IDBObjectStore): Promise<readonly ListedEncounter[]> {
  const { encounters = [], rows } = await readStoredList(meta)
  return rows ? storedRows(rows).map(listed) : encounters
}

/** One encounter as it is stored, if it is there, and the ways to write it anew or remove it; all in one transaction. */
export async function openEncounter(
  meta: IDBObjectStore,
  id: string,
): Promise<{ stored: unknown; write: (next: DeviceEncounter) => void; remove: () => void }> {
  const [{ encounters = [], rows }, record] = await Promise.all([readStoredList(meta), readRecord(meta, id)])
  const older = rows ? storedRows(rows) : []
  const putOthers = (...next: ListedEncounter[]) => {
    for (const row of older) meta.put({ id: recordId(row.id), value: row })
    const others = (rows ? older.map(listed) : encounters).filter((entry) => entry.id !== id)
    meta.put({ id: listId, encounters: [...others, ...next] })
  }
  return {
    stored: rows ? older.find((row) => row.id === id) : record,
    write: (next) => {
      putOthers(listed(next))
      meta.put({ id: recordId(id), value: next })
    },
    remove: () => {
      putOthers()
      meta.delete(recordId(id))
    },
  }
}

async function readRecord(meta: IDBObjectStore, id: string): Promise<unknown> {
  const found = await idbRequest<{ value: unknown } | undefined>(meta.get(recordId(id)), unreadable)
  return found?.value
}

/** All of them as a backup holds them, whether or not this version can read them. */
async function readStoredEncounters(meta: IDBObjectStore): Promise<readonly unknown[]> {
  const { encounters = [], rows } = await readStoredList(meta)
  if (rows) return rows
  return Promise.all(encounters.map(({ id }) => readRecord(meta, id)))
}

/** A backup's encounters, newer than all that are here: a window that shows one of them would stay with what is gone. */
export async function newerEncounters(meta: IDBObjectStore, list: readonly unknown[]): Promise<readonly unknown[]> {
  const revisionOf = (row: unknown) => (isRecord(row) && Number(row['revision'])) || 0
  const here = await readStoredEncounters(meta)
  if (here.length === 0) return list
  const revision = Math.max(...here.map(revisionOf)) + 1
  return list.map((row) => (isRecord(row) ? { ...row, revision } : row))
}

/** Those of a campaign that aren't done: they go into its room. */
export async function readOpenEncounters(database: string): Promise<readonly unknown[]> {
  const read = (db: IDBDatabase) => readStoredEncounters(db.transaction('meta').objectStore('meta'))
  const encounters = await withCampaignDb(database, read)
  return encounters.filter((row) => isRecord(row) && row['status'] !== 'awarded')
}

const heldId = 'roomEncounters'

/** The encounters of the open campaign's room, as they were with a revision of its campaign. */
interface HeldEncounters {
  revision: number
  encounters: readonly RoomEncounter[]
  /** Those that this device had before the room got them, by their ids in the room. */
  known: ReadonlyMap<string, string>
}

/** Keeps a room's encounters for copies of its campaign. They are in no list of this device's: the room goes on with them. */
export function holdRoomEncounters(held: HeldEncounters): Promise<void> {
  return writeMeta((meta) => void meta.put({ id: heldId, ...held }))
}

/** The campaign with all of its encounters, those of its room included. */
export async function withRoomEncounters<Table extends Pick<CampaignTable, 'journal' | 'holdings'>>(
  table: Table,
  meta: IDBObjectStore,
): Promise<{ table: Table; encounters: readonly unknown[] }> {
  const held = await readHeldEncounters(meta)
  return held ? joinHeld(table, meta, held) : { table, encounters: await readStoredEncounters(meta) }
}

const readHeldEncounters = (meta: IDBObjectStore) =>
  idbRequest<HeldEncounters | undefined>(meta.get(heldId), unreadable)

async function joinHeld<Table extends Pick<CampaignTable, 'journal' | 'holdings'>>(
  table: Table,
  meta: IDBObjectStore,
  { encounters, known }: HeldEncounters,
): Promise<{ table: Table; encounters: readonly unknown[] }> {
  const own = await readStoredEncounters(meta)
  const room = campaignOnDevice(table, encounters, known)
  const ids = new Set<unknown>(room.encounters.map(({ id }) => id))
  const others = own.filter((row) => !isRecord(row) || !ids.has(row['id']))
  return { ...room, encounters: [...others, ...room.encounters] }
}

/**
 * Makes a room's encounters this device's own, now that it goes on alone: as it went on with them `here`, which the room
 * may never have heard of, or as they were in the last copy of all, where that is later.
 */
export async function takeHomeEncounters<Table extends Pick<CampaignTable, 'journal' | 'holdings' | 'ledger'>>(
  table: Table,
  meta: IDBObjectStore,
  here: HeldEncounters,
): Promise<Table> {
  const held = await readHeldEncounters(meta)
  const isWhole = held?.revision === here.revision
  const receipts = new Set(here.encounters.map(({ award }) => isRecord(award) && award['receiptId']))
  const loot = table.ledger.filter(({ award, split }) => {
    const receiptId = award?.receiptId ?? split?.id
    return receiptId !== undefined && !receipts.has(receiptId)
  })
  const encounters = new Map(here.encounters.map((encounter) => [encounter.id, notGivenAgain(loot, encounter)]))
  for (const copied of held?.encounters ?? []) {
    const later = encounters.get(copied.id)
    const isLatest = later ? later.revision <= copied.revision : isWhole || copied.status === 'awarded'
    if (isLatest) encounters.set(copied.id, copied)
    else if (later) encounters.set(copied.id, { ...later, rolls: copied.rolls })
  }
  const whole = await joinHeld(table, meta, { ...here, encounters: [...encounters.values()] })
  meta.delete(heldId)
  for (const record of encounterRecords(whole.encounters)) meta.put(record)
  return deepFreeze(whole.table)
}

/**
 * Another device may have handed out what was found there, which came here with the campaign alone: as `loot` that no
 * encounter has the receipt of. One with the same name may have been looted, too.
 */
function notGivenAgain(loot: readonly LedgerLine[], encounter: RoomEncounter): RoomEncounter {
  const { status, name, updatedAt } = encounter
  const isOwn = ({ at, summary }: LedgerLine) => at >= updatedAt && summary.includes(name)
  return status === 'review' && loot.some(isOwn) ? { ...encounter, status: 'awarded' } : encounter
}

/** What a backup's list becomes in the `meta` store. */
export function encounterRecords(list: readonly unknown[]): { id: string }[] {
  const rows = storedRows(list)
  return [
    { id: listId, encounters: rows.map(listed) } as { id: string },
    ...rows.map((row) => ({ id: recordId(row.id), value: row })),
  ]
}

/** Damaged ones without an id of their own get one: they can be neither found nor kept apart otherwise. */
function storedRows(rows: readonly unknown[]): StoredEncounter[] {
  const taken = new Set<unknown>()
  return rows.map((row, index) => {
    const fields = isRecord(row) ? row : { body: row }
    const { id: given } = fields
    let id = typeof given === 'string' && given && !taken.has(given) ? given : `local-unreadable-${index}`
    while (taken.has(id)) id += '-'
    taken.add(id)
    return { ...fields, id }
  })
}

function listed({ id, body, status, updated_at: at }: StoredEncounter | DeviceEncounter): ListedEncounter {
  const name = isRecord(body) ? body['name'] : undefined
  return {
    id,
    name: typeof name === 'string' && name ? name : 'Unreadable encounter',
    status: typeof status === 'string' ? (status as EncounterStatus) : 'draft',
    updated_at: typeof at === 'number' ? at : 0,
  }
}

/** Whether a fight is going on, in which players may have to put their books away. */
export async function hasActiveDeviceEncounter(): Promise<boolean> {
  const encounters = await readEncounterList(await readMeta())
  return encounters.some(({ status }) => status === 'active')
}
