import type { ComponentType } from 'react'

/** What other parts of the application put beside a map; without its part, a place stays empty. */
export interface MapSlots {
  /** Where the DM runs an encounter. */
  Tracker?: ComponentType<{ id: string }>
}
