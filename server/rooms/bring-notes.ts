import type { Transaction } from 'kysely'
import { isFreshId } from '#model/base/derived-id.ts'
import { notesElsewhere } from '#contract/rooms/room-answers.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { plainText } from '#model/base/search.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { withTalkFrom } from '#model/rules/journal/keep-talk.ts'
import { mostPlayerShare, playerShareBytes } from '#model/rules/journal/player-share.ts'
import { firstThatFit } from '../database/growth.ts'
import type { Schema } from '../database/schema.ts'
import { withReader, withSeatFrom } from './archives.ts'
import type { Room, Seat } from './room.ts'
import { seated } from './seats.ts'

/** Months later, hardly anybody knows whether they were “Zoë” or “zoe”. */
export const isCalled = (seat: Seat, name: string) => plainText(seat.name) === plainText(name)

/** What tells the seats that somebody had: an account does, and for a guest the secrets that the browser shows. */
export interface SeatProof {
  shown: readonly string[]
  isOwn: (seat: Seat) => boolean
  /** What the player wants with notes that were written under another DM. */
  notes?: 'ask' | 'bring' | 'leave' | undefined
}

/**
 * A room that is made anew, or by the next DM, has its campaign from a DM's device, which never gets what players write for
 * themselves alone. So whoever takes a seat brings along what they wrote in the campaign's other rooms, also in one that
 * still runs, and whomever they played there: an account by itself, and a guest with the secrets of the seats there. Where
 * that room goes on beside this one, they are two groups' campaigns, and what is written there from then on stays there. The
 * ended sessions that they played there came with the campaign, and are theirs to read again.
 *
 * Nobody but the player knows whether another DM leads the campaign on, or has a copy of it for a game of their own.
 */
export async function withOwnNotes(
  transaction: Transaction<Schema>,
  room: Room,
  { id: seatId, userId, purseId }: Seat,
  proof: SeatProof,
): Promise<Room> {
  if (room.testSetup || room.seats.some(({ id }) => id === seatId)) return room
  // A guest who comes for the first time has nothing to bring, and there may be many of them.
  if (userId === null && !proof.shown.some(Boolean)) return room
  const seats = await transaction
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .innerJoin('seat as leader', (join) => join.onRef('leader.code', '=', 'seat.code').on('leader.role', '=', 'dm'))
    .selectAll('seat')
    .select(['room.closed', 'leader.userId as leaderId'])
    .where((is) => is.or([is('seat.userId', '=', userId), is('seat.id', 'in', proof.shown)]))
    .where('seat.code', '!=', room.code)
    .where('room.testSetup', '=', '')
    .execute()
  const { purses } = room.table
  const played = new Set(room.table.journal.reports?.flatMap(({ seatIds = [] }) => seatIds))
  // A character who has died may be gone; the sessions that they were there for still name their seat.
  const isOfCampaign = (seat: Seat) => findById(purses, seat.purseId) !== undefined || played.has(seat.id)
  // A guest who plays their character here already may have lent their browser to this one.
  const isHere = (seat: Seat) =>
    seat.userId === null && seated(room).some((other) => other.purseId === seat.purseId && isCalled(other, seat.name))
  const earlier = seats.filter((seat) => isOfCampaign(seat) && !isHere(seat) && proof.isOwn(seat))
  const same = earlier.filter((seat) => seat.purseId === purseId)
  const idsOf = (of: readonly Seat[]) => new Set(of.map(({ id }) => id))
  const brought = { ...room, table: withSeatFrom(room.table, seatId, idsOf(same)) }
  const table = withReader(brought, seatId, idsOf(earlier))
  const { journal } = table
  /** By id: each room has those of the ones before it, too. */
  const notes = new Map<string, JournalEntry>()
  const begun = Math.min(...room.seats.map(({ since }) => since))
  const leader = room.seats.find(({ role }) => role === 'dm')
  const isOthers = ({ leaderId }: { leaderId: string | null }) => leaderId !== leader?.userId
  // What this DM's earlier rooms have by now needs no second question.
  const led = earlier.filter((seat) => !isOthers(seat))
  for (const seat of proof.notes === 'leave' ? led : [...led, ...earlier.filter(isOthers)]) {
    const { id, code, closed, purseId: writer } = seat
    const rows = await transaction
      .selectFrom('campaignRecord')
      .select('body')
      .where('code', '=', code)
      .where('store', '=', 'journal.entries.')
      .where('body', 'like', `%"${id}"%`)
      .execute()
    const written = rows.map(({ body }) => JSON.parse(body) as JournalEntry)
    // A seat that is still taken has its name in none of them yet.
    const own = written.filter(
      ({ visibility, authorId, seatId: owner = authorId, at }) =>
        visibility === 'player' && owner === id && (closed || at < begun),
    )
    // Whoever plays two characters may have brought them along with the other one. No other page makes way for them.
    const missing = own.filter((note) => {
      if (isOthers(seat) && notes.has(note.id)) return false
      const known = findById(journal.entries ?? [], note.id)
      if (!known) return isFreshId(note.id)
      return writer === purseId && known.visibility === 'player' && known.seatId !== seatId
    })
    must(proof.notes !== 'ask' || !isOthers(seat) || missing.length === 0, notesElsewhere)
    for (const note of missing) notes.set(note.id, { ...note, purseId, seatId })
  }
  if (notes.size === 0) return table === room.table ? room : { ...room, table }
  // They may come from a room of the player's own, made to fill this one.
  const sized = Array.from(notes.values(), (note) => ({ note, bytes: Buffer.byteLength(JSON.stringify(note)) }))
  const newest = sized.toSorted((one, other) => other.note.at - one.note.at)
  const fitting = firstThatFit(newest, mostPlayerShare - playerShareBytes(table, purseId)).map(({ note }) => note)
  const entries = new Map([...(journal.entries ?? []), ...fitting].map((entry) => [entry.id, entry]))
  const inOrder = [...entries.values()].toSorted((one, other) => one.at - other.at)
  return { ...room, table: deepFreeze({ ...table, journal: { ...journal, entries: inOrder } }) }
}

/**
 * What somebody wrote for themselves comes along to the next character that they play: the story's clues are in it, as in
 * the ended sessions that they were there for. Private messages stay with the character: only by that one they are read.
 */
export function withPastOfEarlier(room: Room, { id: seatId, purseId }: Seat, { isOwn }: SeatProof): Room {
  const { purses } = room.table
  const isOver = ({ id, status, purseId: played }: Seat) =>
    id !== seatId && (status !== 'seated' || !findById(purses, played))
  const earlier = room.seats.filter((seat) => isOver(seat) && isOwn(seat))
  const own = new Set(earlier.map(({ id }) => id))
  const isLeft = ({ visibility, authorId, seatId: owner = authorId }: JournalEntry) =>
    visibility === 'player' && own.has(owner)
  const sameCharacter = new Set(earlier.filter((seat) => seat.purseId === purseId).map(({ id }) => id))
  const table = withTalkFrom(withReader(room, seatId, own), sameCharacter, seatId)
  const { journal } = table
  if (!journal.entries?.some(isLeft)) return table === room.table ? room : { ...room, table }
  const entries = journal.entries.map((entry) => (isLeft(entry) ? { ...entry, purseId, seatId } : entry))
  return { ...room, table: deepFreeze({ ...table, journal: { ...journal, entries } }) }
}
