import type { Journal } from '#model/records/journal/journal.ts'
import { randomId } from '#contract/cryptography.ts'
import { type RecordStore, recordStores } from '#model/records/record-stores.ts'
import type { MetaSection } from './meta-sections.ts'

/** What a change wrote: another window reads that again, and nothing else. */
export interface Written {
  /** The ids of records that were put or deleted. */
  records: Partial<Record<RecordStore, readonly string[]>>
  sections: readonly MetaSection[]
  journal: readonly (keyof Journal)[]
}

/** The version of the campaign that the database holds, with the last changes that led to it. */
export interface Revision {
  stamp: string
  /** Oldest first; each with the stamp that it left. */
  changes: readonly { stamp: string; written: Written }[]
}

const mostChanges = 30
/** Somebody who missed more than this is quicker with reading everything. */
const mostRecords = 300

export function readRevision(stored: unknown): Revision {
  const { stamp, changes } = (stored ?? {}) as { stamp?: unknown; changes?: unknown }
  return {
    stamp: typeof stamp === 'string' ? stamp : '',
    changes: Array.isArray(changes) ? (changes as Revision['changes']) : [],
  }
}

export function nextRevision({ stamp: before, changes }: Revision, written: Written): Revision & { id: 'revision' } {
  const stamp = randomId()
  const nothing: Written = { records: {}, sections: [], journal: [] }
  // The version before the first change counts too: somebody may know that one.
  const known = changes.length > 0 ? changes : [{ stamp: before, written: nothing }]
  const isLarge = Object.values(written.records).flat().length > mostRecords
  const next = isLarge ? [{ stamp, written: nothing }] : [...known, { stamp, written }].slice(-mostChanges)
  return { id: 'revision', stamp, changes: next }
}

/** All that was written since a version; undefined when that is too long ago to tell. */
export function writtenSince({ changes }: Revision, stamp: string): Written | undefined {
  const index = changes.findIndex((change) => change.stamp === stamp)
  if (index < 0) return undefined
  const missed = changes.slice(index + 1).map(({ written }) => written)
  const idsIn = (name: RecordStore) => [...new Set(missed.flatMap(({ records }) => records[name] ?? []))]
  return {
    records: Object.fromEntries(recordStores.map((name) => [name, idsIn(name)])),
    sections: missed.flatMap(({ sections }) => sections),
    journal: missed.flatMap(({ journal }) => journal),
  }
}
