import { isRecord } from '../../base/is-record.ts'
import { refuse } from '../../base/refusal.ts'
import type { JournalPath } from './journal-path.ts'

export const changedElsewhere = 'Activity changed elsewhere. Refresh and retry.'

/**
 * Fields of long records that say with null that there is none. A change writes a missing field the same way, and these
 * are never missing.
 */
const neverMissing = ['currentLocationId', 'locationId', 'controllerPurseId']

/** The journal with a value set at a path; null takes away what stands there. Everything off the path is shared. */
export function applyJournalPath(journal: unknown, path: JournalPath, value: unknown): unknown {
  const [step, ...rest] = path
  if (step === undefined) return value
  if (typeof step === 'string') {
    if (!isRecord(journal)) refuse(changedElsewhere)
    if (rest.length > 0) return { ...journal, [step]: applyInside(journal[step], rest, value) }
    if ((value ?? null) !== null || neverMissing.includes(step)) return { ...journal, [step]: value }
    const { [step]: _, ...others } = journal
    return others
  }
  if (!Array.isArray(journal)) refuse(changedElsewhere)
  const list: unknown[] = journal
  const index = list.findIndex((entry) => isRecord(entry) && entry['id'] === step.id)
  if (rest.length > 0) return list.with(requireIndex(index), applyInside(list[index], rest, value))
  if (value === null || value === undefined) return index < 0 ? list : list.toSpliced(index, 1)
  return index < 0 ? [...list, value] : list.with(index, value)
}

function applyInside(inner: unknown, path: JournalPath, value: unknown): unknown {
  if (typeof inner !== 'object' || inner === null) refuse(changedElsewhere)
  return applyJournalPath(inner, path, value)
}

function requireIndex(index: number): number {
  return index < 0 ? refuse(changedElsewhere) : index
}
