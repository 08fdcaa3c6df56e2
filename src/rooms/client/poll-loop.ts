import { hasUnstoredRecoveries } from '#storage/device/room/recovery-copies.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { getRoomState, hasPendingCommands, markAttention, publishRoomState } from '../room-state-store.ts'
import { isUnreached, tellsOfLine } from './ask-room.ts'
import { forgetHeldRevision } from './held-revision.ts'

interface PollLoop {
  /** Asks the room once; true when there is no hurry to ask again. */
  poll: () => Promise<boolean>
  /** How often in a row it was in vain: the pause doubles each time. */
  level: number
  /** When the last answer came, or might have. */
  askedAt: number
  timer?: ReturnType<typeof setTimeout>
}

const highestLevel = 4
const pauseAt = (level: number) => Math.min(30_000, 2000 * 2 ** level)

/** Not every lost line ends with "online": whoever comes back or presses something wants to play on now, too. */
const callers = ['online', 'visibilitychange', 'pointerdown', 'keydown']

let loop: PollLoop | undefined

/** Asks the room again and again while the page is looked at and online. One that runs already goes on. */
export function startPollLoop(poll: PollLoop['poll']): void {
  if (!loop) {
    loop = { poll, level: 0, askedAt: performance.now() }
    schedule(loop)
    for (const caller of callers) globalThis.window?.addEventListener(caller, hearCaller, true)
  }
  guardLeaving()
}

export function stopRoomPolling(): void {
  clearTimeout(loop?.timer)
  loop = undefined
  for (const caller of callers) globalThis.window?.removeEventListener(caller, hearCaller, true)
  forgetHeldRevision()
  guardLeaving()
}

function schedule(run: PollLoop, at = run.askedAt + pauseAt(run.level)): void {
  clearTimeout(run.timer)
  run.timer = setTimeout(() => void runOnce(run), at - performance.now())
}

function hearCaller({ type }: Event): void {
  // Until then nobody knows whether the server can still not be reached.
  if (type === 'online' && tellsOfLine(getRoomState().error)) publishRoomState({ status: 'saving', error: '' })
  if (type === 'online') noteArrival()
  else hurry()
}

/** Something arrived, so the line is back: what others did meanwhile is asked for at once, too. */
export function noteArrival(): void {
  if (loop) loop.level = 0
  hurry()
}

/** However long the pause had become, it ends now, unless the room was asked a moment ago. */
function hurry(): void {
  // While the room is being asked, the next time isn't set yet.
  if (loop?.timer !== undefined) schedule(loop, loop.askedAt + pauseAt(0))
}

async function runOnce(run: PollLoop): Promise<void> {
  const isAway = globalThis.navigator?.onLine === false || globalThis.document?.visibilityState === 'hidden'
  // Nothing is asked, so whoever comes back needn't wait.
  if (isAway) return schedule(run, performance.now() + pauseAt(run.level))
  delete run.timer
  let isInVain = true
  try {
    isInVain = await run.poll()
  } catch (error) {
    // One lost question means nothing while nothing waits here: the next one mostly arrives.
    const isHarmless = run.level === 0 && isUnreached(error) && !hasPendingCommands()
    if (run === loop && !isHarmless) markAttention(error)
  }
  run.level = isInVain ? Math.min(highestLevel, run.level + 1) : 0
  run.askedAt = performance.now()
  if (run === loop) schedule(run)
}

/** Asks before the page closes over something that no other place has. */
export function guardLeaving(): void {
  if (loop || hasUnstoredRecoveries()) globalThis.window?.addEventListener('beforeunload', askToStay)
  else globalThis.window?.removeEventListener('beforeunload', askToStay)
}

function askToStay(event: BeforeUnloadEvent): void {
  if (hasUnstoredRecoveries() || (isGuestSession() && hasPendingCommands())) event.preventDefault()
}
