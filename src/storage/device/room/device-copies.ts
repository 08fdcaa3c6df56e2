import { refuse } from '#model/base/refusal.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import { verifiedAccountId } from '../../state/verified-account.ts'
import { accountRecoveryPrefix } from './recovery-copies.ts'
import { type RoomSeat, roomSeatKey } from './room-seat.ts'

/** What an account's DM did, and what lies on this device alone. */
export interface DeviceCopy {
  code: string
  seatId: string
  batchId: string
  commands: readonly Command[]
  userId: string
  /** When it was put aside; work of a seat that goes on has no such time. */
  exportedAt?: number
  separateSeat?: true
}

/** The keys under which this device keeps such work, for the account that this window has made sure of. */
export function deviceCopyKeys(userId: string): string[] {
  if (userId === '' || userId !== verifiedAccountId()) return []
  const keys = [...valueKeys(accountRecoveryPrefix), ...valueKeys(roomSeatKey(`account-${userId}-`))]
  return keys.filter((key) => findDeviceCopy(key, userId) !== undefined)
}

/** Reads it again as it is now. */
export function readDeviceCopy(key: string, userId: string): DeviceCopy {
  return findDeviceCopy(key, userId) ?? refuse('This recovery copy is no longer on this device.')
}

export function isArchivedCopy({ separateSeat }: DeviceCopy): boolean {
  return separateSeat === true
}

function findDeviceCopy(key: string, userId: string): DeviceCopy | undefined {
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
