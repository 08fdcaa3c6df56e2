import { isClockTime } from '../../base/as-seen.ts'
import { isRecord } from '../../base/is-record.ts'
import { must } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { applyJournalPath, changedElsewhere } from '../../rules/patch/apply-journal-path.ts'
import type { PatchChange } from '../../rules/patch/diff-to-patch.ts'
import type { JournalPath } from '../../rules/patch/journal-path.ts'
import { keepsOrder, recordsById } from '../../rules/patch/journal-path-diff.ts'

/** A part of the journal with a change made somewhere in it, by a client that knows all of it. */
export function withChangeAt(
  known: unknown,
  path: JournalPath,
  { before, after }: Pick<PatchChange, 'before' | 'after'>,
) {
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
