import type { Kysely, Selectable } from 'kysely'
import { deepFreeze } from '#model/base/frozen.ts'
import { inIdOrder } from '#model/checks/in-id-order.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { completedTable } from '../../campaign-work.ts'
import { briefly, opening } from '../../thread-time.ts'
import type { Schema } from '../../database/schema.ts'
import { readDrafts } from '../drafts.ts'
import type { StoredCampaign } from './changed-campaign.ts'
import { emptyStores, storesOf, tableOf } from './campaign-stores.ts'
import { type LongTexts, readBody, textsNamedIn } from './record-body.ts'
import { withRecords } from './record-changes.ts'
import type { StoredRoom } from './stored-room.ts'

/**
 * Reads the rest of a room whose row was read in the same transaction. Of a room that this process knows, only what
 * changed since is read.
 */
export async function loadRoom(
  db: Kysely<Schema>,
  row: Selectable<Schema['room']>,
  known?: StoredRoom,
): Promise<StoredRoom> {
  if (known?.revision === row.revision) return known
  const { code, revision, cleanedAt } = row
  const earlier = known && known.revision <= revision && known.revision >= cleanedAt ? known : undefined
  const since = earlier?.revision ?? -1
  const remembered = db.selectFrom('seat').where('code', '=', code).where('status', '!=', 'forgotten')
  const seats = await remembered.selectAll().orderBy('place').execute()
  const drafts = await readDrafts(db, code, since)
  const campaign = await readCampaign(db, code, since, earlier)
  return { ...row, ...campaign, seats, drafts: new Map([...(earlier?.drafts ?? []), ...drafts]) }
}

async function readCampaign(
  db: Kysely<Schema>,
  code: string,
  since: number,
  earlier: StoredRoom | undefined,
): Promise<Omit<StoredCampaign, 'bytes'>> {
  const rows = await db
    .selectFrom('campaignRecord')
    .select(['store', 'id', 'body'])
    .where('code', '=', code)
    .where('revision', '>', since)
    .execute()
  if (earlier && rows.length === 0) return { table: earlier.table, stores: earlier.stores, texts: earlier.texts }
  // What nothing names any longer was deleted, and has to be stored anew if it comes back.
  const stored = earlier?.texts.size ? await storedTexts(db, code) : undefined
  const texts = new Map([...(earlier?.texts ?? [])].filter(([hash]) => stored?.has(hash)))
  const named = rows.flatMap(({ body }) => textsNamedIn(body)).filter((hash) => !texts.has(hash))
  for (const hash of new Set(named)) texts.set(hash, await readText(db, code, hash))

  return { ...briefly(() => campaignOf(rows, texts, earlier), earlier ? 1 : opening), texts }
}

/** The campaign that rows make, with what is known of it. */
function campaignOf(
  rows: readonly { store: string; id: string; body: string }[],
  texts: LongTexts,
  earlier: StoredRoom | undefined,
): Pick<StoredCampaign, 'table' | 'stores'> {
  const records = rows.map(({ store, id, body }) => ({
    store,
    id,
    is: body === '' ? undefined : readBody(body, texts),
  }))
  const stores = withRecords(earlier?.stores ?? emptyStores, deepFreeze(records))
  // By ids, also where it is kept: only what changes next is put in its place.
  const read = inIdOrder(deepFreeze(tableOf(stores)), earlier?.table)
  // What another process wrote since was completed there.
  const table = earlier ? deepFreeze({ ...read, journal: readJournal(read.journal) }) : completedTable({ ...read })
  // What was mended in it is written with the room's next change.
  const written = { ...table, holdings: read.holdings, journal: readJournal(read.journal) }
  return { table, stores: storesOf(written, stores) }
}

async function storedTexts(db: Kysely<Schema>, code: string): Promise<ReadonlySet<string>> {
  const rows = await db.selectFrom('longText').select('hash').where('code', '=', code).execute()
  return new Set(rows.map(({ hash }) => hash))
}

async function readText(db: Kysely<Schema>, code: string, hash: string): Promise<string> {
  const { text } = await db
    .selectFrom('longText')
    .select('text')
    .where('code', '=', code)
    .where('hash', '=', hash)
    .executeTakeFirstOrThrow()
  return text
}
