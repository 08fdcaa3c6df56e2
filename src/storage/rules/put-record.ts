import type { CommandContext } from '#model/commands/command-context.ts'
import { indexOfDraft } from '#model/commands/find-draft.ts'
import type { DraftLists, FrozenLists, TableRecords } from '#model/records/campaign-table.ts'

type StoreById = Exclude<keyof TableRecords, 'sheets'>

/** Puts a whole record into its store, in the place of the one with its id, if there is one. */
export function putRecord<K extends StoreById>(context: CommandContext, store: K, record: TableRecords[K]): void {
  const lists: DraftLists = context.draft
  const before: FrozenLists = context.before
  const index = indexOfDraft(lists[store], before[store], record.id)
  lists[store].splice(index < 0 ? lists[store].length : index, 1, record)
}
