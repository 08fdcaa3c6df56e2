import type { Kysely, Transaction } from 'kysely'
import type { EncountersAnswer } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { joinEncounters, type RoomEncounter } from '#model/rules/encounters/room-encounter.ts'
import type { Schema } from '../database/schema.ts'
import { admitSeat, roomOf } from './admit-seat.ts'
import type { RoomService } from './room-service.ts'
import { assertDm } from './seats.ts'

type Input = RoomInput<'encounters'>

/** So much text of encounters goes into one answer, and so many rolls. */
const [mostAtOnce, mostRolls] = [2_000_000, 5000]

/** The encounters of a room for its DM's copies of the campaign, a part at a time: no table has them. */
export async function readRoomEncounters(
  service: RoomService,
  { after, ...credential }: Input,
): Promise<EncountersAnswer> {
  const { room, seat } = await roomOf(service, await admitSeat(service, credential))
  assertDm(seat)
  const { code, revision } = room
  const encounters: RoomEncounter[] = []
  let length = 0
  let next = after
  while (length < mostAtOnce) {
    const found = await nextEncounter(service.db, code, next)
    if (!found) {
      next = undefined
      break
    }
    encounters.push(found.encounter)
    length += found.length
    next = found.next
  }
  return { revision, encounters, ...(next && { next }) }
}

/** An encounter with its rolls, or with those that follow the ones that an earlier answer had. */
async function nextEncounter(db: Kysely<Schema>, code: string, after: Input['after']) {
  const { id: last = '', seq } = after ?? {}
  const found = await db
    .selectFrom('encounter')
    .selectAll()
    .where('code', '=', code)
    .where('id', seq === undefined ? '>' : '>=', last)
    .orderBy('id')
    .limit(1)
    .executeTakeFirst()
  if (!found) return undefined
  const { userId: _, code: __, award, body, ...encounter } = found
  const { id } = encounter
  const rolls = await db
    .selectFrom('encounterRoll')
    .select(['seq', 'requestKey', 'roll'])
    .where('encounterId', '=', id)
    .where('seq', '>', id === last ? (seq ?? 0) : 0)
    .orderBy('seq')
    .limit(mostRolls)
    .execute()
  return {
    encounter: {
      ...encounter,
      award: award === '' ? null : (JSON.parse(award) as unknown),
      body: JSON.parse(body) as unknown,
      rolls: rolls.map(({ roll, ...rest }) => ({ ...rest, roll: JSON.parse(roll) as Record<string, unknown> })),
    },
    length: rolls.reduce((sum, { roll }) => sum + roll.length, body.length),
    next: rolls.length === mostRolls ? { id, seq: rolls.at(-1)?.seq } : { id },
  }
}

/** All of them, for copies that the server makes. */
export async function readAllEncounters(db: Kysely<Schema>, code: string): Promise<RoomEncounter[]> {
  const parts: RoomEncounter[] = []
  let next: Input['after']
  do {
    const found = await nextEncounter(db, code, next)
    if (found) parts.push(found.encounter)
    next = found?.next
  } while (next)
  return joinEncounters(parts)
}

/** Gives a new room encounters that were played elsewhere, under the ids that they have there. */
export async function writeEncounters(
  transaction: Transaction<Schema>,
  code: string,
  encounters: readonly RoomEncounter[],
): Promise<void> {
  for (const { award, body, rolls, ...encounter } of encounters) {
    const texts = { award: award === null ? '' : JSON.stringify(award), body: JSON.stringify(body) }
    await transaction
      .insertInto('encounter')
      .values({ ...encounter, userId: null, code, ...texts })
      .execute()
    for (const { roll, ...rest } of rolls)
      await transaction
        .insertInto('encounterRoll')
        .values({ ...rest, encounterId: encounter.id, roll: JSON.stringify(roll) })
        .execute()
  }
}
