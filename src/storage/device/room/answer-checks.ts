/*
 * Tests untyped values from a room's answer against schemas and narrows their type where they
 * pass. The guards only say yes or no: a failed check throws nothing, and the caller goes on with
 * the value it passed in, extra fields included.
 */
import { z } from '#model/base/schema.ts'
import type { DepartedSeat, SeatEntry } from '#contract/rooms/room-answers.ts'

/*
 * What a room's answer must have for this device to rely on it. Answers may say more than this version knows.
 */

export const incompleteRoomResponseMessage =
  'The shared campaign response was incomplete. Your pending actions are retained. Try again; if this continues, export any pending actions before refreshing the page.'

const id = z.string().min(1)

/**
 * A seat without a purse leaves purseId out; an empty one fails, as does a pending count of -1 or
 * 1.5.
 */
const seatEntry = z.looseObject({
  id,
  name: z.string(),
  role: z.enum(['dm', 'player']),
  pending: z.int().min(0),
  allowParty: z.boolean(),
  purseId: id.optional(),
})

const memberEntry = z.looseObject({ id, name: z.string(), status: z.string(), invitation: z.string().optional() })

export function isPlainRecord(value: unknown): value is Record<string, unknown> {
  // Null, arrays and a fetch Response are objects to typeof as well, so each is ruled out by
  // itself.
  return typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Response)
}

export function isSeatEntry(value: unknown): value is SeatEntry {
  return seatEntry.safeParse(value).success
}

export function isMemberEntry(value: unknown): value is DepartedSeat {
  return memberEntry.safeParse(value).success
}
