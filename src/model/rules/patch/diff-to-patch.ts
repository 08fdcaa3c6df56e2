import { sameCanonical } from '../../base/canonical-json.ts'
import type { CampaignTable, FrozenLists } from '../../records/campaign-table.ts'
import { readJournal } from '../../records/journal/journal.ts'
import { journalChangeId } from './journal-path.ts'
import { journalPathDiff } from './journal-path-diff.ts'

/** The lists that a patch compares record by record; messages are not patched. */
export const patchedLists = [
  'purses',
  'holdings',
  'shops',
  'stock',
  'ledger',
  'listings',
  'loans',
  'sheets',
  'handouts',
] as const satisfies readonly (keyof FrozenLists)[]

export type PatchedList = (typeof patchedLists)[number]

/** One record as the sender last saw it, and as it is to be; null where there is none. */
export interface PatchChange {
  store: PatchedList | 'realm' | 'journal'
  id: string
  before: unknown
  after: unknown
}

type PatchedTable = Pick<CampaignTable, PatchedList> & Partial<Pick<CampaignTable, 'realm' | 'journal'>>

/**
 * The difference between two versions of a campaign, as one command without an id. `complete` says that this version
 * of the application wrote it, which knows the whole journal; patches of earlier ones lack it.
 */
export function diffToPatch(
  before: PatchedTable,
  after: PatchedTable,
): { kind: 'patch'; complete: true; changes: PatchChange[] } {
  const changes = patchedLists.flatMap((store) => listChanges(store, before[store], after[store]))
  if (!sameCanonical(before.realm ?? null, after.realm ?? null))
    changes.push({ store: 'realm', id: 'realm', before: before.realm ?? null, after: after.realm ?? null })
  return { kind: 'patch', complete: true, changes: [...changes, ...journalChanges(before.journal, after.journal)] }
}

type PatchedRecord = FrozenLists[PatchedList][number]

/** The name of a record within its store. */
export function recordKey(record: PatchedRecord): string {
  return 'id' in record ? record.id : record.purseId
}

function listChanges(
  store: PatchedList,
  before: readonly PatchedRecord[],
  after: readonly PatchedRecord[],
): PatchChange[] {
  if (before === after) return []
  const byKey = (list: readonly PatchedRecord[]) => new Map(list.map((record) => [recordKey(record), record]))
  const [old, current] = [byKey(before), byKey(after)]
  return [...new Set([...old.keys(), ...current.keys()])].flatMap((id) => {
    const [was, is] = [old.get(id) ?? null, current.get(id) ?? null]
    return was === is || sameCanonical(was, is) ? [] : { store, id, before: was, after: is }
  })
}

function journalChanges(before: unknown, after: unknown): PatchChange[] {
  return journalPathDiff(before ?? readJournal(undefined), after ?? readJournal(undefined)).map((change) => ({
    store: 'journal',
    id: journalChangeId(change.path),
    before: change.before,
    after: change.after,
  }))
}

/** Cuts the changes of whole journals into changes by path; a command without any comes back as it is. */
export function splitJournalPatch<C extends { kind: string; changes?: readonly PatchChange[] }>(command: C): C {
  const isWhole = (change: PatchChange) => change.store === 'journal' && change.id === 'journal'
  if (command.kind !== 'patch' || !command.changes?.some(isWhole)) return command
  return {
    ...command,
    changes: command.changes.flatMap((change) =>
      isWhole(change) ? journalChanges(change.before, change.after) : change,
    ),
  }
}
