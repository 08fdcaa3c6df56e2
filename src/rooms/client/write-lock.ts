import { must } from '#model/base/refusal.ts'
import { roomSeatKey } from '#storage/device/room/room-seat.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'

/** How long an action waits for another window of this device. */
const patience = 15_000

let lastWrite: Promise<unknown> = Promise.resolve()

/** Who writes in this window now. */
let turn: { since: number; isAlone: boolean } | undefined

/**
 * Runs whatever changes the seat or the room, one after the other in all windows of this device. An action that waited
 * while the user opened another campaign ends here.
 */
export function withRoomWriteLock<Result>(operation: () => Promise<Result>): Promise<Result> {
  const key = roomSeatKey()
  const run = async () => {
    turn = { since: performance.now(), isAlone: false }
    try {
      return await amongWindows(`${key}.write`, async () => {
        must(key === roomSeatKey(), 'The campaign changed before this action could finish. Your draft is retained.')
        return operation()
      })
    } finally {
      turn = undefined
    }
  }
  const result = lastWrite.then(run)
  lastWrite = result.catch(() => undefined)
  return result
}

/**
 * Called by whoever holds the lock to end the turn, the seat or the room, or to copy the campaign: what is done here from
 * now on waits for the end of it, and isn't kept for a seat that is gone by then.
 */
export function actAlone(): void {
  if (turn) turn.isAlone = true
}

/** How long whoever acts waits to hear of it. Then the action counts as waiting, and its button is free again. */
export const userPatience = 2000

/** Waits until whoever has the lock holds up the others, or until that doesn't matter any more. */
export async function untilHeldUp(isOver: () => boolean): Promise<void> {
  while (!isOver()) {
    const left = turn && !turn.isAlone ? turn.since + userPatience - performance.now() : userPatience
    if (left <= 0) return
    await new Promise((done) => setTimeout(done, left))
  }
}

async function amongWindows<Result>(name: string, operation: () => Promise<Result>): Promise<Result> {
  // Browsers have locks on secure pages only; elsewhere, each window keeps order for itself. A guest's seat and campaign
  // are in one window in any case.
  const locks = isGuestSession() ? undefined : globalThis.navigator?.locks
  if (!locks) return operation()
  const waiting = new AbortController()
  // No refusal: nobody has judged the action yet, and a message, say, is sent again by itself.
  const timer = setTimeout(() => waiting.abort(new Error(busy)), patience)
  return locks.request(name, { signal: waiting.signal }, () => {
    clearTimeout(timer)
    return operation()
  })
}

const busy = 'Another window is still busy with this campaign. Nothing was changed; try again in a moment.'
