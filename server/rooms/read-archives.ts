import { setImmediate } from 'node:timers/promises'
import { deepFreeze } from '#model/base/frozen.ts'
import { type SoughtLines, unreadSessions } from '#model/commands/money/recorded-lines.ts'
import { commandDefinition } from '#model/engine/vocabulary.ts'
import { findQuestReceipt } from '#model/rules/quests/quest-receipt.ts'
import { unreadTallies } from '#model/rules/treasure/fairness/loot-tally.ts'
import { learnLines, tallyKeptElsewhere } from '../campaign-work.ts'
import { briefly } from '../thread-time.ts'
import { assertArrived } from './archives.ts'
import { type Caller, seatIn } from './admit-seat.ts'
import type { SentCommand } from './receipts.ts'
import type { Room } from './room.ts'
import type { RoomService } from './room-service.ts'
import { readSnapshot } from './store/ended-sessions.ts'

/*
 * A room has its ended sessions in the database. What a command asks of them is read before it holds up the room, one
 * after the other: all other rooms have their turn after each.
 */

/** Learns what the ended sessions came to. */
export async function readArchives({ db, rooms }: RoomService, caller: Caller): Promise<void> {
  const room = await rooms.read(caller.code, caller.revision)
  if (seatIn(room, caller).role !== 'dm') return
  assertArrived(room.table)
  for (const report of unreadTallies(room.table)) {
    tallyKeptElsewhere(report, await readSnapshot(db, room.code, report))
    await setImmediate()
  }
}

/** Learns what the ended sessions say of movements that are to be taken back. */
export async function readLines({ db, rooms }: RoomService, caller: Caller, commands: readonly SentCommand[]) {
  const room = await rooms.read(caller.code, caller.revision)
  if (seatIn(room, caller).role !== 'dm') return
  const all = soughtLines(room, commands)
  if (all.length === 0) return
  // Each session is read once for all commands.
  const sought = { ids: all.flatMap(({ ids }) => ids), since: Math.min(...all.map(({ since }) => since)) }
  assertArrived(room.table, sought.since)
  for (const report of unreadSessions(room.table, sought)) {
    learnLines(report, await readSnapshot(db, room.code, report), sought)
    await setImmediate()
  }
}

export function hasUnreadLines(room: Room, commands: readonly SentCommand[]): boolean {
  return soughtLines(room, commands).some((sought) => unreadSessions(room.table, sought).length > 0)
}

function soughtLines({ table }: Room, commands: readonly SentCommand[]): SoughtLines[] {
  const finders = commands.flatMap(({ command }) => {
    const finds = commandDefinition(command)?.findsLines
    return finds ? () => finds(command, table) : []
  })
  return finders.length > 0 ? briefly(() => finders.map((find) => find())) : []
}

/** By its id, the text of an ended session. */
type Snapshots = ReadonlyMap<string, string>

/** Finds the ended sessions with receipts that are to be shown with a quest from now on. */
export async function findLinkedSessions(
  { db, rooms }: RoomService,
  caller: Caller,
  commands: readonly SentCommand[],
): Promise<Snapshots> {
  const found = new Map<string, string>()
  const links = commands.flatMap(({ command }) => (command.kind === 'quest-link-reward' ? command.link : []))
  if (links.length === 0) return found
  const room = await rooms.read(caller.code, caller.revision)
  const missing = links.filter((link) => findQuestReceipt(room.table, link).length === 0)
  if (missing.length === 0 || seatIn(room, caller).role !== 'dm') return found
  for (const report of room.table.journal.reports ?? []) {
    const snapshot = await readSnapshot(db, room.code, report)
    if (missing.some(({ id }) => snapshot.includes(JSON.stringify(id)))) found.set(report.id, snapshot)
    await setImmediate()
  }
  if (found.size === 0) assertArrived(room.table)
  return found
}

/** The room with these sessions whole: when it is saved, their texts go and what quests show of them stays. */
export function withSessions(room: Room, snapshots: Snapshots): Room {
  if (snapshots.size === 0) return room
  const { journal } = room.table
  const reports = journal.reports?.map((report) => {
    const snapshot = snapshots.get(report.id)
    return snapshot === undefined ? report : { ...report, snapshot }
  })
  return { ...room, table: deepFreeze({ ...room.table, journal: { ...journal, reports } }) }
}
