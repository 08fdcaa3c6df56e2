import { compareNames } from '#platform/compare-names.ts'
import { plainText, searchTerms } from '#model/base/plain-text.ts'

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

const searchedTexts = new WeakMap<LibraryRecord, string>()

function searchedText(record: LibraryRecord): string {
  const known = searchedTexts.get(record)
  if (known !== undefined) return known
  const { name, kind, description, fields } = record
  const text = plainText([name, kind, description, ...fields.flat()].join(' '))
  searchedTexts.set(record, text)
  return text
}

/** The records that have every word of the search somewhere, in the order given; an empty kind stands for all. */
export function searchLibraryRecords(records: readonly LibraryRecord[], query: string, kind = ''): LibraryRecord[] {
  const terms = searchTerms(query)
  return records.filter((record) => {
    if (kind && record.kind !== kind) return false
    return terms.every((term) => searchedText(record).includes(term))
  })
}
