import {
  type RoomResponse,
  roomClosedText,
  seatSinceBackup,
  type UnchangedResponse,
  wayBackText,
} from '#contract/rooms/room-answers.ts'
import { Refusal } from '#model/base/refusal.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { noteUnsentChange } from '#storage/db/room-copy.ts'
import { readValue } from '#platform/device-values.ts'
import { showNotice } from '#platform/notices.ts'
import { serverNow } from '#platform/server-clock.ts'
import { forgetLastSeat, invitationOf, isSeatTakenOver } from '#storage/device/room/last-seats.ts'
import {
  expectRoomSeat,
  readRoomSeat,
  type RoomSeat,
  roomSeatKey,
  saveRoomSeat,
} from '#storage/device/room/room-seat.ts'
import { ownsOpenCampaign, verifiedAccountId } from '#storage/device/whose.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { accountTokenKey } from '../account-service/account-markers.ts'
import { accountRequest } from '../account-service/account-request.ts'
import { handBackFromSeat, handBackHalfWritten } from '../hand-back.ts'
import { clearHistory } from '../history/held-history.ts'
import { getRoomState, publishNoRoom, publishRoomState } from '../room-state-store.ts'
import { applyRoomResponse, syncStatus } from './apply-answer.ts'
import { sectionedRoomRead } from './ask-room.ts'
import './device-history.ts'
import { createRecoveryCopy, exportUnsent } from './recoveries.ts'
import { heldRevision, standingConflict } from './held-revision.ts'
import { addHistoryDeviceNotice, fetchEndedSessions } from './history-notice.ts'
import { knowsServerOf } from './own-server.ts'
import { stopRoomPolling } from './poll-loop.ts'
import { resetToLocal } from './return-to-local.ts'
import { pollWithRollWatch } from './roll-watch.ts'
import { validateUnchangedResponse } from './validate-answer.ts'
import { actAlone, withRoomWriteLock } from './write-lock.ts'

const notSeated = 'This browser is not seated at that table.'

/** What the room says to a seat that is none any more. */
const accessEnded = new Set([
  roomClosedText,
  'No table uses that code.',
  notSeated,
  'This campaign seat belongs to a restricted account.',
])

export function isAccessEnded(error: unknown): boolean {
  return error instanceof Error && accessEnded.has(error.message)
}

/** How it sounds when a server, or what stands before it, doesn't know polls. */
const knowsNoPolls =
  /server function|serverFnId|not found|invariant failed|content-type|unsupported framed protocol|unexpected token|not valid JSON/i

/** When the room last answered, by the server's clock. Unlike performance.now(), it goes on while a device sleeps. */
let heardAt = 0

/** Takes over what is new in the room; `asPoll`: only if anything is. Callers hold the write lock. */
export async function refreshRoomState(asPoll = false): Promise<void> {
  if (isPreviewing()) return
  const seat = readRoomSeat()
  if (!seat) {
    // Another window of this device has left the room, or this one has left the campaign that is played there.
    stopRoomPolling()
    clearHistory()
    if (getRoomState().joined) publishNoRoom()
    return
  }
  if (isSeatTakenOver(seat)) {
    // That one sends what waits here.
    await giveUpSeat(seat, false)
    publishRoomState({ error: wentOn })
    // The DM of another table would write on there, in the same chat.
    return ownsOpenCampaign() ? showNotice(wentOn, ownAgain, 'mode', true) : undefined
  }
  const key = roomSeatKey()
  const isLeft = () => key !== roomSeatKey() || readRoomSeat()?.token !== seat.token
  let answer: RoomResponse | UnchangedResponse
  try {
    answer = await askForNews(seat, asPoll)
  } catch (error) {
    if (isLeft()) return
    if (await renewSeat(seat, error)) return refreshRoomState()
    if (!isAccessEnded(error)) throw error
    return endAccess(error)
  }
  if (isLeft()) return
  heardAt = serverNow()
  if ('unchanged' in answer) takeUnchanged(seat, answer)
  else await applyRoomResponse(answer)
}

async function askForNews(seat: RoomSeat, asPoll: boolean): Promise<RoomResponse | UnchangedResponse> {
  const { code, token, seatId } = seat
  const held = heldRevision(seat)
  if (asPoll && held && (held.revision === seat.revision || standingConflict(seat) !== undefined)) {
    try {
      return await pollWithRollWatch({ code, token, knownRevision: held.revision, knownSeatId: seatId })
    } catch (error) {
      if (!(error instanceof Error && (error instanceof SyntaxError || knowsNoPolls.test(error.message)))) throw error
    }
  }
  return sectionedRoomRead({ code, token })
}

function takeUnchanged(seat: RoomSeat, answer: UnchangedResponse): void {
  const { code, seatId } = seat
  const { revision = -1, userId, sessionId } = heldRevision(seat) ?? {}
  const { encounterActive } = validateUnchangedResponse(answer, { code, seatId, revision, userId, sessionId })
  const { lastSync, error } = getRoomState()
  const { pending } = expectRoomSeat()
  publishRoomState(
    { encounterActive, lastSync: lastSync || Date.now(), ...syncStatus(pending.length, error, standingConflict(seat)) },
    false,
  )
}

/** The secret of an account's seat may be another one by now, as after a new password: whoever is signed in gets it. */
async function renewSeat({ code, token, seatId, userId }: RoomSeat, error: unknown): Promise<boolean> {
  const isUnknown = error instanceof Error && [notSeated, seatSinceBackup].includes(error.message)
  if (!isUnknown || !userId || userId !== verifiedAccountId()) return false
  const known = await accountRequest('resume', { code }).catch(() => undefined)
  if (known?.seatId !== seatId || known.token === token) return false
  saveRoomSeat({ ...expectRoomSeat(), token: known.token })
  return true
}

async function endAccess(error: unknown): Promise<void> {
  const mayReturn = () => error instanceof Error && error.message === notSeated && hasRecoveredAccount(expectRoomSeat())
  // Nobody can take the DM's seat away: it waits for its owner.
  if (expectRoomSeat().role === 'dm') {
    if (await mayReturn()) throw new Refusal(signInAgain)
    await fetchEndedSessions(expectRoomSeat().code).catch(() => undefined)
  }
  // Something may have been done here while the room was asked.
  const seat = expectRoomSeat()
  const isPlayer = seat.role === 'player'
  const invitation = invitationOf(seat)
  if (isPlayer) {
    forgetLastSeat(seat)
    handBackFromSeat(seat)
  }
  const isRecovered = isPlayer && mayReturn()
  const kept = seat.userId ? 'Reports of ended sessions stay in My account.' : ''
  const left = (await giveUpSeat(seat, seat.pending.length > 0)) || kept
  const next = (await isRecovered) ? `${left} ${recovered}` : left
  const message = error instanceof Error ? error.message : notSeated
  const why = message === notSeated ? 'Your seat was released.' : message
  // The hub says it, where players are then. A DM goes on in a campaign of their own at once, also one who only played here.
  const isDmElsewhere = isPlayer && ownsOpenCampaign()
  const way = isPlayer && message === roomClosedText && wayBackText
  const told = [why, way, next, !isPlayer && ownCopy, isDmElsewhere && ownAgain].filter(Boolean).join(' ')
  const lostRoom = isPlayer && message === notSeated && invitation ? `${seat.code}.${invitation}` : ''
  publishRoomState({ error: `Campaign access ended. ${told}`, lostRoom })
  showNotice('Campaign access ended', told, 'mode', !isPlayer || isDmElsewhere)
}

const ownCopy = 'This device goes on with a copy of its own: what you change here doesn’t reach your other devices.'
const wentOn = 'You went on with this character in another tab.'
const ownAgain = 'This window goes on with the campaign that you run yourself.'
const signedOut = 'Your account was signed out everywhere, as after a new password.'
const recovered = `${signedOut} To go back, sign in again and press “Resume” in My account.`
const signInAgain = `${signedOut} Sign in again in My account to go on in the room.`

/** Recovering an account ends its seats, and its sessions on every device; so does a server that lost its secret. */
async function hasRecoveredAccount({ role, userId, code }: RoomSeat): Promise<boolean> {
  // Another server knows neither the seat nor the account.
  if (!knowsServerOf(code)) return false
  // A player may be a guest. A DM never is, so the end of the session has been noticed here.
  if (!userId || readValue(accountTokenKey) === null) return role === 'dm'
  const asked = accountRequest('auth/get-session', undefined, AbortSignal.timeout(5000))
  return asked.then(
    ({ user }) => !user,
    () => false,
  )
}

/** Keeps aside what the room never took, and says what to do about it. */
async function giveUpSeat(seat: RoomSeat, hasUnsent: boolean): Promise<string> {
  actAlone()
  // A player's copy is emptied next, which takes forms away before the room's end does.
  handBackHalfWritten()
  if (hasUnsent) createRecoveryCopy(seat, isGuestSession(), await readCampaign())
  const isPlayer = seat.role === 'player'
  if (!isPlayer) {
    if (hasUnsent) await noteUnsentChange()
    await addHistoryDeviceNotice()
  }
  await resetToLocal(isPlayer, heardAt)
  return hasUnsent ? exportUnsent : ''
}

export const pollRoom = () => withRoomWriteLock(() => refreshRoomState(true))
export const refreshRoom = () => withRoomWriteLock(() => refreshRoomState())
