import type { Kysely } from 'kysely'
import { deepFreeze } from '#model/base/frozen.ts'
import { assertDiskSpace, leastForSessions } from '../../database/disk-space.ts'
import { inParts, writeInTurns } from '../../database/in-parts.ts'
import type { Schema } from '../../database/schema.ts'
import { briefly } from '../../thread-time.ts'
import { keepSheets } from '../assigned-sheets.ts'
import type { Room } from '../room.ts'
import { allRecords } from './campaign-stores.ts'
import { changedCampaign } from './changed-campaign.ts'
import { saveSnapshots, withoutSnapshots } from './ended-sessions.ts'
import { noteImages, storeImages, withoutImages } from './room-images.ts'
import { noteMapAssets } from './map-assets.ts'
import { longTextsOf } from './record-body.ts'
import { bytesOnDisk } from './space-of-account.ts'
import type { StoredRoom } from './stored-room.ts'

/**
 * About so many rows of a room tell other processes what is gone. Somebody who makes records only to delete them would
 * leave millions, which whoever opens the room has to go through: now and then all of them go, and the others read the
 * room anew.
 */
const mostGone = 10_000

/** The revision of a room that isn't whole yet: `new-rooms.ts` makes it. */
export const unfinished = 0

/** Writes exactly what differs between two versions of a room: what is the same object is the same. */
export async function saveRoom(db: Kysely<Schema>, before: StoredRoom, next: Room): Promise<StoredRoom> {
  const change = changeOf(before, next)
  if (change.snapshots.size > 0) await assertDiskSpace(db, leastForSessions)
  await saveTexts(db, next.code, change)
  return saveChange(db, before, next, change)
}

type Change = ReturnType<typeof changeOf>

export function changeOf(before: StoredRoom | undefined, next: Room) {
  return briefly(() => {
    const { value, images } = withoutImages(next.table)
    const { table, snapshots } = withoutSnapshots(deepFreeze(value))
    return { images, snapshots, ...changedCampaign(before, table, next.seats !== before?.seats) }
  })
}

/** Writes all that may be long. Nobody reads it before the room's records name it. */
export async function saveTexts(
  db: Kysely<Schema>,
  code: string,
  { images, snapshots, newTexts }: Change,
): Promise<void> {
  await saveSnapshots(db, code, snapshots)
  await storeImages(db, code, images, 0)
  const texts = Array.from(newTexts, ([hash, text]) => ({ code, hash, text }))
  await writeInTurns(db, texts, (some) =>
    db
      .insertInto('longText')
      .values(some)
      .onConflict((conflict) => conflict.doNothing())
      .execute(),
  )
}

/**
 * What the map tells of a fight that the room can't tell by itself: which one the DM keeps from the players, from its
 * preparation on, and whether one goes on that isn't kept in the room. Of those that are, `isFighting` knows it: the map
 * shows them long after.
 */
async function fightOnMap(
  db: Kysely<Schema>,
  { code, table }: Room,
): Promise<Pick<StoredRoom, 'encounterActive' | 'hiddenEncounterId'>> {
  const combat = table.journal.world?.combat
  if (combat?.showPlayers === false) return { encounterActive: 0, hiddenEncounterId: combat.encounterId }
  const nothing = { encounterActive: 0, hiddenEncounterId: '' } as const
  if (combat?.phase !== 'active') return nothing
  const kept = db.selectFrom('encounter').select('id').where('id', '=', combat.encounterId).where('code', '=', code)
  return (await kept.executeTakeFirst()) ? nothing : { ...nothing, encounterActive: 1 }
}

/** Writes everything else, when the texts are there. */
export async function saveChange(
  db: Kysely<Schema>,
  before: StoredRoom | undefined,
  next: Room,
  { snapshots, campaign, rows, dropsTexts }: Change,
): Promise<StoredRoom> {
  const fight = await fightOnMap(db, next)
  const forgetsGone = Boolean(before) && Math.random() < rows.filter(({ body }) => body === '').length / mostGone
  const cleaned = forgetsGone && { cleanedAt: next.revision }
  const closing = next.closed && !before?.closed && { closedBytes: await bytesOnDisk(db, next.code) }
  const room: StoredRoom = { ...next, ...campaign, ...fight, ...cleaned, ...closing }
  if (before) await keepSheets(db, before, room)
  const { seats, drafts, table, stores, texts, ...row } = room
  const { code, revision } = row
  const written = db.updateTable('room').set(row).where('code', '=', code)
  if (before) await written.execute()
  else await written.where('revision', '=', unfinished).returning('code').executeTakeFirstOrThrow()

  for (const seat of seats) {
    if (before?.seats.includes(seat)) continue
    const insert = db.insertInto('seat').values(seat)
    await insert.onConflict((conflict) => conflict.column('id').doUpdateSet(seat)).execute()
  }
  for (const [seatId, commands] of drafts) {
    if (before?.drafts.get(seatId) === commands) continue
    const draft = { code, revision, commands: JSON.stringify(commands) }
    const insert = db.insertInto('seatDraft').values({ seatId, ...draft })
    await insert.onConflict((conflict) => conflict.column('seatId').doUpdateSet(draft)).execute()
  }
  const change = { before: before?.table, after: table, archives: [...snapshots.values()] }
  await noteImages(db, code, change)
  await noteMapAssets(db, code, change)
  const now = Date.now()
  for (const some of inParts(rows)) {
    const records = some.map((record) => ({ code, revision, ...record, goneSince: record.body === '' ? now : 0 }))
    const insert = db.insertInto('campaignRecord').values(records)
    await insert
      .onConflict((conflict) =>
        conflict.columns(['code', 'store', 'id']).doUpdateSet((value) => ({
          revision: value.ref('excluded.revision'),
          body: value.ref('excluded.body'),
          goneSince: value.ref('excluded.goneSince'),
        })),
      )
      .execute()
  }
  if (forgetsGone) await db.deleteFrom('campaignRecord').where('code', '=', code).where('goneSince', '>', 0).execute()
  return dropsTexts || (before && room.cleanedAt > before.revision) ? cleanRoom(db, room) : room
}

/** Takes the long texts that nothing in a campaign names any longer out of memory and the database. */
async function cleanRoom(db: Kysely<Schema>, room: StoredRoom): Promise<StoredRoom> {
  const { code, stores } = room
  const named = new Set(allRecords(stores).flatMap((record) => longTextsOf(record).map(([hash]) => hash)))
  const texts = new Map([...room.texts].filter(([hash]) => named.has(hash)))
  const unused = [...room.texts.keys()].filter((hash) => !named.has(hash))
  if (unused.length > 0) await db.deleteFrom('longText').where('code', '=', code).where('hash', 'in', unused).execute()
  return { ...room, texts }
}
