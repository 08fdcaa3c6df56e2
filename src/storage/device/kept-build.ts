import { isGuestSession } from '../state/guest-session.ts'

/**
 * The connection may break seconds after an update: the page then lacks most of its parts, and the device still has the
 * whole build before it, which opens without a server (`public/notify-sw.js`). Players in a room stay where they are: loaded
 * anew, their page would wait for the room.
 */
export async function isBuildKept(): Promise<boolean> {
  return !isGuestSession() && (await window.caches?.match('/party').catch(() => undefined)) !== undefined
}
