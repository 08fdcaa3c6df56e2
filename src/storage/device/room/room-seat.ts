import { refuse } from '#model/base/refusal.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { splitJournalPatch } from '#model/rules/patch/diff-to-patch.ts'
import { randomId } from '#contract/cryptography.ts'
import {
  anybodysKey,
  blockedStorageText,
  keepValue,
  type KeptKey,
  ownersKey,
  parseValue,
  readValue,
} from '#platform/device-values.ts'
import { getActiveCampaignId } from '../../state/active-campaign.ts'
import { isGuestSession } from '../../state/guest-session.ts'
import { noteGuest, ownerOf } from '../whose.ts'
import { guestName, keepWaiting, listLastSeats } from './last-seats.ts'

/** This device's place in a shared room. */
export interface RoomSeat {
  code: string
  /** The seat's secret, which every call to the room carries. */
  token: string
  seatId: string
  sessionId?: string
  role: 'dm' | 'player'
  purseIds: readonly string[]
  shopIds?: readonly string[]
  /** The account that it belongs to. */
  userId?: string
  /** When the DM began the room, if that was on this device. */
  since?: number
  /** The room's revision that the device's copy shows; -1: that copy has to be written anew. */
  revision: number
  /** How the room was played when it last answered. */
  live?: boolean
  /** The commands that the room doesn't have yet, oldest first. */
  pending: readonly Command[]
  /** Ids of those that the room held for the end of this seat's turn when it last answered. */
  heldByRoom?: readonly string[] | undefined
  /** What they are sent under, so that the room takes them once. */
  batchId: string
  /** Ids of those that others may still join: no request has ever carried them, so the room can't have them. */
  neverSent?: readonly string[]
  /** The tab that a player's seat belongs to; tabs that it opened are one with it. */
  holder?: string
}

/** Lets a player's window return to its seat after a reload. */
const reconnectKey = anybodysKey('coinreckon.player.reconnect.v1')
/** Where earlier versions kept a seat. */
const formerKey = anybodysKey('velto.cloud.v1')

let playerSeat: RoomSeat | undefined

export function roomSeatKey(campaignId = getActiveCampaignId()): KeptKey {
  return ownersKey`velto.cloud.v2.${campaignId}`
}

/**
 * Keeps the seat. A player's lives in this window alone, as the campaign of a guest does: the browser keeps what a reload
 * needs to return, and what the room doesn't have yet.
 */
export function saveRoomSeat(seat: RoomSeat, campaignId = getActiveCampaignId()): void {
  const isKept =
    seat.role === 'player' ? savePlayerSeat(seat) : keepValue(roomSeatKey(campaignId), JSON.stringify(seat))
  if (!isKept) {
    refuse(
      blockedStorageText() || 'This device could not save its seat in the room. Free some storage, then try again.',
    )
  }
}

function savePlayerSeat(seat: RoomSeat): boolean {
  const { revision: _, neverSent: __, ...kept } = seat
  const keep = (texts: typeof kept) => keepValue(reconnectKey, JSON.stringify(texts), 'sessionStorage')
  // Where there is no room for what waits, this window has it all the same.
  if (!keep(kept) && !keep({ ...kept, pending: [] })) return false
  keepWaiting(seat, playerSeat?.pending)
  playerSeat = seat
  return true
}

/** Gives up the seat of this window's campaign. */
export function forgetRoomSeat(): void {
  if (isGuestSession()) {
    playerSeat = undefined
    keepValue(reconnectKey, null, 'sessionStorage')
  } else keepValue(roomSeatKey(), null)
}

/** Lets the tab that a player's link has opened play in the same seat. */
export function followToSeat(lead: string): void {
  const last = listLastSeats().find(({ seatId }) => seatId === lead)
  if (!last) return
  const { code, token, seatId, purseIds, holder, userId, player = '' } = last
  if (!userId) noteGuest(guestName(code, player))
  const seat = { code, token, seatId, purseIds, holder, ...(userId && { userId }) }
  // What waits is sent by the tab that has it.
  saveRoomSeat({ ...seat, role: 'player', revision: 0, pending: [], batchId: randomId() })
}

/** The seat of this window's campaign; null outside a room, and where what is kept of it can't be used. */
export function readRoomSeat(): RoomSeat | null {
  if (isGuestSession()) {
    playerSeat ??= returningSeat(reconnectKey, 'player')
    return playerSeat ?? null
  }
  const text = readValue(roomSeatKey())
  return text === null ? takeOverFormerSeat() : readKeptSeat(text)
}

/** The DM's seat that the device keeps for another campaign than this window's. */
export function readRoomSeatOf(campaignId: string): RoomSeat | null {
  const text = readValue(roomSeatKey(campaignId))
  return text === null ? null : readKeptSeat(text, campaignId)
}

/** Closes what waits against changes, before it goes anywhere. */
export function closeWaiting(): RoomSeat {
  const { neverSent, ...seat } = expectRoomSeat()
  if (neverSent) saveRoomSeat(seat)
  return seat
}

export function expectRoomSeat(): RoomSeat {
  return readRoomSeat() ?? refuse('Join a campaign first.')
}

function isSeat(value: unknown): value is RoomSeat {
  const { token, code } = (value ?? {}) as Partial<Record<keyof RoomSeat, unknown>>
  return typeof token === 'string' && typeof code === 'string' && token !== '' && code !== ''
}

function returningSeat(key: KeptKey, role?: RoomSeat['role']): RoomSeat | undefined {
  const kept = parseValue(readValue(key, 'sessionStorage'))
  if (!isSeat(kept) || (role && kept.role !== role)) return undefined
  const { pending, batchId } = kept
  // Earlier versions kept none of a player's actions.
  const waiting =
    role === 'player' && Array.isArray(pending) ? { pending, batchId } : { pending: [], batchId: randomId() }
  return { ...kept, revision: 0, ...waiting }
}

function takeOverFormerSeat(): RoomSeat | null {
  const seat = returningSeat(formerKey)
  if (!seat) return null
  if (keepValue(roomSeatKey(), JSON.stringify(seat))) keepValue(formerKey, null, 'sessionStorage')
  return withOwner(seat)
}

function readKeptSeat(text: string, campaignId = getActiveCampaignId()): RoomSeat | null {
  const kept = parseValue(text)
  if (!isSeat(kept) || !Array.isArray(kept.pending)) return null
  const pending = kept.pending.map((command) => splitJournalPatch(command))
  if (pending.every((command, index) => command === kept.pending[index])) return withOwner(kept, campaignId)
  const seat = { ...kept, pending }
  keepValue(roomSeatKey(campaignId), JSON.stringify(seat))
  return withOwner(seat, campaignId)
}

function withOwner(seat: RoomSeat, campaignId = getActiveCampaignId()): RoomSeat {
  const owner = seat.role === 'dm' && !seat.userId ? ownerOf(campaignId) : null
  return owner ? { ...seat, userId: owner } : seat
}
