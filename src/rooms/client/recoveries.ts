import { randomId } from '#contract/cryptography.ts'
import { isRecord } from '#model/base/is-record.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { downloadJson } from '#platform/save-file.ts'
import {
  accountRecoveryPrefix,
  countUnverifiedRecoveries,
  keepInWindow,
  legacyRecoveryKeys,
  legacyRecoveryPrefix,
  markLegacyRecoveryChecked,
  readRecoveryCopy,
  type RecoveryCopy,
  registerRecovery,
  removeRecoveryCopy,
  windowKey,
} from '#storage/device/room/recovery-copies.ts'
import { describeRecoveryCommand } from '#storage/device/room/recovery-preview.ts'
import type { RoomSeat } from '#storage/device/room/room-seat.ts'
import { verifiedAccountId, windowUser } from '#storage/device/whose.ts'
import { getRoomState, publishRoomState, republishRoomState } from '../room-state-store.ts'
import { guardLeaving } from './poll-loop.ts'
import { writtenIn } from './written-in.ts'

export const exportUnsent = 'Export the unsent recovery copy before closing this document.'

/**
 * Keeps what a seat did and the room never took, now that the seat is gone; gives the copy's id. The campaign has the names
 * for those who do it again. Somebody else may have found the seat of an `absent` guest, as `windowUser` names them.
 */
export function createRecoveryCopy(
  seat: RoomSeat,
  guestSession: boolean,
  table?: CampaignTable,
  absent?: string,
): string {
  const { code, seatId, batchId, pending: commands, userId, role } = seat
  const id = randomId()
  const owner = userId === undefined ? {} : { userId }
  const lines =
    table &&
    commands.map((command) => {
      // A DM goes on with a campaign that has the texts; a player has nothing else of them to read.
      const texts = role === 'player' ? writtenIn(command) : []
      return [describeRecoveryCommand(command, [table]), ...texts].join('\n')
    })
  const made = { id, code, seatId, batchId, commands, exportedAt: Date.now(), ...owner, ...(lines && { lines }) }
  const value: RecoveryCopy = { ...made, separateSeat: true, revoked: true }
  const guestKey = absent === undefined ? ownersKey`${legacyRecoveryPrefix}${code}:${id}` : windowKey(id, absent)
  const key =
    userId === undefined
      ? guestKey
      : ownersKey`${accountRecoveryPrefix}account-${userId}-${code}.${seatId}.${batchId}.${id}`
  // A player leaves nothing on the device; without a key, the copy lives as long as the window.
  const isKept = (!guestSession || absent !== undefined) && keepValue(key, JSON.stringify(value))
  const guest = guestSession && userId === undefined ? (absent ?? windowUser()) : undefined
  if (!isKept) keepInWindow(value, guest)
  registerRecovery({ ...(isKept && { key }), guest, value })
  return id
}

export function exportRecoveryCopy(id: string): Promise<boolean> {
  const copy = readRecoveryCopy(id)
  return downloadJson(`coinreckon-pending-${copy.code}.json`, copy)
}

export function discardRecoveryCopy(id: string): void {
  removeRecoveryCopy(id)
  guardLeaving()
  republishRoomState()
  // There is nothing left to export.
  publishRoomState({ error: getRoomState().error.replace(exportUnsent, '').trim() }, false)
}

interface VerifiedRecoveries {
  verified: number
  /** Copies that no room of this account explains. */
  remaining: number
  /** Whether the browser keeps all of them. */
  durable: boolean
}

/**
 * Copies from before accounts belong to nobody. Those of rooms that the signed-in account runs become its own; the older
 * copy stays until the new one is discarded.
 */
export function verifyLegacyRecoveries(
  userId: string,
  members: readonly { code: string; role: string }[],
): VerifiedRecoveries {
  must(userId !== '' && userId === verifiedAccountId(), 'Sign in before verifying older recovery copies.')
  const ownRooms = new Set(members.filter(({ role }) => role === 'dm').map(({ code }) => code))
  let verified = 0
  let durable = true
  for (const legacyKey of legacyRecoveryKeys()) {
    const value = readLegacyCopy(legacyKey, userId)
    if (!value || !ownRooms.has(value.code)) continue
    const key = ownersKey`${accountRecoveryPrefix}account-${userId}-legacy-${encodeURIComponent(legacyKey)}`
    const isKept = keepValue(key, JSON.stringify({ ...value, legacySourceKey: legacyKey }))
    registerRecovery({ ...(isKept && { key }), legacyKey, value })
    verified += 1
    durable &&= isKept
  }
  markLegacyRecoveryChecked(userId)
  republishRoomState()
  return { verified, remaining: countUnverifiedRecoveries(), durable }
}

function readLegacyCopy(legacyKey: KeptKey, userId: string): RecoveryCopy | undefined {
  const stored = parseValue(readValue(legacyKey))
  if (!isRecord(stored) || !Array.isArray(stored['commands'])) return undefined
  const { code, seatId = '', batchId = '', commands, exportedAt = Date.now(), userId: owner = userId } = stored
  if (owner !== userId) return undefined
  const copy = { id: `legacy:${legacyKey}`, code, seatId, batchId, commands, exportedAt, userId }
  return { ...copy, separateSeat: true, revoked: true } as RecoveryCopy
}
