import { AccountError } from './account-request.ts'

/**
 * Saves a record whose revision counts up with every save. If an answer was lost, nobody knows which revision counts:
 * the next save then sends the last one once more, which the service answers again, and goes on from there.
 */
export function revisedSave<Saved extends { revision: number }>(
  send: (record: Saved) => Promise<Saved>,
): (record: Saved) => Promise<Saved> {
  let unanswered: Saved | undefined
  return async (record) => {
    try {
      const revision = unanswered ? (await send(unanswered)).revision : record.revision
      unanswered = { ...record, revision }
      const saved = await send(unanswered)
      unanswered = undefined
      return saved
    } catch (fault) {
      if (fault instanceof AccountError) unanswered = undefined
      throw fault
    }
  }
}
