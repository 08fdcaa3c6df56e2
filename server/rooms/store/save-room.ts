import type { Kysely } from 'kysely'
import { deepFreeze } from '#model/base/frozen.ts'
import { inParts } from '../../database/in-parts.ts'
import type { Schema } from '../../database/schema.ts'
import { briefly } from '../../thread-time.ts'
import { keepSheets } from '../assigned-sheets.ts'
import type { Room } from '../room.ts'
import { changedCampaign } from './changed-campaign.ts'
import { cleanRoom } from './clean-room.ts'
import { saveSnapshots, withoutSnapshots } from './ended-sessions.ts'
import { saveImages, withoutImages } from './room-images.ts'
import { noteMapAssets } from './map-assets.ts'
import type { StoredRoom } from './stored-room.ts'

/**
 * About so many rows of a room tell other processes what is gone. Somebody who makes records only to delete them would
 * leave millions, which whoever opens the room has to go through: now and then all of them go, and the others read the
 * room anew.
 */
const mostGone = 10_000

/** Writes exactly what differs between two versions of a room: what is the same object is the same. */
export async function saveRoom(db: Kysely<Schema>, before: StoredRoom | undefined, next: Room): Promise<StoredRoom> {
  const { images, snapshots, campaign, rows, newTexts, dropsTexts } = briefly(() => {
    const { value, images: found } = withoutImages(next.table)
    const { table: present, snapshots: taken } = withoutSnapshots(deepFreeze(value))
    return { images: found, snapshots: taken, ...changedCampaign(before, present) }
  })
  const encounterActive = next.table.journal.world?.combat?.phase === 'active' ? 1 : 0
  const forgetsGone = Boolean(before) && Math.random() < rows.filter(({ body }) => body === '').length / mostGone
  const cleaned = forgetsGone && { cleanedAt: next.revision }
  const room: StoredRoom = { ...next, ...campaign, encounterActive, ...cleaned }
  if (before) await keepSheets(db, before, room)
  const { seats, drafts, table, stores, texts, ...row } = room
  const { code, revision } = row
  if (before) await db.updateTable('room').set(row).where('code', '=', code).execute()
  else await db.insertInto('room').values(row).execute()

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
  await saveSnapshots(db, code, snapshots)
  const change = { before: before?.table, after: table, archives: [...snapshots.values()] }
  await saveImages(db, code, { ...change, images })
  await noteMapAssets(db, code, change)
  for (const [hash, text] of newTexts) {
    const insert = db.insertInto('longText').values({ code, hash, text })
    await insert.onConflict((conflict) => conflict.doNothing()).execute()
  }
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
  return dropsTexts || room.cleanedAt === revision ? cleanRoom(db, room) : room
}
