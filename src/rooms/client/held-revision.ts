import { type RoomSeat, roomSeatKey } from '#storage/device/room/room-seat.ts'

/** What this window last took over from the room. */
interface HeldRevision {
  campaignKey: string
  token: string
  seatId: string
  revision: number
  userId?: string
  sessionId?: string
  /** This seat's actions didn't fit what the room had by then: the batch, and why. */
  conflict?: { batchId: string; message: string }
}

let held: HeldRevision | undefined

export function holdRevision(seat: RoomSeat, revision: Omit<HeldRevision, 'campaignKey' | 'token' | 'seatId'>): void {
  const { token, seatId } = seat
  held = { campaignKey: roomSeatKey(), token, seatId, ...revision }
}

export function forgetHeldRevision(): void {
  held = undefined
}

/** Undefined when this window hasn't heard from the room yet in this seat. */
export function heldRevision({ token, seatId }: RoomSeat): HeldRevision | undefined {
  return held?.campaignKey === roomSeatKey() && held.token === token && held.seatId === seatId ? held : undefined
}

/** Why the seat's pending actions don't fit; they are in the user's hands until their batch changes. */
export function standingConflict(seat: RoomSeat): string | undefined {
  const conflict = heldRevision(seat)?.conflict
  return conflict?.batchId === seat.batchId ? conflict.message : undefined
}
