import { isRecord } from '#model/base/is-record.ts'
import { type PlayerDisplayFrame, playerDisplayFrameSchema } from '#model/records/world/player-display.ts'
import { isDoneInSomeWindow } from '#platform/in-one-window.ts'
import { type RollEvent, setTableScreen } from '#platform/roll-bus.ts'

/*
 * The line between the DM's window and the displays at the table. A display says "ready" while it has nothing to show and
 * "ping" while it has; each is answered, with the frame or with "alive". So the displays keep the beat: a window that the
 * DM has covered with another one may sleep for a minute, but it still answers.
 */

const beat = 1000
/** Whoever was silent for longer isn't there any more. */
const longestSilence = 6000

const channelNames = 'coinreckon.player-display.'
export const playerDisplayChannelName = (sessionId: string) => `${channelNames}${sessionId}`

/** Whether a window of this browser drives displays, as far as browsers tell: each holds the lock of its own. */
export const areDisplaysDriven = () => isDoneInSomeWindow(channelNames)

export const isPlayerDisplaySessionId = (text: string) => /^[0-9a-f-]{36}$/.test(text)

/** What a roll tells a display: of characters, it knows only names. */
const rollEventFields = [
  'id',
  'formula',
  'dice',
  'mode',
  'modifier',
  'total',
  'source',
  'label',
  'character',
] as const satisfies readonly (keyof RollEvent)[]

const diceKind = 'coinreckon.dice'

export interface DisplayController {
  /** Shows something else from now on. */
  show: (frame: PlayerDisplayFrame) => void
  throwDice: (roll: RollEvent) => void
  isHeard: () => boolean
  /** Blanks the displays at once; they stay so until another window drives them. */
  close: () => void
}

/** The DM's end. `isCurrent` says whether this window still has the campaign that the line was opened for. */
export function openDisplayLine(sessionId: string, isCurrent: () => boolean): DisplayController {
  const channel = new BroadcastChannel(playerDisplayChannelName(sessionId))
  let frame: PlayerDisplayFrame | undefined
  let heardAt = -Infinity
  channel.addEventListener('message', ({ data }) => {
    if (data !== 'ready' && data !== 'ping') return
    heardAt = performance.now()
    if (frame && isCurrent()) channel.postMessage(data === 'ready' ? frame : 'alive')
  })
  const isHeard = () => performance.now() - heardAt <= longestSilence
  setTableScreen(isHeard)
  return {
    show(next) {
      frame = next
      channel.postMessage(next)
    },
    throwDice(roll) {
      if (!frame || frame.paused || !isHeard()) return
      const told = Object.fromEntries(rollEventFields.map((field) => [field, roll[field]]))
      channel.postMessage({ kind: diceKind, roll: told })
    },
    isHeard,
    close() {
      if (frame) channel.postMessage({ ...frame, paused: true, map: null, encounter: null, loot: null })
      channel.close()
    },
  }
}

interface DisplayEnd {
  /** The newest frame; undefined once the DM's window is silent. */
  onFrame: (frame: PlayerDisplayFrame | undefined) => void
  onRoll: (roll: RollEvent) => void
  /** Told once, of what may be the frame of a later version. */
  onUnread?: () => void
}

/** The display's end; gives the way to leave. Whatever isn't a message of this line is passed over. */
export function followDisplayLine(sessionId: string, { onFrame, onRoll, onUnread }: DisplayEnd): () => void {
  const channel = new BroadcastChannel(playerDisplayChannelName(sessionId))
  let isWaiting = true
  let tellUnread = onUnread
  let silence: ReturnType<typeof setTimeout> | undefined
  const hear = () => {
    clearTimeout(silence)
    silence = setTimeout(() => {
      isWaiting = true
      onFrame(undefined)
    }, longestSilence)
  }
  channel.addEventListener('message', ({ data }) => {
    if (data === 'alive') {
      if (!isWaiting) hear()
      return
    }
    if (isDice(data)) {
      onRoll(data.roll)
      return
    }
    const frame = playerDisplayFrameSchema.safeParse(data)
    if (!frame.success) {
      if (!isRecord(data)) return
      tellUnread?.()
      tellUnread = undefined
      return
    }
    hear()
    isWaiting = false
    onFrame(frame.data)
  })
  const tell = () => channel.postMessage(isWaiting ? 'ready' : 'ping')
  tell()
  const timer = setInterval(tell, beat)
  return () => {
    clearInterval(timer)
    clearTimeout(silence)
    channel.close()
  }
}

/** What the dice can't show, they leave out by themselves: here counts only that it is a roll. */
function isDice(data: unknown): data is { roll: RollEvent } {
  if (typeof data !== 'object' || data === null || !('kind' in data) || data.kind !== diceKind) return false
  const { roll } = data as { roll?: Partial<RollEvent> | null }
  return typeof roll === 'object' && roll !== null && typeof roll.formula === 'string' && Array.isArray(roll.dice)
}
