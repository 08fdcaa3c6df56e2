import { useState, useSyncExternalStore } from 'react'
import { createListeners } from './listeners.ts'

/** One value that changes outside React, such as what happens while a pointer moves. Who shows it listens. */
export interface Store<Value> {
  read: () => Value
  write: (next: Value) => void
  subscribe: (listener: () => void) => () => void
}

export function createStore<Value>(first: Value): Store<Value> {
  const { subscribe, notify } = createListeners()
  let value = first
  return {
    read: () => value,
    write: (next) => {
      if (Object.is(next, value)) return
      value = next
      notify()
    },
    subscribe,
  }
}

export function useStored<Value>(store: Pick<Store<Value>, 'read' | 'subscribe'>): Value {
  return useSyncExternalStore(store.subscribe, store.read)
}

/** A store that lives as long as the component. */
export function useOwnStore<Value>(first: () => Value): Store<Value> {
  const [store] = useState(() => createStore(first()))
  return store
}
