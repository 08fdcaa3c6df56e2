import type { resumeInput } from '#contract/accounts/account-inputs.ts'
import type { ResumedSeat } from '#contract/accounts/account-operations.ts'
import { must } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import { type Account, assertStillSignedIn } from '../accounts/read-account.ts'
import { refuseClosed, seatIn } from './admit-seat.ts'
import { seatToken } from './credentials.ts'
import { assertMayHost, lockAccount, saveMembership } from './memberships.ts'
import type { Seat } from './room.ts'
import type { RoomService } from './room-service.ts'

/** Gives an account's seat to another device: with the same secret, so that both know each other's unsent work. */
export async function resumeSeat(
  service: RoomService,
  account: Account,
  { code, reopen, revision }: z.output<typeof resumeInput>,
): Promise<ResumedSeat> {
  const { db, hash } = service
  const seat = await db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .selectAll('seat')
    .select(['room.closed', 'room.campaignName'])
    .where('seat.code', '=', code)
    .where('seat.userId', '=', account.id)
    .where('seat.status', '=', 'seated')
    .executeTakeFirst()
  must(seat, 'This membership has changed. Refresh your account library.')
  await assertStillSignedIn(db, account)
  if (seat.closed) {
    if (!reopen || seat.role !== 'dm') refuseClosed()
    await reopenRoom(service, account, seat, revision)
  }
  const name = (await saveMembership(db, { userId: account.id, code })) || seat.campaignName
  return { userId: account.id, code, token: seatToken(hash, seat), seatId: seat.id, name }
}

/** Opens a closed room again: only for looking, and with nobody but its DM. */
async function reopenRoom(
  { rooms }: RoomService,
  account: Account,
  dm: Seat,
  revision: number | undefined,
): Promise<void> {
  await rooms.change(dm.code, async (room, transaction) => {
    if (!room.closed) return room
    // It may have closed in the turn of a player, who has no seat any more.
    const open = { ...room, closed: 0 as const, viewOnly: 1 as const, turnSeatId: dm.id, interruptedSeatId: '' }
    seatIn(open, dm)
    must(revision === room.revision, 'This campaign was changed on another device. Refresh your account library.')
    await lockAccount(transaction, account.id)
    await assertMayHost(transaction, account)
    return open
  })
}
