import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'
import { gunzip } from 'node:zlib'
import type { Transaction } from 'kysely'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must, refuse } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Schema } from '../database/schema.ts'
import { FewAtATime } from '../few-at-a-time.ts'
import { assertShort } from '../thread-time.ts'
import { admitSeat, type Caller, roomOf, seatIn } from './admit-seat.ts'
import { campaignIn, lacksText, withArrived, withoutAwaited, withoutUnreadable } from './archives.ts'
import type { Room } from './room.ts'
import type { RoomService } from './room-service.ts'
import { assertDm } from './seats.ts'
import { timesCopied, withPacked } from './store/ended-sessions.ts'
import { assertSpaceInAccount } from './store/space-of-account.ts'
import { saveArchivedImages, withoutImages } from './store/room-images.ts'

/*
 * A campaign goes online without its ended sessions. Each is as large as the campaign itself, and years of play leave
 * hundreds: the device sends them afterwards, while people play already.
 */

/** A few bytes may stand for gigabytes. */
const mostUnpacked = 64_000_000

/** Without pictures. A shared campaign has 4 MB, and one that was only on a device may have been larger. */
const longestText = 16_000_000

/** One at a time, with as long a pause: what is packed tightly costs its sender nothing and takes long to read. */
const turns = new FewAtATime(1)

const damaged = 'This archived session arrived damaged. It stays on the device that has it.'

/** Takes in an ended session. One that the room has already, or that the DM removed meanwhile, changes nothing. */
export async function receiveSession(
  service: RoomService,
  { report, packed, ...credential }: RoomInput<'session'>,
): Promise<{ kept: boolean }> {
  const caller = await admitSeat(service, credential)
  const { room, seat } = await roomOf(service, caller)
  assertDm(seat)
  const keeps = ({ journal }: CampaignTable) => findById(journal.reports ?? [], report) !== undefined
  if (!lacksText(room.table, report)) return { kept: keeps(room.table) }
  await assertSpaceInAccount(service.db, caller.code, packed.length)
  const receive = async () => {
    const start = performance.now()
    try {
      const text = await unpack(packed)
      const campaign = campaignIn(text)
      if (!campaign) {
        await changeReports(service, caller, (table) => withoutUnreadable(table, report))
        refuse('This archived session holds no campaign that can be read. It stays on the device that has it.')
      }
      const { value, images } = withoutImages(campaign)
      const snapshot = images.size > 0 ? JSON.stringify(value) : text
      must(
        snapshot.length <= longestText,
        'This archived session is too large for a shared campaign. It stays on the device that has it.',
      )
      const arrive = async (table: CampaignTable, transaction: Transaction<Schema>) => {
        const after = withArrived(table, report, snapshot)
        if (after !== table) await saveArchivedImages(transaction, caller.code, images)
        return after
      }
      const { table: last } = await withPacked([snapshot], () => changeReports(service, caller, arrive))
      return { kept: keeps(last) }
    } finally {
      await pause(performance.now() - start)
    }
  }
  return turns.run(caller.code, receive)
}

/** Waits for no more ended sessions: the device that has them is lost, say. */
export async function giveUpSessions(service: RoomService, credential: RoomInput<'giveUp'>): Promise<null> {
  await changeReports(service, await admitSeat(service, credential), withoutAwaited)
  return null
}

function changeReports(
  { rooms }: RoomService,
  caller: Caller,
  change: (table: CampaignTable, transaction: Transaction<Schema>) => CampaignTable | Promise<CampaignTable>,
): Promise<Room> {
  return rooms.change(caller.code, async (room, transaction) => {
    assertDm(seatIn(room, caller))
    const table = await change(room.table, transaction)
    return table === room.table ? room : { ...room, table }
  })
}

async function unpack(packed: string): Promise<string> {
  const options = { maxOutputLength: mostUnpacked }
  const bytes = await promisify(gunzip)(Buffer.from(packed, 'base64'), options).catch(() => refuse(damaged))
  assertShort(timesCopied * bytes.length)
  const text = String(bytes)
  must(text.startsWith('{') && !text.includes('\0'), damaged)
  return text
}
