import { createStore } from '#platform/store.ts'

interface ShownKey {
  key: string
  /** Of the account that it belongs to. */
  email: string
  /** A file has it. */
  isSaved?: boolean
}

/**
 * A new recovery key until somebody says that it is saved: nobody can look it up again, so it outlasts the page. Storage
 * never has it.
 */
export const shownKey = createStore<ShownKey | undefined>(undefined)
