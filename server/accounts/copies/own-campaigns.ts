import { Readable } from 'node:stream'
import type { Transaction } from 'kysely'
import { must, refuse } from '#model/base/refusal.ts'
import { assertDiskSpace } from '../../database/disk-space.ts'
import type { Schema } from '../../database/schema.ts'
import { HeldBytes } from '../../held-bytes.ts'
import { HttpRefusal } from '../../http-refusal.ts'
import type { Room } from '../../rooms/room.ts'
import type { RoomService } from '../../rooms/room-service.ts'
import type { AccountService } from '../account-service.ts'
import { completeCopy, discardCopy, readCopies } from './kept-copies.ts'
import { lockedPlayMark } from './room-recovery.ts'
import { runJob } from './run-job.ts'

type Service = Pick<AccountService, 'db' | 'settings'>

/** The seat from which an account runs a campaign, open or closed. */
async function dmSeat({ db }: Pick<Service, 'db'>, userId: string, code: string) {
  return db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .select(['seat.id', 'room.revision'])
    .where('seat.code', '=', code)
    .where('seat.userId', '=', userId)
    .where('seat.role', '=', 'dm')
    .where('seat.status', '=', 'seated')
    .executeTakeFirst()
}

/** Campaigns that aren't there, and those that others run, get the same answer. */
const notRun = 'This campaign is no longer in your library. Refresh the page.'

/** The files that wait on the disk until a device has taken them. */
const exported = new HeldBytes(4_000_000_000)

/** A campaign that the account runs, as a complete backup for a device. */
export async function exportCampaign(
  service: Service,
  userId: string,
  code: string,
): Promise<ReadableStream<Uint8Array<ArrayBuffer>>> {
  const seat = (await dmSeat(service, userId, code)) ?? refuse(notRun)
  // The file most likely lies on the same disk.
  await assertDiskSpace(service.db)
  const file = await runJob(service.settings.databaseUrl, userId, 'exportRoom', { code, seatId: seat.id })
  const stream = file.createReadStream({ start: 0 })
  const held = exported.hold(userId, () => stream.destroy())
  stream.once('close', held.end)
  try {
    held.resize((await file.stat()).size)
  } catch (error) {
    stream.destroy()
    throw error
  }
  return Readable.toWeb(stream) as ReadableStream<Uint8Array<ArrayBuffer>>
}

interface Deletion {
  code: string
  confirm: string
  revision: number
  replace?: string | undefined
}

/** Deletes a campaign for everybody. Its account keeps a copy, of which it can make a room again. */
export async function deleteCampaign(
  { db, settings }: Service,
  { rooms }: RoomService,
  userId: string,
  { code, confirm, revision, replace }: Deletion,
): Promise<void> {
  const campaignKey = `room:${code}`
  const seat = await dmSeat({ db }, userId, code)
  if (!seat) {
    const left = (await readCopies(db, userId)).find(
      (copy) => copy.shared_recovery && copy.campaign_key === campaignKey,
    )
    refuse(left ? `This campaign is deleted already. Its copy “${left.name}” is in Cloud backups.` : notRun)
  }
  must(confirm === code, `Type ${code} exactly to delete.`)
  if (seat.revision !== revision) refuseChanged()
  const copy = { userId, campaignKey, replace }
  const job = { ...copy, code, seatId: seat.id }
  const { id, media, playMark } = await runJob(settings.databaseUrl, userId, 'copyRoom', job)
  try {
    await rooms.change(code, async (room, transaction) => {
      // The copy is of this very state.
      if (room.revision !== revision) refuseChanged()
      // This locks the account: from here on, it makes no new encounters.
      await completeCopy(transaction, id, { ...copy, media })
      if ((await lockedPlayMark(transaction, code)) !== playMark) refuseChanged()
      return deletedRoom(transaction, room)
    })
  } catch (error) {
    await discardCopy(db, id)
    throw error
  }
}

function refuseChanged(): never {
  throw new HttpRefusal(
    409,
    'This campaign was changed elsewhere. Refresh your account library, then delete it again; nothing was changed.',
  )
}

/** The room closed for good: in nobody's library and with nobody's seat, cleaning up takes it away. */
async function deletedRoom(transaction: Transaction<Schema>, room: Room): Promise<Room> {
  await transaction.deleteFrom('membership').where('code', '=', room.code).execute()
  return {
    ...room,
    closed: 1,
    viewOnly: 1,
    playSession: '',
    drafts: new Map(Array.from(room.drafts.keys(), (seatId) => [seatId, []])),
    seats: room.seats.map((seat) => ({ ...seat, status: 'ended', invited: 0, userId: null })),
  }
}
