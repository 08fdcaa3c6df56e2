/** What the library keeps a record of, as its addresses name it. */
type RecordWord =
  | 'location'
  | 'npc'
  | 'character'
  | 'shop'
  | 'property'
  | 'map'
  | 'marker'
  | 'resource'
  | 'catalog'
  | 'name'
  | 'template'
  | 'material'

type RecordName = [RecordWord, string, ...string[]]

export function libraryRecordKey(...record: RecordName): string {
  return `record:${JSON.stringify(record)}`
}

/** Where the library shows the record with this key. */
export function hrefOfRecordKey(key: string): string {
  return `/library?record=${encodeURIComponent(key)}#records`
}

/** Where the library shows a record: an entry of a pack, for one, by the pack's id, its revision and its own id. */
export function libraryRecordHref(...record: RecordName): string {
  return hrefOfRecordKey(libraryRecordKey(...record))
}
