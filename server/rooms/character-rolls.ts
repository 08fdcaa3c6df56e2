import { randomInt } from 'node:crypto'
import type { Kysely, Transaction } from 'kysely'
import { type RollPolicy, viewOnlyText } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterRoll, RollLogPage, RollRequest } from '#model/records/characters/character-roll.ts'
import { firstOfEach } from '#model/records/lists/stored-list.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { rollForCharacter, rollsOf } from '#model/rules/characters/character-rolls.ts'
import { controlledCharacter } from '#model/rules/characters/save-character.ts'
import { isCharacterVisible, isNpcCharacter } from '#model/rules/party/character-placement.ts'
import { companionsInSecret } from '#model/rules/party/secret-people.ts'
import { forgetOldest } from '../database/growth.ts'
import { inParts } from '../database/in-parts.ts'
import type { Schema } from '../database/schema.ts'
import { admitSeat, refuseClosed, roomOf } from './admit-seat.ts'
import type { Room, Seat } from './room.ts'
import { readLog, readRoll, rollersFor } from './roll-log.ts'
import type { RoomService } from './room-service.ts'
import { actorOf } from './seats.ts'

/** Whether totals of dice on the table count like the server's own. */
export function rollPolicy({ manualRolls }: Pick<Room, 'manualRolls'>): RollPolicy {
  return { manualAllowed: manualRolls === 1 }
}

const secretly = { secret: true } as const

export const random32 = () => randomInt(2 ** 32)

/** Rolls for one of the seat's characters, or tells what was rolled for it. The same request gets the same roll. */
export async function rollCampaignCharacter(
  service: RoomService,
  input: RoomInput<'roll'>,
): Promise<CharacterRoll | RollLogPage | RollPolicy> {
  const { room, seat } = await roomOf(service, await admitSeat(service, input))
  if ('requestKey' in input)
    return (await rollBefore(service.db, seat, input.purseId, input.requestKey)) ?? rollAnew(service, room, seat, input)
  const { purseId } = input
  if (purseId !== undefined) controlledCharacter(room.table, actorOf(room, seat), purseId)
  if (!('log' in input)) return rollPolicy(room)
  const rollers = purseId === undefined ? rollersFor(room, seat) : [purseId]
  return readLog(service.db, seat, { rollers, before: input.before })
}

async function rollBefore(
  db: Kysely<Schema>,
  { id: seatId, code }: Seat,
  purseId: string,
  requestKey: string,
): Promise<CharacterRoll | undefined> {
  const row = await db
    .selectFrom('characterRoll')
    .select(['roll', 'seq'])
    .where('code', '=', code)
    .where('purseId', '=', purseId)
    .where('seatId', '=', seatId)
    .where('requestKey', '=', requestKey)
    .executeTakeFirst()
  return row && readRoll(row)
}

function rollAnew(
  { db }: RoomService,
  room: Room,
  seat: Seat,
  request: RollRequest & { purseId: string },
): Promise<CharacterRoll> {
  const { purseId, requestKey } = request
  must(!room.viewOnly || seat.role === 'dm', viewOnlyText)
  const purse = controlledCharacter(room.table, actorOf(room, seat), purseId)
  const sheet = characterSheetView(purse, room.table.holdings, importedSheetOf(room.table, purseId))
  const roller = { purse, sheet, actor: seat.name, source: 'server', ...rollPolicy(room), random: random32 } as const
  const among = companionsInSecret(room.table, purseId)
  const rolled = {
    ...rollForCharacter(request, roller),
    ...(!isCharacterVisible(room.table, purse) && secretly),
    ...(among && { among }),
  }
  return db.transaction().execute(async (transaction) => {
    const count = await lockRollCount(transaction, room.code)
    // The same request may just have been answered, by another server perhaps.
    const known = await rollBefore(transaction, seat, purseId, requestKey)
    if (known) return known
    // Closed since the seat was admitted, and perhaps deleted: the copy that is left of it wouldn't have this roll.
    const { closed } = await transaction
      .selectFrom('room')
      .select('closed')
      .where('code', '=', room.code)
      .executeTakeFirstOrThrow()
    if (closed) refuseClosed()
    const at = Date.now()
    const roll = { ...rolled, seq: seqAfter(count, at), at }
    await writeRolls(transaction, seat, [roll])
    await forgetOldest(transaction, 'characterRoll', { code: room.code })
    return roll
  })
}

/** Before anybody rolled in a room. */
const firstSecond = Date.UTC(2026, 0) / 1000

/**
 * The number of a roll that follows another one. It rises with the seconds: counted one by one, rolls would tell players
 * how many there were between them that they don't see.
 */
function seqAfter(last: number, at: number): number {
  return Math.max(last + 1, Math.floor(Math.min(at, Date.now()) / 1000) - firstSecond)
}

/** The number of the room's newest roll. Until the transaction ends, nobody else adds one, on no server. */
export async function lockRollCount(transaction: Transaction<Schema>, code: string): Promise<number> {
  const { rolls } = await transaction
    .insertInto('rollCount')
    .values({ code, rolls: 0 })
    .onConflict((conflict) => conflict.column('code').doUpdateSet((value) => ({ rolls: value.ref('rollCount.rolls') })))
    .returning('rolls')
    .executeTakeFirstOrThrow()
  return rolls
}

/** Adds the room's newest rolls, which have their numbers already. */
async function writeRolls(
  transaction: Transaction<Schema>,
  { id: seatId, code }: Seat,
  rolls: readonly CharacterRoll[],
): Promise<void> {
  const rows = rolls.map(({ seq, ...roll }) => {
    const { id: requestKey, characterId: purseId } = roll
    return { code, seq, seatId, purseId, requestKey, roll: JSON.stringify(roll) }
  })
  for (const some of inParts(rows)) await transaction.insertInto('characterRoll').values(some).execute()
  const last = rolls.at(-1)
  if (last) await transaction.updateTable('rollCount').set({ rolls: last.seq }).where('code', '=', code).execute()
}

/**
 * The rolls of a campaign that comes from a device go into the room's own log. Left with the characters, they would
 * travel to everybody with each hit point.
 */
export async function moveRolls(transaction: Transaction<Schema>, dm: Seat, table: CampaignTable): Promise<void> {
  const rolls = table.purses.flatMap((purse) =>
    firstOfEach(rollsOf(purse), 'id').map((roll) => ({
      ...roll,
      characterId: purse.id,
      // Nobody told the DM there that players would read what NPCs roll.
      ...((isNpcCharacter(table, purse) || !isCharacterVisible(table, purse)) && secretly),
    })),
  )
  await addRolls(transaction, dm, rolls)
}

/** Begins a new room's log with what was rolled elsewhere. */
export async function addRolls(
  transaction: Transaction<Schema>,
  dm: Seat,
  rolls: readonly CharacterRoll[],
): Promise<void> {
  if (rolls.length === 0) return
  await lockRollCount(transaction, dm.code)
  let last = 0
  const inOrder = rolls.toSorted((a, b) => a.at - b.at || a.seq - b.seq)
  await writeRolls(
    transaction,
    dm,
    inOrder.map((roll) => ({ ...roll, seq: (last = seqAfter(last, roll.at)) })),
  )
}
