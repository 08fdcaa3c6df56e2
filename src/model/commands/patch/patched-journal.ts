import { isClockTime } from '../../base/as-seen.ts'
import { deepFreeze } from '../../base/frozen.ts'
import { must, refuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { type Journal, readJournal } from '../../records/journal/journal.ts'
import { applyJournalPath, changedElsewhere } from '../../rules/patch/apply-journal-path.ts'
import type { PatchChange } from '../../rules/patch/diff-to-patch.ts'
import { type JournalPath, parseJournalPath } from '../../rules/patch/journal-path.ts'
import { isTakenAsSent, keepsCurrent, mergeLegacyJournal, withTimeOfDay } from './merge-legacy-journal.ts'
import { PatchedRecords } from './patched-records.ts'

type Values = Pick<PatchChange, 'before' | 'after'>

/**
 * The journal while a patch changes it. Each change is held against what the earlier ones left, but only looks at its
 * own record or section: a patch can hold thousands, and a journal years of play.
 */
export class PatchedJournal {
  #journal: Journal
  /** The lists that changes have looked into, by the fields that lead there. */
  readonly #lists = new Map<string, { fields: string[]; records: PatchedRecords }>()

  constructor(journal: Journal) {
    this.#journal = journal
  }

  apply({ id, before, after }: PatchChange): void {
    const path = id === 'journal' ? [] : (parseJournalPath(id) ?? refuse('Invalid journal change.'))
    const [section] = path
    // Nothing that is sent of such a section counts, but it has to lead somewhere.
    if (typeof section === 'string' && keepsCurrent(section, this.#journal))
      applyJournalPath(this.#journal, path, after)
    else if (!this.#applyToRecord(path, { before, after }))
      this.#journal = changed(this.current, path, { before, after })
  }

  /** The journal as the changes left it, not read yet: halfway, a place can stand in a region that is gone. */
  get current(): Journal {
    for (const { fields, records } of this.#lists.values()) {
      const list = records.list()
      if (list !== listAt(this.#journal, fields))
        this.#journal = applyJournalPath(this.#journal, fields, list) as Journal
    }
    this.#lists.clear()
    return this.#journal
  }

  #applyToRecord(path: JournalPath, values: Values): boolean {
    const depth = path.findIndex((step) => typeof step !== 'string')
    const step = path[depth]
    if (typeof step !== 'object' || depth > 2) return false
    const fields = path.slice(0, depth).filter((name) => typeof name === 'string')
    const records = this.#recordsAt(fields)
    const known = records.get(step.id)
    if (isTakenAsSent(fields[0])) {
      const inside = path.slice(depth + 1)
      records.set(step.id, replaced(known, inside, values))
    } else {
      const small = this.#journalOf(fields, known === undefined ? [] : [known])
      const [record] = listAt(merged(small, path, values), fields)
      records.set(step.id, record)
    }
    return true
  }

  #recordsAt(fields: string[]): PatchedRecords {
    const key = fields.join('/')
    const open = this.#lists.get(key)
    if (open) return open.records
    const records = new PatchedRecords(listAt(this.#journal, fields))
    this.#lists.set(key, { fields, records })
    return records
  }

  /** A journal of a single record, and of the fleet, which tells who is aboard. */
  #journalOf([section = '', part]: string[], list: unknown[]): Journal {
    const { fleet } = this.#journal
    const value = part === undefined ? list : { [part]: list }
    return deepFreeze(readJournal(deepFreeze({ ...(fleet && { fleet }), [section]: value })))
  }
}

function changed(current: Journal, path: JournalPath, values: Values): Journal {
  if (path.length < 2 || !isTakenAsSent(path[0])) return merged(current, path, values)
  const next = replaced(current, path, values) as Journal
  return next.finance ? { ...next, finance: withTimeOfDay(next.finance, current.finance) } : next
}

function listAt(journal: Journal, fields: readonly string[]): readonly unknown[] {
  let value: unknown = journal
  for (const name of fields) value = (value as Record<string, unknown> | undefined)?.[name]
  return Array.isArray(value) ? value : refuse(changedElsewhere)
}

/** A value with a change made in it, when it is what the sender saw. */
function replaced(known: unknown, path: JournalPath, { before, after }: Values): unknown {
  must(path.length === 0 || known !== undefined, changedElsewhere)
  must(sameParts(applyJournalPath(known, path, before) ?? undefined, known, isClockTime), changedElsewhere)
  return applyJournalPath(known, path, after) ?? undefined
}

/**
 * The journal with a change made in it that may come from an older client: what such a client leaves out neither
 * conflicts nor gets lost.
 */
function merged(current: Journal, path: JournalPath, { before, after }: Values): Journal {
  const [sentBefore, sentAfter] = [before, after].map((value) => deepFreeze(applyJournalPath(current, path, value)))
  must(
    current.tradeEconomy || !readJournal(sentAfter).tradeEconomy,
    'Configure a new trade economy with reviewed economy commands; seasonal rolls require DM authority.',
  )
  const isAsSeen = (seen: unknown) => sameParts(seen, current, isClockTime)
  must(isAsSeen(sentBefore) || isAsSeen(mergeLegacyJournal(sentBefore, current)), changedElsewhere)
  return deepFreeze(mergeLegacyJournal(sentAfter, current))
}
