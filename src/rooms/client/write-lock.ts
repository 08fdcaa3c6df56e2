import { must, Refusal } from '#model/base/refusal.ts'
import { roomSeatKey } from '#storage/device/room/room-seat.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'

/** How long an action waits for another window of this device. */
const patience = 15_000

let lastWrite: Promise<unknown> = Promise.resolve()

/**
 * Runs whatever changes the seat or the room, one after the other in all windows of this device. An action that waited
 * while the user opened another campaign ends here.
 */
export function withRoomWriteLock<Result>(operation: () => Promise<Result>): Promise<Result> {
  const key = roomSeatKey()
  const run = () =>
    amongWindows(`${key}.write`, async () => {
      must(key === roomSeatKey(), 'The campaign changed before this action could finish. Your draft is retained.')
      return operation()
    })
  const result = lastWrite.then(run)
  lastWrite = result.catch(() => undefined)
  return result
}

async function amongWindows<Result>(name: string, operation: () => Promise<Result>): Promise<Result> {
  // Browsers have locks on secure pages only; elsewhere, each window keeps order for itself. A guest's seat and campaign
  // are in one window in any case.
  const locks = isGuestSession() ? undefined : globalThis.navigator?.locks
  if (!locks) return operation()
  const waiting = new AbortController()
  const timer = setTimeout(() => waiting.abort(new Refusal(busy)), patience)
  return locks.request(name, { signal: waiting.signal }, () => {
    clearTimeout(timer)
    return operation()
  })
}

const busy = 'Another window is still busy with this campaign. Nothing was changed; try again in a moment.'
