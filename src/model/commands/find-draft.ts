import { indexOfId } from '../base/index-of-id.ts'

interface Identified {
  readonly id: string
}

/**
 * Where the record with this id stands in a list under change, or -1. The search runs over the frozen list, where it
 * takes microseconds; through a draft, each step would make a draft of its own. Only records that this command added or
 * moved are looked for there.
 */
export function indexOfDraft(draft: readonly Identified[], before: readonly Identified[], id: string): number {
  const index = indexOfId(before, id)
  if (index >= 0 && draft[index]?.id === id) return index
  // What is added comes last: with the same end as before, nothing was.
  if (index < 0 && draft.at(-1)?.id === before.at(-1)?.id) return -1
  return draft.findLastIndex((record) => record.id === id)
}

export function findDraft<T extends Identified>(draft: T[], before: readonly Identified[], id: string): T | undefined {
  return draft[indexOfDraft(draft, before, id)]
}
