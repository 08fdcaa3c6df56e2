import { remembered } from '../../base/remembered.ts'
import { listIn } from '../lists/stored-list.ts'

/** An article of the DM's library that the players may read. */
export interface Handout {
  /** The article's own. */
  id: string
  title: string
  text: string
}

export function normalizeHandouts(stored: unknown): Handout[] {
  return listIn(stored, 'handouts').flatMap(({ id, title, text }) =>
    typeof id === 'string' && typeof title === 'string' && typeof text === 'string' ? [{ id, title, text }] : [],
  )
}

/** The handouts of a campaign. */
export const readHandouts = remembered((stored: readonly object[]) => normalizeHandouts(stored))
