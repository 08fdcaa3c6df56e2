import { isCount } from '../../base/as-seen.ts'
import { sameCanonical } from '../../base/canonical-json.ts'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { mergeUnlessClashing } from '../../base/merge-changes.ts'
import { must, parseOrRefuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { readJournal } from '../../records/journal/journal.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { type RealmConditions, realmConditionsSchema } from '../../records/realm.ts'
import { checkAccountRemoval } from '../../rules/party/assert-purse-removable.ts'
import { type PatchChange, type PatchedList, patchedLists } from '../../rules/patch/diff-to-patch.ts'
import { parseJournalPath } from '../../rules/patch/journal-path.ts'
import { realmChangeText } from '../../rules/prices/realm-text.ts'
import type { CommandContext } from '../command-context.ts'
import type { CommandRun } from '../command-run.ts'
import { defineCommand } from '../define-command.ts'
import { guardTradeLedgerPatch } from './guard-trade-ledger.ts'
import { PatchedJournal } from './patched-journal.ts'
import { nameOfChange, PatchedStore } from './patched-store.ts'

/**
 * Refuses a patch that takes a purse or a shop away and leaves its goods: no backup of such a campaign could be
 * restored. What was left behind before is no fault of this patch.
 */
function assertNothingLeftBehind(before: CampaignTable, after: CampaignTable): void {
  must(
    leavesNone([before.purses, before.holdings], [after.purses, after.holdings], ({ purseId }) => purseId),
    'This change would leave an item without its account. Nothing was saved. Refresh and retry.',
  )
  must(
    leavesNone([before.shops, before.stock], [after.shops, after.stock], ({ shopId }) => shopId),
    'This change would leave an item for sale without its shop. Nothing was saved. Refresh and retry.',
  )
}

type Goods<T> = readonly [owners: readonly { readonly id: string }[], goods: readonly T[]]

function leavesNone<T>(before: Goods<T>, after: Goods<T>, ownerOf: (record: T) => string): boolean {
  if (before[0] === after[0] && before[1] === after[1]) return true
  const left = withoutOwner(after, ownerOf)
  if (left.length === 0) return true
  const known = new Set(withoutOwner(before, ownerOf))
  return left.every((record) => known.has(record))
}

function withoutOwner<T>([owners, goods]: Goods<T>, ownerOf: (record: T) => string): T[] {
  const ids = new Set(owners.map(({ id }) => id))
  return goods.filter((record) => !ids.has(ownerOf(record)))
}

/** Null where there is no record; one that is left out is none either, and must not pass for anything else. */
const value = z.unknown().default(null)

const changeSchema = z
  .object({
    store: z.enum([...patchedLists, 'realm', 'journal']),
    id: z.string(),
    before: value,
    after: value,
  })
  .refine(({ store, after }) => store === 'journal' || typeof after === 'object', 'Only a record can be saved here.')

/** Changes made by hand on another device, record by record, each with the record as it was seen there. */
export const patch = defineCommand({
  kind: 'patch',
  closingStep: dropPlacesOfDeletedPurses,
  schema: z.object({
    changes: z.array(changeSchema).max(10_000),
    /** The client that wrote it knows the whole journal: what it says of a section counts. */
    complete: z.literal(true).optional(),
  }),
  describe({ changes }) {
    const names = new Set(changes.flatMap((change) => (change.store === 'journal' ? [] : (nameOfChange(change) ?? []))))
    const about = names.size > 0 && names.size < 4 ? ` · ${[...names].join(', ')}` : ''
    return `DM campaign edit · ${countOf(changes.length, 'record change')}${about}`
  },
  run(context, { changes, complete }) {
    guardTradeLedgerPatch(context, changes)
    // A journal that travels along tells what happened itself, and a complete patch has all that there is to tell.
    const isTold = complete || changes.some((change) => change.store === 'journal')
    const writeEvent: CommandContext['writeEvent'] = isTold ? () => {} : (event) => context.writeEvent(event)

    // By hand, the DM edits one at a time.
    const edited = changes.filter(({ store, before, after }) => /^(shops|stock)$/.test(store) && before && after)
    const stores = new Map<PatchedList, PatchedStore>()
    const storeOf = (name: PatchedList) => {
      const store = stores.get(name) ?? new PatchedStore(context.before, name, edited.length > 1)
      stores.set(name, store)
      return store
    }
    const isDone = ({ store, id, after }: PatchChange) =>
      store === 'realm'
        ? sameCanonical(context.before.realm, after)
        : store === 'journal' || storeOf(store).has(id, after)
    const wanted = changes.filter((change) => !isNews(change))
    if (wanted.some(({ store }) => store !== 'journal') && wanted.every(isDone)) {
      const written = new PatchedJournal(context.before.journal, complete)
      for (const change of wanted) if (change.store === 'journal') written.apply(change)
      // The DM did the same on another device: it is told, and booked, once.
      if (sameParts(written.current, context.before.journal, isCount)) return
    }

    const journal = new PatchedJournal(context.before.journal, complete)
    for (const change of changes) {
      if (change.store === 'journal') journal.apply(change)
      else if (change.store === 'realm') context.draft.realm = patchedRealm(context, change, writeEvent)
      else {
        if (change.store === 'purses' && change.after === null)
          checkAccountRemoval({ journal: journal.current }, change.id)
        storeOf(change.store).apply(change, writeEvent)
      }
    }
    const lists = Object.fromEntries([...stores].map(([name, store]) => [name, store.list()]))
    assertNothingLeftBehind(context.before, { ...context.before, ...lists })
    Object.assign(context.draft, lists)
    if (journal.current !== context.before.journal) context.draft.journal = readJournal(journal.current)
  },
})

/** What only tells of the other changes. */
const isNews = ({ store, id }: PatchChange) =>
  store === 'ledger' || (store === 'journal' && newsSections.includes(parseJournalPath(id)?.[0]))
const newsSections: readonly unknown[] = ['events', 'news']

/** The character of a deleted purse stands nowhere, unless it is still expected back. */
function dropPlacesOfDeletedPurses(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const positions = after.journal.world?.characterPositions
  if (!positions || after.purses === before.purses) return after
  const known = new Set(after.purses.map((purse) => purse.id))
  const left = positions.filter((position) => known.has(position.purseId))
  if (left.length === positions.length) return after
  must(
    positions.every((position) => known.has(position.purseId) || !position.downtime),
    'Cancel character downtime before deleting its account.',
  )
  const draft = createDraft(after) as TableDraft
  if (draft.journal.world) draft.journal.world.characterPositions = left
  return finishDraft(draft) as CampaignTable
}

function patchedRealm(
  { draft }: CommandContext,
  { before, after }: PatchChange,
  writeEvent: CommandContext['writeEvent'],
): RealmConditions {
  const fields = (values: unknown): object => Object(values)
  const merged = mergeUnlessClashing(fields(before), fields(after), fields(draft.realm))
  must(merged, 'Economy settings changed elsewhere. Review your pending changes.')
  const realm = parseOrRefuse(realmConditionsSchema, merged)
  const told = (values: unknown) => values as Record<string, number>
  writeEvent({
    kind: 'prices',
    summary: `Economy rules: ${realmChangeText(before, after)}`,
    change: { entity: 'realm', before: told(before), after: told(after) },
  })
  return realm
}
