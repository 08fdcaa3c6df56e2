import { randomId } from '#contract/cryptography.ts'
import { refuse } from '#model/base/refusal.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import { verifiedAccountId } from '../whose.ts'
import { accountRecoveryPrefix } from './recovery-copies.ts'
import { allLastSeats, forgetLastSeat } from './last-seats.ts'
import { readRoomSeatOf, type RoomSeat, roomSeatKey } from './room-seat.ts'

/** What an account's DM did, and what lies on this device alone. */
interface DeviceCopy {
  code: string
  seatId: string
  batchId: string
  commands: readonly Command[]
  userId: string
  /** When it was put aside; work of a seat that goes on has no such time. */
  exportedAt?: number
  separateSeat?: true
}

/**
 * What a seat did and its room never took, as it is kept when this device goes over to another state of the seat, or gives
 * it up.
 */
export function archivedTurn(
  { code, seatId, batchId, pending: commands }: RoomSeat,
  { campaignId, userId }: { campaignId: string; userId: string },
): [key: KeptKey, text: string] {
  const copy: DeviceCopy = { userId, code, seatId, batchId, commands, exportedAt: Date.now(), separateSeat: true }
  return [ownersKey`${accountRecoveryPrefix}${campaignId}.${batchId}.${randomId()}`, JSON.stringify(copy)]
}

/** Takes the seats of all accounts off this device: whoever uses it next would get in with them. */
export function forgetAccountSeats(): void {
  for (const seat of allLastSeats()) {
    const { code, userId, waiting: pending = [] } = seat
    if (!userId) continue
    forgetLastSeat(seat)
    const left = { ...seat, role: 'player' as const, revision: 0, pending, batchId: randomId() }
    if (pending.length > 0) keepValue(...archivedTurn(left, { campaignId: `account-${userId}-${code}`, userId }))
  }
  const start = roomSeatKey('')
  for (const key of valueKeys(`${start}account-`)) {
    const campaignId = key.slice(start.length)
    const seat = readRoomSeatOf(campaignId)
    // First, so that there is room for what is left of it.
    keepValue(key, null)
    if (!seat || seat.pending.length === 0) continue
    // Older seats don't tell whose they are, but their campaign does.
    const userId = seat.userId ?? campaignId.slice('account-'.length, -`-${seat.code}`.length)
    keepValue(...archivedTurn(seat, { campaignId, userId }))
  }
}

/** The keys under which this device keeps such work, for the account that this window has made sure of. */
export function deviceCopyKeys(userId: string): KeptKey[] {
  if (userId === '' || userId !== verifiedAccountId()) return []
  const keys = [...valueKeys(accountRecoveryPrefix), ...valueKeys(roomSeatKey(`account-${userId}-`))]
  return keys.filter((key) => findDeviceCopy(key, userId) !== undefined)
}

/** Reads it again as it is now. */
export function readDeviceCopy(key: KeptKey, userId: string): DeviceCopy {
  return findDeviceCopy(key, userId) ?? refuse('This recovery copy is no longer on this device.')
}

export function isArchivedCopy({ separateSeat }: DeviceCopy): boolean {
  return separateSeat === true
}

function findDeviceCopy(key: KeptKey, userId: string): DeviceCopy | undefined {
  const stored = (parseValue(readValue(key)) ?? {}) as Partial<DeviceCopy & RoomSeat & { revoked: boolean }>
  if (!key.startsWith(accountRecoveryPrefix)) {
    const { code = '', seatId = '', batchId = '', role, pending } = stored
    const hasWork = role === 'dm' && Array.isArray(pending) && pending.length > 0
    return hasWork ? { userId, code, seatId, batchId, commands: pending } : undefined
  }
  // Those of seats that are gone have a list of their own.
  const isArchived = !stored.revoked && stored.separateSeat === true && stored.userId === userId
  return isArchived && Array.isArray(stored.commands) ? (stored as DeviceCopy) : undefined
}
