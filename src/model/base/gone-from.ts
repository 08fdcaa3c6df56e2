/*
 * Narrows a comparison by identity down to ids that no longer occur.
 */
import { findById } from './index-of-id.ts'
import { listChange } from './list-change.ts'

type Records = readonly { readonly id: string }[]

/** The records that a change took away. */
export function goneFrom(before: Records = [], after: Records = []): ReadonlySet<string> {
  const { removed, added } = listChange(before, after)
  // A changed record is in both lists, so its id stays out.
  return new Set(removed.flatMap(({ id }) => (findById(added, id) ? [] : id)))
}
