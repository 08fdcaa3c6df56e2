import { remembered } from '../../base/remembered.ts'
import { tellTitlesApart } from '../../base/tell-apart.ts'
import { listIn } from '../lists/stored-list.ts'

/** An article of the DM's library that the players may read. */
export interface Handout {
  /** The article's own. */
  id: string
  title: string
  text: string
  /** When it was shared: one that was taken back and is shared again is news again. */
  at?: number
}

export function normalizeHandouts(stored: unknown): Handout[] {
  return listIn(stored, 'handouts').flatMap(({ id, title, text, at }) =>
    typeof id === 'string' && typeof title === 'string' && typeof text === 'string'
      ? [{ id, title, text, ...(typeof at === 'number' && { at }) }]
      : [],
  )
}

/** The handouts of a campaign as they were shared, such as the pages of a diary. The campaign has them in the order of their ids. */
export const readHandouts = remembered((stored: readonly object[]) =>
  tellTitlesApart(
    normalizeHandouts(stored)
      .toSorted((a, b) => (a.at ?? 0) - (b.at ?? 0))
      .toReversed(),
  ).toReversed(),
)
