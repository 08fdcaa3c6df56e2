import { randomUUID } from 'node:crypto'
import type { Transaction } from 'kysely'
import type { JoinedRoom, RoomLookup } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { awardSheet } from '#model/rules/characters/character-sheet-view.ts'
import { withWithdrawalsFor } from '#model/rules/estates/storage-access.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import { isSampleCharacter } from '#model/rules/party/sample-characters.ts'
import { withTalkOf } from '#model/rules/journal/keep-talk.ts'
import { listedByName } from '#model/view/listed-by-name.ts'
import { type Account, assertStillSignedIn } from '../accounts/read-account.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { refuseStranger } from './admit-seat.ts'
import { isCalled, type SeatProof, withPastOfEarlier, withOwnNotes } from './bring-notes.ts'
import { claimedSeatId, invitationTo, sameSecret, seatToken } from './credentials.ts'
import { withoutIdleSeats } from './forget-seats.ts'
import { saveMembership } from './memberships.ts'
import type { Room, Seat } from './room.ts'
import type { RoomService } from './room-service.ts'
import { isPlayable, newSeat, pursesOf, seated, withSeat } from './seats.ts'

/** How long a character waits for the device that got its seat to use it. */
const lostAnswerTime = 60_000

type Asker = Pick<Account, 'id' | 'session'> | undefined

/** The characters that somebody may join with. */
export async function lookUpRoom(
  service: RoomService,
  asker: Asker,
  { code, sessionId }: RoomInput<'lookup'>,
): Promise<RoomLookup> {
  const room = await service.rooms.read(code, await invitedRevision(service, code, sessionId))
  const characters = listedByName(room.table).purses.filter(
    ({ id }) => isPlayable(room, id) && isFree(playerOf(room, id), asker),
  )
  const played = asker ? await playedBy(service, asker.id) : []
  const own = asker && seated(room).find(({ userId }) => userId === asker.id)
  return {
    // The first one is chosen already: on another device, and in the campaign's next room, that is whom the account plays;
    // for newcomers, nobody who left the party, as the dead do.
    characters: characters
      .toSorted(
        (a, b) =>
          played.lastIndexOf(b.id) - played.lastIndexOf(a.id) ||
          Number(isInParty(room.table, b)) - Number(isInParty(room.table, a)),
      )
      .map((purse) => {
        const { classes } = awardSheet(room.table, purse)
        return { id: purse.id, name: purse.name, ...(classes && { classes }) }
      }),
    ...(room.campaignName && { campaignName: room.campaignName }),
    ...(own && (own.role === 'dm' ? { isDm: true } : { ownId: own.purseId })),
  }
}

/** Whom an account has played so far, the latest last. */
async function playedBy({ db }: RoomService, userId: string): Promise<string[]> {
  const seats = db.selectFrom('seat').select('purseId').where('userId', '=', userId).where('role', '=', 'player')
  return (await seats.orderBy('since').execute()).map(({ purseId }) => purseId)
}

/** Gives somebody a character, and with it a seat at the table. */
export async function joinRoom(
  service: RoomService,
  asker: Asker,
  { code, purseId, name, sessionId, invitation = '', earlier = '', notes }: RoomInput<'join'>,
): Promise<JoinedRoom> {
  const { hash, rooms } = service
  await invitedRevision(service, code, sessionId)
  const proof = { ...readProof(hash, asker, earlier), notes }
  let seatId = ''
  const room = await rooms.change(code, async (before, transaction) => {
    assertInvited(before, sessionId)
    if (asker) await assertStillSignedIn(transaction, asker)
    // One that was used already counts for nothing: the answer to it may have been lost. So does one that somebody else
    // opens, perhaps out of the group's chat: what is private in that seat stays its player's.
    const invited = before.seats.find(
      (seat) =>
        seat.id === claimedSeatId(invitation) &&
        seat.invited &&
        (seat.userId === null || seat.status === 'released' ? isCalled(seat, name) : seat.userId === asker?.id) &&
        sameSecret(invitation, invitationTo(hash, seat)),
    )
    if (asker) assertWelcome(before, asker.id, invited)
    must(isPlayable(before, purseId), 'This character is no longer available. Choose another one.')
    const player = playerOf(before, purseId)
    // With the same name it's the one whose answer was lost.
    // As another character they get another seat: by this one, they read what was written to the one that they had.
    const known =
      [invited, player?.name === name ? player : undefined].find((each) => each?.purseId === purseId) ??
      earlierPlayers(before, purseId).findLast(proof.isOwn)
    const last = before.seats.findLast(
      (each) => each === known || each === invited || (each.status !== 'seated' && proof.isOwn(each)),
    )
    const seat = seatFor(before, asker, { purseId, name, allowParty: allowedStill(last) }, player, known)
    seatId = seat.id
    if (seat.userId) await saveMembership(transaction, { userId: seat.userId, code })
    // Whoever chose another character by mistake finds the one that was kept for them as it was.
    const isForgiven = invited?.status === 'kicked' && invited !== known
    const welcome = isForgiven ? withSeat(before, { ...invited, status: 'left', invited: 0 }) : before
    const others = player && player.id !== seat.id ? withSeat(welcome, { ...player, status: 'ended' }) : welcome
    const kept = withPastOfEarlier(withEarlierTalk(others, seat), seat, vouchedFor(invited, proof))
    const own = await withOwnNotes(transaction, kept, seat, proof)
    const back = { ...own, table: withWithdrawalsFor(own.table, purseId, seat.id) }
    return withSeat(await withoutIdleSeats(transaction, withSheetOf(back, purseId)), seat)
  })
  const seat = findById(room.seats, seatId) ?? refuseStranger()
  return {
    token: seatToken(hash, seat),
    seatId,
    sessionId: room.sessionId,
    purseIds: pursesOf(room, seat),
    ...(seat.userId !== null && { userId: seat.userId }),
  }
}

interface Renaming {
  seat: Seat
  name?: string | undefined
  earlier?: string | undefined
  notes?: SeatProof['notes']
}

/**
 * Somebody who mistyped their name at the door corrects it. A guest who has played here before finds then what the name
 * brings back, beside what they wrote since.
 */
export async function withRenamed(
  { hash }: RoomService,
  transaction: Transaction<Schema>,
  room: Room,
  { seat, name = seat.name, earlier = '', notes }: Renaming,
): Promise<Room> {
  const renamed = { ...seat, name }
  if (seat.userId !== null || seat.role === 'dm' || isCalled(seat, name)) return withSeat(room, renamed)
  const proof = { ...readProof(hash, undefined, earlier), notes }
  const others = { ...room, seats: room.seats.filter(({ id }) => id !== seat.id) }
  const own = await withOwnNotes(transaction, withPastOfEarlier(others, renamed, proof), renamed, proof)
  return withSeat(own, renamed)
}

/** The revision of a room to which this session invites. */
async function invitedRevision({ db }: RoomService, code: string, sessionId: string | undefined): Promise<number> {
  const row = await db
    .selectFrom('room')
    .select(['revision', 'sessionId', 'viewOnly', 'closed'])
    .where('code', '=', code)
    .executeTakeFirst()
  assertInvited(row, sessionId)
  return row.revision
}

/** Whoever has no current invitation hears the same of every code, or codes could be found by asking. */
function assertInvited(
  room: Pick<Room, 'sessionId' | 'viewOnly' | 'closed'> | undefined,
  sessionId = '',
): asserts room {
  const isOpen = room && !room.viewOnly && !room.closed && sameSecret(sessionId, room.sessionId)
  if (isOpen) return
  // What stands on the DM's screen is soon read out at a table.
  const problem = sessionId ? 'This invitation doesn’t work' : 'This code alone doesn’t open a room'
  throw new HttpRefusal(403, `${problem}. Ask your DM for the current session code or link.`)
}

/** Whom the DM sent away may not come back by another way: a new link lets anybody in who isn't signed in. */
export function assertWelcome({ seats }: Room, accountId: string, invited?: Seat): void {
  const past = seats.filter(({ userId }) => userId === accountId).map(({ status }) => status)
  if (past.includes('banned')) throw new HttpRefusal(403, 'The DM has banned this account from the campaign.')
  if (past.includes('kicked') && !invited)
    throw new HttpRefusal(403, 'The DM has sent this account away. Ask for a fresh invitation.')
}

function playerOf(room: Room, purseId: string): Seat | undefined {
  return seated(room).find((seat) => seat.role === 'player' && seat.purseId === purseId)
}

/** Until a device uses its seat, the answer that gave it may have been lost. */
function isFree(player: Seat | undefined, asker: Asker): boolean {
  return !player?.called || player.userId === asker?.id
}

/**
 * The seat that somebody gets: the own one, the one that is known to be for them, or a new one.
 * Whoever comes back to a character gets the same one as before: what was written to them privately is theirs by it.
 */
function seatFor(
  room: Room,
  asker: Asker,
  chosen: Pick<Seat, 'purseId' | 'name' | 'allowParty'>,
  player: Seat | undefined,
  known: Seat | undefined,
): Seat {
  const since = Date.now()
  if (player && player.userId === asker?.id) return { ...player, since }
  const isLost = !player?.called && (player?.name === chosen.name || since - (player?.since ?? 0) > lostAnswerTime)
  must(isLost, 'Somebody else has just taken this character. Choose another one.')
  // An account has one seat in a room; with others it plays as a guest.
  const isPlaying = seated(room).some(({ id, userId }) => userId === asker?.id && id !== known?.id)
  const userId = asker && !isPlaying ? asker.id : null
  const place = Math.max(...room.seats.map((seat) => seat.place)) + 1
  const { id, version } = known ?? { id: randomUUID(), version: 0 }
  return newSeat({ ...chosen, id, code: room.code, role: 'player', version: version + 1, place, userId, since })
}

/**
 * What the DM allowed somebody in the seat that they had last holds until it is taken back, or they are sent away, whomever
 * they play by now.
 */
const allowedStill = (last: Seat | undefined) => (last && !wasSentAway(last.status) ? last.allowParty : 0)

/** Whom somebody plays is nobody's sample any more: with a sheet, they share with the party like all others. */
function withSheetOf(room: Room, purseId: string): Room {
  const { table } = room
  const played = findById(table.purses, purseId)
  if (!played || !isSampleCharacter(played)) return room
  const own = { ...played, sheet: awardSheet(table, played), sheetRevision: 0 }
  const purses = table.purses.map((purse) => (purse === played ? own : purse))
  return { ...room, table: deepFreeze({ ...table, purses }) }
}

const wasSentAway = (status: Seat['status']) => status === 'kicked' || status === 'banned'

/** Each has to be the last secret that its seat had: to leave it renews the secret, and a room that closes keeps it. */
function readProof(hash: RoomService['hash'], asker: Asker, earlier: string): SeatProof {
  const tokens = new Map(earlier.split(' ').map((token) => [claimedSeatId(token), token]))
  const isOwn = (seat: Seat) => {
    const { id, userId, version, status } = seat
    if (userId !== null) return userId === asker?.id
    const token = tokens.get(id)
    if (!token || wasSentAway(status)) return false
    return [version, version - 1].some((each) => sameSecret(token, seatToken(hash, { ...seat, version: each })))
  }
  return { shown: [...tokens.keys()], isOwn }
}

/**
 * A guest who left, or whose room was closed, and who came back on another device, has nothing to show for the seat there. Once
 * the DM invites them to one that they had, what they wrote for themselves under that name is theirs again, also as another
 * character: somebody else may play the one that they had.
 */
function vouchedFor(invited: Seat | undefined, proof: SeatProof): SeatProof {
  if (!invited || wasSentAway(invited.status)) return proof
  const isSameGuest = ({ userId, purseId, name, status }: Seat) =>
    !wasSentAway(status) && userId === null && purseId === invited.purseId && isCalled(invited, name)
  return { ...proof, isOwn: (seat) => proof.isOwn(seat) || isSameGuest(seat) }
}

function earlierPlayers({ seats }: Room, purseId: string): Seat[] {
  return seats.filter((seat) => seat.role === 'player' && seat.status !== 'seated' && seat.purseId === purseId)
}

/** Whoever left before seats kept what was private keeps it once somebody else comes. */
function withEarlierTalk(room: Room, { id, purseId }: Seat): Room {
  const last = earlierPlayers(room, purseId).at(-1)
  const { notes, journal } = room.table
  const isOwn = (written: { purseId: string; seatId?: string }) => written.purseId === purseId && !written.seatId
  const isOpen =
    notes.some((note) => note.from === 'player' && note.to !== 'party' && isOwn(note)) ||
    journal.entries?.some((entry) => entry.visibility === 'player' && isOwn(entry))
  return last && last.id !== id && isOpen ? { ...room, table: withTalkOf(room.table, last) } : room
}
