import { joinReadMarks, type ReadMarks } from '#contract/rooms/read-marks.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { admitSeat } from './admit-seat.ts'
import type { RoomService } from './room-service.ts'

/** Hundreds of conversations have room in it. */
const longest = 50_000

/** Tells how far a seat has read the chat on all of its devices, this one with it. */
export async function shareReadMarks(
  service: RoomService,
  { marks: here, ...credential }: RoomInput<'readMarks'>,
): Promise<ReadMarks> {
  const { db } = service
  const { id: seatId, code } = await admitSeat(service, credential)
  const stored = await db.selectFrom('readMarks').select('marks').where('seatId', '=', seatId).executeTakeFirst()
  const joined = joinReadMarks(stored ? JSON.parse(stored.marks) : {}, here)
  const marks = JSON.stringify(joined)
  // Two devices may ask at the same moment: whatever one of them read is sent again while the other lacks it.
  if (marks !== stored?.marks && marks.length <= longest)
    await db
      .insertInto('readMarks')
      .values({ seatId, code, marks })
      .onConflict((conflict) => conflict.column('seatId').doUpdateSet({ marks }))
      .execute()
  return joined
}
