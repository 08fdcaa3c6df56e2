import { sameCanonical } from '../../base/canonical-json.ts'
import { must, parseOrRefuse, refuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { z } from '../../base/schema.ts'
import { type Journal, readJournal } from '../../records/journal/journal.ts'
import { type RealmConditions, realmConditionsSchema } from '../../records/realm.ts'
import { applyJournalPath, changedElsewhere } from '../../rules/patch/apply-journal-path.ts'
import { type PatchChange, type PatchedList, patchedLists } from '../../rules/patch/diff-to-patch.ts'
import { parseJournalPath } from '../../rules/patch/journal-path.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { guardTradeLedgerPatch } from './guard-trade-ledger.ts'
import { mergeLegacyJournal } from './merge-legacy-journal.ts'
import { PatchedStore } from './patched-store.ts'

const changeSchema = z.object({
  store: z.enum([...patchedLists, 'realm', 'journal']),
  id: z.string(),
  before: z.unknown(),
  after: z.unknown(),
})

/** Changes made by hand on another device, record by record, each with the record as it was seen there. */
export const patch = defineCommand({
  kind: 'patch',
  schema: z.object({ changes: z.array(changeSchema).max(10_000) }),
  run(context, { changes }) {
    context.assertDm()
    guardTradeLedgerPatch(context.before.ledger, changes)
    // A journal that travels along tells what happened itself.
    const writeEvent: CommandContext['writeEvent'] = changes.some((change) => change.store === 'journal')
      ? () => {}
      : (event) => context.writeEvent(event)

    const stores = new Map<PatchedList, PatchedStore>()
    let journal: Journal = context.before.journal
    for (const change of changes) {
      if (change.store === 'journal') journal = patchedJournal(journal, change)
      else if (change.store === 'realm') context.draft.realm = patchedRealm(context, change, writeEvent)
      else {
        let store = stores.get(change.store)
        if (!store) stores.set(change.store, (store = new PatchedStore(context.before, change.store)))
        store.apply(change, writeEvent)
      }
    }
    for (const store of stores.values()) store.writeTo(context.draft)
    if (journal !== context.before.journal) context.draft.journal = journal
  },
})

function patchedJournal(current: Journal, { id, before, after }: PatchChange): Journal {
  const path = id === 'journal' ? [] : (parseJournalPath(id) ?? refuse('Invalid journal change.'))
  const [sentBefore, sentAfter] = [before, after].map((value) => applyJournalPath(current, path, value))
  must(
    current.tradeEconomy || !readJournal(sentAfter).tradeEconomy,
    'Configure a new trade economy with reviewed economy commands; seasonal rolls require DM authority.',
  )
  must(sameParts(mergeLegacyJournal(sentBefore, current), current), changedElsewhere)
  return mergeLegacyJournal(sentAfter, current)
}

function patchedRealm(
  { draft }: CommandContext,
  { before, after }: PatchChange,
  writeEvent: CommandContext['writeEvent'],
): RealmConditions {
  must(sameCanonical(draft.realm, before), 'Economy settings changed elsewhere. Review your pending changes.')
  const realm = parseOrRefuse(realmConditionsSchema, after)
  const told = (values: unknown) => values as Record<string, number>
  writeEvent({
    kind: 'prices',
    summary: `Economy rules changed: ${JSON.stringify(before)} → ${JSON.stringify(after)}`,
    change: { entity: 'realm', before: told(before), after: told(after) },
  })
  return realm
}
