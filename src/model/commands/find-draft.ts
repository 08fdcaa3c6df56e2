import { indexOfId } from '../base/index-of-id.ts'

/**
 * The draft of the record with this id. The search runs over the frozen list, where it takes microseconds; through a
 * draft, each step would make a draft of its own. Only records that this command added or moved are looked for there.
 */
export function findDraft<T extends { id: string }>(draft: T[], before: readonly T[], id: string): T | undefined {
  const index = indexOfId(before, id)
  const found = index < 0 ? undefined : draft[index]
  if (found?.id === id) return found
  if (index < 0 && draft.length <= before.length) return undefined
  return draft.findLast((record) => record.id === id)
}
