/*
 * Opens Test campaigns and resets them, and answers both with the DM's seat. Either way the table
 * comes from `testTable`: opening stores the setup as JSON with the room, and a reset reads it
 * back, so it needs no more than a code and a revision. The stored setup is also what tells such a
 * room from one that people play in.
 */
import type { Transaction } from 'kysely'
import type { testModeInput } from '#contract/accounts/account-inputs.ts'
import type { ResumedSeat } from '#contract/accounts/account-operations.ts'
import type { TestSetup } from '#model/rules/party/test-setup.ts'
import { refuse } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { simulatedCharacters } from '#model/rules/party/simulated-characters.ts'
import { completedTable } from '../campaign-work.ts'
import type { Account } from '../accounts/read-account.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { seatIn } from './admit-seat.ts'
import { createRoom } from './create-room.ts'
import { seatToken } from './credentials.ts'
import type { RoomService } from './room-service.ts'

const campaignName = 'Test campaign'

/** Opens a room in which the site's owner tries things out, or lets one begin again; answers with the DM's seat there. */
export async function changeTestMode(
  service: RoomService,
  account: Account,
  input: z.output<typeof testModeInput>,
): Promise<ResumedSeat> {
  if (input.action === 'reset') return resetTestRoom(service, account, input)
  const { action: _, ...setup } = input
  const room = { name: 'Dungeon master', table: testTable(setup), campaignName, live: true }
  const { code, token, seatId, userId } = await createRoom(service, account, room, JSON.stringify(setup))
  return { userId, code, token, seatId, name: campaignName }
}

/**
 * The same setup has to give the same table, down to the ids of the purses: seats that stay
 * through a reset refer to them.
 */
function testTable(setup: TestSetup): CampaignTable {
  return completedTable({ purses: simulatedCharacters(setup), holdings: [], shops: [], stock: [], ledger: [] })
}

async function resetTestRoom(
  { db, rooms, hash }: RoomService,
  { id: userId }: Account,
  { code, revision }: { code: string; revision: number },
): Promise<ResumedSeat> {
  // One refusal covers a room that is gone, one where the account isn't the DM, and one without a
  // test setup.
  const dm =
    (await db
      .selectFrom('seat')
      .innerJoin('room', 'room.code', 'seat.code')
      .selectAll('seat')
      .where('seat.code', '=', code)
      .where('seat.userId', '=', userId)
      .where('seat.role', '=', 'dm')
      .where('room.testSetup', '!=', '')
      .executeTakeFirst()) ?? refuse('This Test campaign is no longer there. Nothing was changed.')
  await rooms.change(code, async (room, transaction) => {
    // The seat was read before the change began, so it is looked up again in the room as the
    // change finds it.
    seatIn(room, dm)
    // This comes before anything is deleted. Asked for at revision 7, a reset of a room that is at
    // 8 is refused and leaves it whole.
    if (room.revision !== revision)
      throw new HttpRefusal(
        409,
        'This Test campaign was changed elsewhere meanwhile, so it was not reset. Look at what is new, then try again.',
      )
    await forgetPlay(transaction, code)
    // What isn't named here stays, such as the seats and whose turn it is. Each seat gets an empty
    // draft, or commands staged for the old campaign would be waiting in the new one.
    return {
      ...room,
      table: testTable(JSON.parse(room.testSetup) as TestSetup),
      drafts: new Map(room.seats.map(({ id }) => [id, []])),
      playedSince: 0,
      cleanedAt: revision + 1,
    }
  })
  return { userId, code, token: seatToken(hash, dm), seatId: dm.id, name: campaignName }
}

/**
 * What a room keeps beside its campaign. Receipts stay: a device that was away must not do its work again in the new
 * campaign.
 */
async function forgetPlay(transaction: Transaction<Schema>, code: string): Promise<void> {
  for (const table of ['encounter', 'characterRoll', 'endedSession'] as const)
    await transaction.deleteFrom(table).where('code', '=', code).execute()
  // The ended sessions that named these are gone.
  for (const table of ['roomImage', 'mapAsset'] as const)
    await transaction.updateTable(table).set({ archived: 0 }).where('code', '=', code).execute()
}
