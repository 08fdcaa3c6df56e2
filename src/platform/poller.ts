import { Refusal } from '#model/base/refusal.ts'

export interface PollSubscriber<Value> {
  /** How long to wait between two answers; of several subscribers the most impatient one decides. */
  intervalMs: number
  onResult: (value: Value) => void
  onError: (error: unknown) => void
  /** Asked before each poll. Without it a subscriber wants answers while the page can be seen. */
  wanted?: () => boolean
}

interface SharedPoller<Value> {
  /** Gives the way to stop. */
  subscribe: (key: string, subscriber: PollSubscriber<Value>) => () => void
  /** Asks at once, or right after the request that is under way. */
  refresh: (key: string) => void
  /** What is being watched. */
  keys: () => string[]
}

/** What a poller knows of the page that it runs on. */
export interface PollEnvironment {
  hidden: () => boolean
  /** Calls back each time the page can be seen again; gives the way to stop. */
  onVisible: (callback: () => void) => () => void
}

const page: PollEnvironment = {
  hidden: () => globalThis.document?.visibilityState === 'hidden',
  onVisible(callback) {
    const { document } = globalThis
    if (!document) return () => {}
    const tell = () => {
      if (!page.hidden()) callback()
    }
    document.addEventListener('visibilitychange', tell)
    return () => document.removeEventListener('visibilitychange', tell)
  },
}

const goneInterval = 60_000

/** An answer that comes so soon needs nothing in its place. */
const glance = 300

/** Shows what the device has of a matter until the answer is there: a line may take long to say nothing. */
export async function askShowing<Value>(ask: () => Promise<Value>, showHere: () => Promise<unknown>): Promise<Value> {
  const timer = setTimeout(() => void showHere(), glance)
  try {
    return await ask()
  } finally {
    clearTimeout(timer)
  }
}

type Outcome<Value> = { value: Value } | { error: unknown }

/** Whoever was asked has no such thing any more. */
export const isGoneFault = (error: unknown) => error instanceof Refusal && 'status' in error && error.status === 404

/** It may come back: it is asked for at once again when something changes. */
const isGone = (outcome: Outcome<unknown>) => 'error' in outcome && isGoneFault(outcome.error)

interface Watch<Value> {
  subscribers: Set<PollSubscriber<Value>>
  timer?: ReturnType<typeof setTimeout>
  isRunning: boolean
  /** Somebody asked for news while a request was under way. */
  again: boolean
  /** For whoever joins later. */
  last?: Outcome<Value>
  /** What the device had, until there is an answer. */
  here?: Outcome<Value>
  stopListening: () => void
}

/**
 * Lets any number of screens watch the same things, each with one request at a time. Until the first answer, they show what
 * `readHere` finds on the device.
 */
export function createSharedPoller<Value>(
  fetchValue: (key: string) => Promise<Value>,
  readHere: (key: string) => Promise<Value | undefined> = async () => undefined,
  { hidden, onVisible }: PollEnvironment = page,
): SharedPoller<Value> {
  const watches = new Map<string, Watch<Value>>()

  async function poll(key: string, isForced = false): Promise<void> {
    const watch = watches.get(key)
    if (!watch) return
    if (watch.isRunning) {
      watch.again ||= isForced
      return
    }
    clearTimeout(watch.timer)
    if (isForced || isWanted(watch)) {
      watch.isRunning = true
      const outcome = await fetchOutcome(key, watch)
      watch.isRunning = false
      if (watches.get(key) !== watch) return
      watch.last = outcome
      tell(watch, outcome)
      if (watch.again) {
        watch.again = false
        return poll(key, true)
      }
    }
    if (watches.get(key) === watch) schedule(key, watch)
  }

  async function fetchOutcome(key: string, watch: Watch<Value>): Promise<Outcome<Value>> {
    const showHere = async () => {
      const value = watch.last ? undefined : await readHere(key).catch(() => undefined)
      if (value === undefined || watch.last) return
      watch.here = { value }
      tell(watch, watch.here)
    }
    try {
      return { value: await askShowing(() => fetchValue(key), showHere) }
    } catch (error) {
      return { error }
    }
  }

  function tell({ subscribers }: Watch<Value>, outcome: Outcome<Value>): void {
    // A copy: a subscriber may leave, or bring another, while it is told.
    for (const subscriber of Array.from(subscribers)) deliver(subscriber, outcome)
  }

  function isWanted({ subscribers }: Watch<Value>): boolean {
    return Array.from(subscribers).some(({ wanted }) => (wanted ? wanted() : !hidden()))
  }

  function schedule(key: string, watch: Watch<Value>): void {
    clearTimeout(watch.timer)
    const interval = Math.min(...Array.from(watch.subscribers, ({ intervalMs }) => intervalMs))
    watch.timer = setTimeout(() => void poll(key), watch.last && isGone(watch.last) ? goneInterval : interval)
  }

  function startWatch(key: string): Watch<Value> {
    const stopListening = onVisible(() => void poll(key))
    const watch: Watch<Value> = { subscribers: new Set(), isRunning: false, again: false, stopListening }
    watches.set(key, watch)
    return watch
  }

  return {
    subscribe(key, subscriber) {
      const watch = watches.get(key) ?? startWatch(key)
      watch.subscribers.add(subscriber)
      const known = watch.last ?? watch.here
      if (known) deliver(subscriber, known)
      if (!watch.isRunning) {
        if (watch.last && !isGone(watch.last)) schedule(key, watch)
        else void poll(key)
      }
      return () => {
        watch.subscribers.delete(subscriber)
        if (watch.subscribers.size > 0 || watches.get(key) !== watch) return
        clearTimeout(watch.timer)
        watch.stopListening()
        watches.delete(key)
      }
    },
    refresh: (key) => void poll(key, true),
    keys: () => Array.from(watches.keys()),
  }
}

function deliver<Value>({ onResult, onError }: PollSubscriber<Value>, outcome: Outcome<Value>): void {
  if ('error' in outcome) onError(outcome.error)
  else onResult(outcome.value)
}
