import type { SeenMeanwhile } from '#model/view/world/missing-frames.ts'
import { createStore } from '#platform/store.ts'

/** Whether players' pictures are up to date, as far as this device draws them. */
export interface RenderStatus {
  phase: 'idle' | 'waiting' | 'rendering' | 'failed'
  /** When the first of the changes came that are still to be drawn. */
  firstChangeAt?: number
  lastChangeAt?: number
  error?: string
}

export type RenderEvent =
  | { kind: 'change'; at: number; missing: number }
  | { kind: 'start'; at: number }
  | { kind: 'done'; at: number; missing: number }
  | { kind: 'fail'; at: number; error: string }
  | { kind: 'retry'; at: number }

/** A burst of changes is drawn once it has ended, */
const pause = 600
/** and in any case so long after it began. */
const longestWait = 2000
export const noticeDelay = 1500

const idle: RenderStatus = { phase: 'idle' }

export function renderStatusReducer(status: RenderStatus, event: RenderEvent): RenderStatus {
  const { phase, firstChangeAt, lastChangeAt, error } = status
  const { at } = event
  switch (event.kind) {
    case 'change': {
      if (event.missing === 0) return idle
      const first = phase === 'failed' ? at : (firstChangeAt ?? at)
      return { phase: 'waiting', firstChangeAt: first, lastChangeAt: at, ...(error && { error }) }
    }
    case 'start':
      return { ...status, phase: 'rendering' }
    case 'done':
      if (event.missing === 0) return idle
      return { ...status, phase: 'waiting', firstChangeAt: firstChangeAt ?? at, lastChangeAt: lastChangeAt ?? at }
    case 'fail':
      return { ...status, phase: 'failed', error: event.error }
    case 'retry':
      return { phase: 'waiting', firstChangeAt: at, lastChangeAt: at }
  }
}

/** How many milliseconds to wait before drawing; undefined when nothing waits. */
export function renderDelay({ phase, firstChangeAt, lastChangeAt }: RenderStatus, now: number): number | undefined {
  if (phase !== 'waiting' || lastChangeAt === undefined) return undefined
  const deadline = Math.min(lastChangeAt + pause, (firstChangeAt ?? lastChangeAt) + longestWait)
  return Math.max(0, deadline - now)
}

/** `before`: the room hasn't heard yet what the DM's map shows already. */
export type PlayersSee = SeenMeanwhile | 'before'

const drawing: Readonly<Record<PlayersSee, string>> = {
  nothing: 'Player view is updating on this device; players see the map concealed until it finishes.',
  last: 'Player view is updating on this device; players see the last picture until it finishes.',
  'last for a moment':
    'Player view is updating on this device; players see the last picture for some seconds, then the map concealed.',
  before: 'Your last changes haven’t reached the room yet; until then players see the map without them.',
}

/** What the DM is told. Most changes are drawn before anybody would read of it; what failed is told on every screen. */
export function renderNotice(
  { phase, firstChangeAt, error }: RenderStatus,
  seen: PlayersSee,
  now: number,
): string | undefined {
  const isBusy = !error && (phase === 'waiting' || phase === 'rendering')
  return isBusy && firstChangeAt !== undefined && now >= firstChangeAt + noticeDelay ? drawing[seen] : undefined
}

const failed: Readonly<Record<PlayersSee, string>> = {
  nothing: 'Player view is safely concealed while visibility updates',
  last: 'Players see the last picture while visibility updates',
  'last for a moment':
    'Players see the last picture for some seconds, then the map concealed, while visibility updates',
  before: 'Players see the map without your last changes until these reach the room',
}

export function failureNotice(error: string, seen: PlayersSee): string {
  return `${failed[seen]}: ${error}`
}

const store = createStore(idle)
let handler: (() => void) | undefined

/** The page's one status; who draws the pictures writes it, and hears when somebody wants another try. */
export const playerViewStatus = {
  read: store.read,
  write: store.write,
  subscribe: store.subscribe,
  onRetry(next: (() => void) | undefined) {
    handler = next
  },
  retry: () => handler?.(),
}
