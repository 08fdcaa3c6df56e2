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
      return { phase: 'waiting', firstChangeAt: firstChangeAt ?? at, lastChangeAt: lastChangeAt ?? at }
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

interface RenderNotice {
  tone: 'alert' | 'status'
  text: string
}

/** What the DM is told. Most changes are drawn before anybody would read of it. */
export function renderNotice({ phase, firstChangeAt, error }: RenderStatus, now: number): RenderNotice | undefined {
  if (error) return { tone: 'alert', text: `Player view update failed; players see the map concealed. ${error}`.trim() }
  const isBusy = phase === 'waiting' || phase === 'rendering'
  if (!isBusy || firstChangeAt === undefined || now < firstChangeAt + noticeDelay) return undefined
  const text = 'Player view is updating on this device; players see the map concealed until it finishes.'
  return { tone: 'status', text }
}

const store = createStore(idle)
let handler: (() => void) | undefined

/** The page's one status; who draws the pictures writes it, and hears when somebody wants another try. */
export const playerViewStatus = {
  get: store.read,
  set: store.write,
  subscribe: store.subscribe,
  onRetry(next: (() => void) | undefined) {
    handler = next
  },
  retry: () => handler?.(),
}
