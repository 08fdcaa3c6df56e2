import { atRest } from '#platform/at-rest.ts'
import { createListeners } from '#platform/listeners.ts'

export interface IconRecord {
  icon: string
  category: string
}

/** What the reference data tells of single entries. */
export interface IconLookup {
  /** By kind and key, as in "items:rope". */
  records: ReadonlyMap<string, IconRecord>
  /** By kind, then by name in lower case without signs. */
  names: ReadonlyMap<string, ReadonlyMap<string, IconRecord>>
}

const { subscribe, notify } = createListeners()
let lookup: IconLookup | null = null
let loading: Promise<void> | undefined

export const subscribeIconLookup = subscribe

export function getIconLookup(): IconLookup | null {
  return lookup
}

/** Loads once; after a failure the next emblem asks again, and until then goes by its name and category. */
export function loadIconLookup(): void {
  if (lookup || loading) return
  const settle = (loaded: IconLookup | null) => {
    lookup = loaded
    loading = undefined
    if (loaded) notify()
  }
  // Until then, names and categories have their emblems: the first screen is ready sooner.
  loading = atRest()
    .then(() => import('./reference/icon-reference.ts'))
    .then(
      ({ iconReference }) => settle(iconReference),
      () => settle(null),
    )
}
