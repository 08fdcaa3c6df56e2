import type { RoomSize } from '#contract/rooms/room-answers.ts'
import { must, Refusal } from '#model/base/refusal.ts'
import { followRoomName } from '#storage/device/campaign-registry.ts'
import { earlierSeats, guestName, tokensToShow } from '#storage/device/room/last-seats.ts'
import { expectRoomSeat, readRoomSeat } from '#storage/device/room/room-seat.ts'
import { noteGuestName } from '#storage/device/whose.ts'
import { handBackKept } from '../hand-back.ts'
import { rememberJoinName } from '../join-memory.ts'
import { getRoomState, hasPendingCommands, roomCredentials } from '../room-state-store.ts'
import { applyChange } from './apply-answer.ts'
import { askForNotes } from './ask-for-notes.ts'
import {
  askForSize,
  guardedRoomClose,
  guardedSessionsGiveUp,
  sectionedRoomRename,
  sectionedSeatAction,
  sectionedTurnSkip,
} from './ask-room.ts'
import { refreshRoom, refreshRoomState } from './refresh-room.ts'
import { setRoomMode, sharedDeviceName } from './room-mode.ts'
import { afterChange } from './saved-change.ts'
import { commitPending, endTurn } from './send-pending.ts'
import { withRoomWriteLock } from './write-lock.ts'

/*
 * What the DM does with the room and its seats while people play.
 */

/**
 * Does something with the room. One whose answer is lost may have done it all the same: it is asked how it stands before
 * anybody is told.
 */
export async function askIfLost(change: () => unknown): Promise<void> {
  const { joined } = getRoomState()
  try {
    await change()
  } catch (cause) {
    if (!joined || cause instanceof Refusal) throw cause
    const isShown = await refreshRoom().then(
      () => true,
      () => false,
    )
    throw new Error(isShown ? lostAnswer : lostRoom, { cause })
  }
}

const lostAnswer =
  'The room’s answer was lost on the way. This is how the room stands now: try again only if your change is missing.'
const lostRoom =
  'The room could not be reached. If your change arrived there, it shows here as soon as the room answers again.'

type SeatAction = 'invite' | 'start' | 'permission' | 'kick' | 'ban' | 'release'

interface SeatChoice {
  /** With `permission`: whether the seat's player may spend what the party owns together. */
  allowParty?: boolean
  /** With `release`: whether the one who had the character until now goes on with it. */
  isSamePlayer?: boolean
}

export function seatAction(action: SeatAction, seatId: string, choice: SeatChoice = {}): Promise<void> {
  return withRoomWriteLock(async () => {
    const room = getRoomState()
    // Whoever gets the turn from the DM plays on with what the DM did in it.
    if (action === 'start' && room.mine && seatId !== room.seatId) await commitPending()
    await applyChange(await sectionedSeatAction({ ...roomCredentials(), action, seatId, ...choice }))
  })
}

/** Corrects what the party calls whoever plays here. */
export function renameSeat(name: string): Promise<void> {
  return withRoomWriteLock(async () => {
    const { code, seatId, userId, purseIds } = expectRoomSeat()
    const [character = ''] = purseIds
    const earlier = tokensToShow(character, name, code)
    const rename = { ...roomCredentials(), action: 'rename', seatId, name, earlier } as const
    await applyChange(await askForNotes((notes) => sectionedSeatAction({ ...rename, notes })))
    rememberJoinName(name)
    if (userId) return
    noteGuestName(guestName(code, name))
    // They may have had this very seat under that name.
    for (const seat of earlierSeats(code, name, character)) if (seat.seatId !== seatId) handBackKept(seat)
  })
}

/** What takes the room that the campaign has. */
export function readRoomSize(): Promise<RoomSize> {
  return askForSize(roomCredentials())
}

/** Goes on without the player whose turn it is. */
export function skipTurn(): Promise<void> {
  const { turn } = getRoomState()
  return withRoomWriteLock(async () => applyChange(await sectionedTurnSkip({ ...roomCredentials(), turn })))
}

/** Ends the evening: the room stays online, for players to look at. */
export function endSession(): Promise<void> {
  return withRoomWriteLock(async () => {
    must(!hasPendingCommands(), 'Resolve pending actions before ending the session.')
    await guardedRoomClose({ ...roomCredentials(), keepOnline: true })
    await afterChange(() => refreshRoomState())
  })
}

/** Begins the next evening: players may act again. In turns, what the DM prepared counts, and the first turn is the DM's. */
export async function resumePlay(mode: 'live' | 'turns' = getRoomState().live ? 'live' : 'turns'): Promise<void> {
  const { seatId } = getRoomState()
  if (hasPendingCommands()) await endTurn()
  await setRoomMode(mode)
  if (!getRoomState().mine) await seatAction('start', seatId)
}

/** Lets the room wait no longer for ended sessions that a lost device has. */
export function giveUpSessions(): Promise<void> {
  return withRoomWriteLock(async () => {
    await guardedSessionsGiveUp(roomCredentials())
    await afterChange(() => refreshRoomState())
  })
}

/** Names that were sent; one that the room refused isn't sent again and again. */
const sentNames = new Set<string>()

/** Calls the DM's campaign alike on this device and in its room, as whoever renamed it last. */
export async function syncRoomName(): Promise<void> {
  const { joined, role, code, lastSync, campaignName: roomName } = getRoomState()
  const campaignName = sharedDeviceName()
  const isOwnRoom = joined && role === 'dm' && lastSync > 0 && readRoomSeat()?.code === code
  const sent = `${code}\n${campaignName}`
  if (!isOwnRoom || (roomName && followRoomName(roomName, !campaignName)) || !campaignName || sentNames.has(sent))
    return
  sentNames.add(sent)
  const rename = async () => {
    const seat = expectRoomSeat()
    if (seat.role !== 'dm' || seat.code !== code) return
    await applyChange(await sectionedRoomRename({ code, token: seat.token, campaignName }))
    sentNames.delete(sent)
  }
  // The name is no reason to disturb anybody.
  await withRoomWriteLock(rename).catch(() => undefined)
}
