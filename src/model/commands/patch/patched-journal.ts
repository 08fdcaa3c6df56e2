import { isClockTime } from '../../base/as-seen.ts'
import { deepFreeze } from '../../base/frozen.ts'
import { isRecord } from '../../base/is-record.ts'
import { must, refuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { type Journal, readJournal } from '../../records/journal/journal.ts'
import { applyJournalPath, changedElsewhere } from '../../rules/patch/apply-journal-path.ts'
import type { PatchChange } from '../../rules/patch/diff-to-patch.ts'
import { keepsOrder, recordsById } from '../../rules/patch/journal-path-diff.ts'
import { type JournalPath, parseJournalPath } from '../../rules/patch/journal-path.ts'
import { isTakenAsSent, keepsCurrent, mergeLegacyJournal } from './merge-legacy-journal.ts'
import { PatchedRecords } from './patched-records.ts'

/** A part of the journal with a change made somewhere in it, by a client that knows all of it. */
function withChangeAt(known: unknown, path: JournalPath, { before, after }: Pick<PatchChange, 'before' | 'after'>) {
  let current = known
  for (const step of path)
    if (typeof step === 'object') current = recordsById(current)?.get(step.id)
    else current = isRecord(current) ? current[step] : undefined
  // Of a whole value, a patch says with null that there is none.
  return applyJournalPath(known, path, withChange(current ?? null, before ?? null, after ?? null))
}

/**
 * What the sender changed, on top of what the value is by now. A section can travel whole though little of it changed:
 * only what the sender changed has to be as it was seen there.
 */
function withChange(current: unknown, seen: unknown, after: unknown, field = ''): unknown {
  if (sameParts(seen, after)) return current
  // Where there was none yet, two devices may each have begun the same list: it was as good as empty.
  const before = seen ?? (Array.isArray(current) && Array.isArray(after) ? [] : seen)
  if (isRecord(current) && isRecord(before) && isRecord(after)) {
    const names = new Set([...Object.keys(current), ...Object.keys(after)])
    const fields = Array.from(names, (name) => [name, withChange(current[name], before[name], after[name], name)])
    return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
  }
  const [records, known, sent] = [current, before, after].map(recordsById)
  if (records && known && sent && keepsOrder(known.keys(), sent.keys())) {
    for (const id of new Set([...known.keys(), ...sent.keys()])) {
      const record = withChange(records.get(id), known.get(id), sent.get(id))
      if (isRecord(record)) records.set(id, record)
      else records.delete(id)
    }
    return [...records.values()]
  }
  // It only counts changes: where others changed the same record, theirs and this one count.
  if (field === 'revision' && [current, before, after].every((value) => typeof value === 'number'))
    return Number(current) + Number(after) - Number(before)
  const isNow = (value: unknown) => sameParts({ [field]: current }, { [field]: value }, isClockTime)
  must(isNow(before) || isNow(after), changedElsewhere)
  return after
}

type Values = Pick<PatchChange, 'before' | 'after'>

/**
 * The journal while a patch changes it. Each change is held against what the earlier ones left, but only looks at its
 * own record or section: a patch can hold thousands, and a journal years of play.
 */
export class PatchedJournal {
  #journal: Journal
  /** The lists that changes have looked into, by the fields that lead there. */
  readonly #lists = new Map<string, { fields: string[]; records: PatchedRecords }>()
  readonly #isComplete: boolean

  constructor(journal: Journal, isComplete = false) {
    this.#journal = journal
    this.#isComplete = isComplete
  }

  apply({ id, before, after }: PatchChange): void {
    const path = id === 'journal' ? [] : (parseJournalPath(id) ?? refuse('Invalid journal change.'))
    const [section] = path
    if (this.#isComplete) must(!reviewedSections.some((name) => name === section), tradeByCommands)
    // Nothing that is sent of such a section counts, but it has to lead somewhere.
    else if (typeof section === 'string' && keepsCurrent(section, this.#journal)) {
      applyJournalPath(this.#journal, path, after)
      return
    }
    if (!this.#applyToRecord(path, { before, after })) this.#journal = this.#changed(path, { before, after })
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
    const inside = path.slice(depth + 1)
    if (this.#isKnown(fields[0])) records.set(step.id, withChangeAt(known, inside, values) ?? undefined)
    else {
      const small = this.#journalOf(fields, known === undefined ? [] : [known])
      const [record] = listAt(merged(small, path, values), fields)
      records.set(step.id, record)
    }
    return true
  }

  #changed(path: JournalPath, values: Values): Journal {
    const { current } = this
    if (!this.#isKnown(path[0]) || (path.length < 2 && !this.#isComplete)) return merged(current, path, values)
    return withChangeAt(current, path, values) as Journal
  }

  /** Whether the sender knows the whole of a section. Ended sessions never change, and a new one has to be whole. */
  #isKnown(section: JournalPath[number] | undefined): boolean {
    return isTakenAsSent(section) || (this.#isComplete && section !== undefined && section !== 'reports')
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

/** Sections whose rolls and reviewed sums belong together: no hand changes them. */
const reviewedSections = ['tradeEconomy', 'nextSeason', 'pastSeasons'] satisfies readonly (keyof Journal)[]

const tradeByCommands =
  'Configure a new trade economy with reviewed economy commands; seasonal rolls require DM authority.'

function listAt(journal: Journal, fields: readonly string[]): readonly unknown[] {
  let value: unknown = journal
  for (const name of fields) value = (value as Record<string, unknown> | undefined)?.[name]
  return Array.isArray(value) ? value : refuse(changedElsewhere)
}

/**
 * The journal with a change made in it that may come from an older client: what such a client leaves out neither
 * conflicts nor gets lost.
 */
function merged(current: Journal, path: JournalPath, { before, after }: Values): Journal {
  const [sentBefore, sentAfter] = [before, after].map((value) => deepFreeze(applyJournalPath(current, path, value)))
  must(current.tradeEconomy || !readJournal(sentAfter).tradeEconomy, tradeByCommands)
  const isAsSeen = (seen: unknown) => sameParts(seen, current, isClockTime)
  must(isAsSeen(sentBefore) || isAsSeen(mergeLegacyJournal(sentBefore, current)), changedElsewhere)
  return deepFreeze(mergeLegacyJournal(sentAfter, current))
}
