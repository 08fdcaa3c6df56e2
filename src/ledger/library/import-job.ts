import { createStore } from '#platform/store.ts'

/** The PDF that is being read into the library. */
export interface ImportJob {
  /** The file's. */
  name: string
  page: number
  total: number
  phase: 'read' | 'save'
}

/** Every screen shows how far it is: the DM may go on playing meanwhile. */
export const importJob = createStore<ImportJob | null>(null)
