import type { RoomResponse } from '#contract/rooms/room-answers.ts'
import { randomId } from '#contract/cryptography.ts'
import { must } from '#model/base/refusal.ts'
import { reloadHomeWithResume } from '#platform/navigation-resume.ts'
import { closeCampaignDb } from '#storage/db/campaign-db.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import {
  allLastSeats,
  earlierSeats,
  forgetLastSeat,
  guestName,
  holdSeat,
  isCalled,
  isWaitingKept,
  keepWaiting,
  type LastSeat,
  listLastSeats,
  tokensToShow,
} from '#storage/device/room/last-seats.ts'
import { clearRoomImageCaches } from '#storage/device/room/room-images.ts'
import { forgetRoomSeat, readRoomSeat, type RoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { writeDeviceTable } from '#storage/ops/whole-campaign.ts'
import { isWindowUser, noteGuest, verifiedAccountId, windowUser } from '#storage/device/whose.ts'
import { isGuestSession, setGuestSession } from '#storage/state/guest-session.ts'
import { clearHistory } from '../history/held-history.ts'
import { handBackFromSeat } from '../hand-back.ts'
import { hasPendingCommands, markAttention, publishNoRoom, publishRoomState, publishSeat } from '../room-state-store.ts'
import { applyRoomResponse } from './apply-answer.ts'
import { askForNotes } from './ask-for-notes.ts'
import { guardedRoomJoin, sectionedRoomRead } from './ask-room.ts'
import { backUpCampaign } from './back-up-campaign.ts'
import { ensureFullHistory } from './full-history.ts'
import { readInvitation } from './look-up-room.ts'
import { startRoomPolling } from './follow-room.ts'
import { stopRoomPolling } from './poll-loop.ts'
import { createRecoveryCopy } from './recoveries.ts'
import { isAccessEnded, refreshRoomState } from './refresh-room.ts'
import { emptyRoomTable } from './return-to-local.ts'
import { sendLeftMessages, submitWithRetry } from './submit.ts'
import { actAlone, withRoomWriteLock } from './write-lock.ts'

interface NewPlayer {
  /** The character to play. */
  purseId: string
  name: string
  /** Lets somebody back in whom the DM had sent away. */
  invitation?: string
  sessionId?: string
}

/** Takes a seat in a room. Its campaign lives in this window alone; the device's own campaigns stay as they are. */
export function joinRoom(codeInput: string, { purseId, name, invitation, sessionId }: NewPlayer): Promise<void> {
  return withRoomWriteLock(async () => {
    await prepareToLeave(codeInput)
    const room = readInvitation(codeInput, sessionId)
    const earlier = tokensToShow(purseId, name, room.code)
    const joined = await askForNotes((notes) => guardedRoomJoin({ ...room, purseId, name, invitation, earlier, notes }))
    await sendWaiting(room.code)
    const isBack = earlierSeats(room.code, name, purseId).some(({ guest }) => isWindowUser(guest))
    await sitDown(holdSeat(newSeat({ ...joined, code: room.code })), isBack ? windowUser() : guestName(room.code, name))
    await leaveEndedSeats(room.code, purseId, name)
    for (const seat of earlierSeats(room.code, name, purseId)) handBackFromSeat(seat)
    // The seat is taken: whoever tried again would find the character gone.
    await refreshRoomState().catch(markAttention)
  })
}

/** Goes on in a seat that this browser had in a room; a tab that still plays there gives it up. */
export function goOnInRoom(lastSeat: LastSeat): Promise<void> {
  const { code, character, player = '', campaignName, inviteSession } = lastSeat
  return withRoomWriteLock(async () => {
    await prepareToLeave(code)
    const answer = await readFrom(lastSeat).catch((error: unknown) => {
      if (isAccessEnded(error) && inviteSession) publishRoomState({ lostRoom: `${code}.${inviteSession}` })
      throw error
    })
    await sitDown(holdSeat(newSeat(lastSeat), { character, campaignName }), guestName(code, player))
    await applyRoomResponse(answer)
  })
}

/** The room as an earlier seat sees it. One that has ended is forgotten, and what waits there is `guest`'s. */
async function readFrom(seat: LastSeat, guest?: string): Promise<RoomResponse> {
  const { code, token, userId, player } = seat
  try {
    return await sectionedRoomRead({ code, token })
  } catch (error) {
    if (isAccessEnded(error)) {
      await keepLast(seat, guest)
      forgetLastSeat(seat)
      // Others may play the character by now: what a guest was writing waits for their name, as private notes do.
      if (userId || !player) handBackFromSeat(seat)
    }
    throw error
  }
}

/**
 * A campaign may go on in a new room each week. Whoever slept while the last one closed would keep a seat there that is none,
 * with all that they had begun; and whoever swapped characters would still be offered the one that another player has now.
 */
async function leaveEndedSeats(room: string, character: string, name: string): Promise<void> {
  const earlier = listLastSeats().filter(({ code, purseIds }) => code === room || purseIds[0] === character)
  await Promise.allSettled(earlier.map((seat) => readFrom(seat, isCalled(seat, name) ? windowUser() : undefined)))
}

/** Sends what other seats of this browser still had to: who played there may not come back before somebody misses it. */
async function sendWaiting(room: string): Promise<void> {
  for (const { waiting = [], ...last } of allLastSeats()) {
    const { code, token, holder } = last
    if (code !== room || waiting.length === 0) continue
    const isSent = await submitWithRetry({ code, token, batchId: randomId(), commands: [...waiting] }).then(
      () => true,
      () => false,
    )
    if (isSent) keepWaiting({ ...newSeat(last), holder }, waiting)
  }
}

/** What nobody can send any more waits for whoever did it, to be looked at and done again. */
async function keepLast({ waiting = [], player, ...last }: LastSeat, guest?: string): Promise<void> {
  const absent = last.userId || !player ? undefined : (guest ?? guestName(last.code, player))
  if (waiting.length > 0) createRecoveryCopy({ ...newSeat(last), pending: waiting }, true, await readCampaign(), absent)
}

type Credential = Pick<RoomSeat, 'code' | 'token' | 'seatId' | 'purseIds' | 'userId'>

function newSeat({ code, token, seatId, purseIds, userId }: Credential): RoomSeat {
  const own = { code, token, seatId, purseIds, ...(userId && { userId }) }
  return { ...own, role: 'player', revision: 0, pending: [], batchId: randomId() }
}

async function prepareToLeave(codeInput: string): Promise<void> {
  actAlone()
  must(!hasPendingCommands(), unsent)
  await sendLeftMessages()
  if (isGuestSession()) return
  await backUpCampaign(`Before joining room ${codeInput.trim().toUpperCase()}`, async () => {
    if (readRoomSeat()) await ensureFullHistory('you did not join and nothing was changed')
  })
}

async function sitDown(seat: RoomSeat, guest: string): Promise<void> {
  if (readRoomSeat()) await standUp()
  if (!seat.userId) noteGuest(guest)
  setGuestSession(true)
  await closeCampaignDb()
  saveRoomSeat(seat)
  publishSeat(seat)
  startRoomPolling()
}

/**
 * This window has nothing of its last room any more, but the seat there stays: a DM's with the campaign on the device, a
 * player's among the browser's last ones.
 */
async function standUp(): Promise<void> {
  stopRoomPolling()
  clearHistory()
  clearRoomImageCaches()
  if (isGuestSession()) await writeDeviceTable(emptyRoomTable())
  publishNoRoom()
}

/** Takes a player's window to the account's own campaign and its room, or to where one begins. */
export async function goBackAsDm(): Promise<void> {
  await withRoomWriteLock(async () => {
    actAlone()
    const seat = readRoomSeat()
    must(!seat || isWaitingKept(seat), unsent)
    must(isGuestSession() && verifiedAccountId() !== null, 'Sign in to the account that owns this campaign.')
    await sendLeftMessages()
    forgetRoomSeat()
    stopRoomPolling()
  })
  reloadHomeWithResume()
}

const unsent = 'Resolve pending changes before joining another campaign.'
