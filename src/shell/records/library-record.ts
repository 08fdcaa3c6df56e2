import { compareNames } from '#model/base/compare-names.ts'
import { bestFirst, plainMatcher, plainTextsOf } from '#model/base/search.ts'

/** Something of the campaign, or of the DM's own books and goods, that can be found and looked at. */
export interface LibraryRecord {
  readonly key: string
  readonly name: string
  /** As users read it, such as "Black market". */
  readonly kind: string
  readonly description: string
  readonly image?: string | undefined
  readonly fields: readonly RecordField[]
  /** What a reader should check in the book that it comes from. */
  readonly warnings?: readonly string[]
  readonly links: readonly RecordLink[]
  /** The screen of its own, for what has one; everything else opens in the library. */
  readonly screen?: string
}

export type RecordField = readonly [label: string, value: string]

export interface RecordLink {
  readonly name: string
  readonly href: string
}

export function inRecordOrder(a: LibraryRecord, b: LibraryRecord): number {
  return compareNames(a.name, b.name) || compareNames(a.kind, b.kind) || compareNames(a.key, b.key)
}

const textsOf = plainTextsOf(({ name, kind, description, fields }: LibraryRecord) => {
  // Everything has a "Price": only what the fields say tells one record from another.
  const values = fields.map(([, value]) => value)
  return [name, [kind, description, ...values].join('\n')] as const
})

/** The records that answer a search, the best first; an empty kind stands for all. */
export function searchLibraryRecords(records: readonly LibraryRecord[], query: string, kind = ''): LibraryRecord[] {
  const match = plainMatcher(query)
  return bestFirst(records, (record) => (kind && record.kind !== kind ? 0 : match(...textsOf(record))))
}
