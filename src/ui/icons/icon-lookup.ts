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
let load: (() => Promise<IconLookup>) | undefined
let loading: Promise<void> | undefined

export const subscribeIconLookup = subscribe

export function getIconLookup(): IconLookup | null {
  return lookup
}

/** The catalog says where its data is; it is large, and loaded when the first emblem needs it. */
export function provideIconLookup(loader: () => Promise<IconLookup>): void {
  load = loader
}

/** Loads once; after a failure the next emblem asks again, and until then goes by its name and category. */
export function loadIconLookup(): void {
  if (lookup || loading || !load) return
  const settle = (loaded: IconLookup | null) => {
    lookup = loaded
    loading = undefined
    if (loaded) notify()
  }
  loading = load().then(settle, () => settle(null))
}
