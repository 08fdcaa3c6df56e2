interface Listeners<Arguments extends unknown[]> {
  /** Gives the way to stop listening. */
  subscribe: (listener: (...given: Arguments) => void) => () => void
  notify: (...given: Arguments) => void
  /** Whether anybody listens. */
  isHeard: () => boolean
}

/** A set of listeners that are told of changes, in the order in which they came. */
export function createListeners<Arguments extends unknown[] = []>(): Listeners<Arguments> {
  const listeners = new Set<(...given: Arguments) => void>()
  return {
    subscribe: (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    notify: (...given) => {
      // A copy: a listener may leave, or bring another, while it is told.
      for (const listener of Array.from(listeners)) listener(...given)
    },
    isHeard: () => listeners.size > 0,
  }
}
