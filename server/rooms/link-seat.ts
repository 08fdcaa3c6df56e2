import type { linkInput } from '#contract/accounts/account-inputs.ts'
import { must } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import type { Account } from '../accounts/read-account.ts'
import { admitSeat, seatIn } from './admit-seat.ts'
import { assertWelcome } from './join-room.ts'
import { saveMembership } from './memberships.ts'
import type { RoomService } from './room-service.ts'
import { seated, withSeat } from './seats.ts'

/** Ties a seat to the account of whoever plays it, who then finds the room in the library. */
export async function linkSeat(
  service: RoomService,
  { id: userId }: Pick<Account, 'id'>,
  { name, ...credential }: z.output<typeof linkInput>,
): Promise<void> {
  const caller = await admitSeat(service, credential)
  const { code } = caller
  const { role, campaignName } = await service.db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .select(['seat.role', 'room.campaignName'])
    .where('seat.id', '=', caller.id)
    .where('seat.code', '=', code)
    .executeTakeFirstOrThrow()
  // The room hears by itself what its DM calls the campaign: a name of today would hide tomorrow's.
  const membership = { userId, code, name: role === 'dm' || name === campaignName ? '' : name }
  if (caller.userId === userId) {
    await saveMembership(service.db, membership)
    return
  }
  await service.rooms.change(code, async (room, transaction) => {
    const seat = seatIn(room, caller)
    assertWelcome(room, userId)
    must(!seat.userId, 'This seat belongs to another account.')
    must(!seated(room).some((other) => other.userId === userId), 'Your account has another seat in this room.')
    await saveMembership(transaction, membership)
    return withSeat(room, { ...seat, userId })
  })
}
