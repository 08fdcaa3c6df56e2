import type { Kysely } from 'kysely'
import type { RollNews } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import type { CharacterRoll, RollLogPage } from '#model/records/characters/character-roll.ts'
import { rollPageLength } from '#model/rules/characters/character-rolls.ts'
import { isCharacterVisible } from '#model/rules/party/character-placement.ts'
import type { Schema } from '../database/schema.ts'
import { admitSeat, type Caller, seatIn } from './admit-seat.ts'
import type { Room, Seat } from './room.ts'
import { viewOf } from './seat-view.ts'
import type { RoomService } from './room-service.ts'
import { pursesOf } from './seats.ts'

/** Whose rolls a seat may see: of those whom it knows by name. Undefined: everybody's, those included who are gone. */
export function rollersFor(room: Room, seat: Seat): string[] | undefined {
  if (seat.role === 'dm') return undefined
  const own = pursesOf(room, seat)
  const known = viewOf(room, seat).purses.filter(({ id }) => !own.includes(id))
  return [...own, ...known.filter((purse) => isCharacterVisible(room.table, purse)).map(({ id }) => id)]
}

type Reader = Pick<Seat, 'code' | 'role' | 'purseId'>

/** What players weren't told when it was rolled stays so, whoever shows up since. */
function rollsOf(db: Kysely<Schema>, { code, role, purseId }: Reader, rollers: readonly string[] | undefined) {
  const all = db.selectFrom('characterRoll').where('code', '=', code)
  const rolls = rollers ? all.where('purseId', 'in', rollers) : all
  if (role === 'dm') return rolls
  // No label looks like this: its quotation marks are escaped.
  return rolls
    .where('roll', 'not like', '%"secret":true%')
    .where((of) =>
      of.or([of('roll', 'not like', '%"among":[%'), of('roll', 'like', `%"among":[%${JSON.stringify(purseId)}%`)]),
    )
}

async function rollsSeenBy({ db, rooms }: RoomService, caller: Caller) {
  const room = await rooms.read(caller.code, caller.revision)
  const seat = seatIn(room, caller)
  return rollsOf(db, seat, rollersFor(room, seat))
}

interface LogPage {
  rollers: readonly string[] | undefined
  before: number | undefined
}

/** A page of a log, the newest roll first. */
export async function readLog(db: Kysely<Schema>, reader: Reader, { before, rollers }: LogPage): Promise<RollLogPage> {
  const rolls = rollsOf(db, reader, rollers)
  const rows = await (before === undefined ? rolls : rolls.where('seq', '<', before))
    .select(['roll', 'seq'])
    .orderBy('seq', 'desc')
    .limit(rollPageLength + 1)
    .execute()
  return { rolls: rows.slice(0, rollPageLength).map(readRoll), more: rows.length > rollPageLength }
}

export function readRoll({ roll, seq }: { roll: string; seq: number }): CharacterRoll {
  return { ...(JSON.parse(roll) as Omit<CharacterRoll, 'seq'>), seq }
}

/** How many seats a process remembers the newest roll of. */
const mostSeats = 10_000

/**
 * The number of the newest roll that a seat may see. Every poll asks for it, so it is worked out again only when somebody
 * rolled or the campaign changed.
 */
export async function newestRoll(service: RoomService, caller: Caller): Promise<number> {
  const { id, revision } = caller
  const count = caller.rolls ?? 0
  if (count === 0) return 0
  const { newestRolls } = service
  const known = newestRolls.get(id)
  if (known?.count === count && known.revision === revision) return known.seq
  const seen = await rollsSeenBy(service, caller)
  const newest = await seen.select('seq').orderBy('seq', 'desc').limit(1).executeTakeFirst()
  const seq = newest?.seq ?? 0
  if (newestRolls.size >= mostSeats) newestRolls.clear()
  newestRolls.set(id, { count, revision, seq })
  return seq
}

/** What was rolled since a certain roll, for a device that shows the dice. */
export async function readNewRolls(service: RoomService, input: RoomInput<'rolls'>): Promise<RollNews> {
  const caller = await admitSeat(service, input)
  const seen = await rollsSeenBy(service, caller)
  const rows = await seen
    .select(['roll', 'seq'])
    .where('seq', '>', input.after)
    .orderBy('seq', 'desc')
    .limit(rollPageLength)
    .execute()
  return {
    rollSeq: rows[0]?.seq ?? (await newestRoll(service, caller)),
    rolls: rows.toReversed().map((row) => ({ roll: readRoll(row) })),
    now: Date.now(),
  }
}
