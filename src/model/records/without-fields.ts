/*
 * Builds a reader from a schema, to be run on the records that the schema describes.
 * `withoutFields` walks down the schema and gives a reader only where something marked lies at or
 * below that point; the rest is passed over. Objects and records rebuild themselves through
 * `changedFields`, lists go through `readEntries`.
 */
import { type Reader, readEntries } from '../base/reader.ts'
import { remembered } from '../base/remembered.ts'
import { z } from '../base/schema.ts'

/**
 * Takes the fields that are marked out of whatever a schema describes, however deep they lie; undefined where it has none.
 * What has nothing in them stays the very same object.
 */
export function withoutFields(marked: z.core.$ZodRegistry, schema: z.ZodType): Reader<unknown> | undefined {
  // A marked field becomes what its schema makes of undefined: nothing if it is optional, the
  // default if it has one. A marked schema must therefore accept undefined. The mark sits on the
  // outer schema, so this comes before any unwrapping.
  if (marked.get(schema)) return () => schema.parse(undefined)
  if (schema instanceof z.ZodObject) {
    const fields = Object.entries<z.ZodType>(schema.shape).flatMap(([name, field]) => {
      const read = withoutFields(marked, field)
      return read ? { name, read } : []
    })
    return fields.length > 0 ? objectReader((record) => changedFields(record, fields)) : undefined
  }
  if (schema instanceof z.ZodRecord) {
    const read = withoutFields(marked, schema.valueType as z.ZodType)
    if (!read) return undefined
    const fieldsOf = (record: Fields) => Object.keys(record).map((name) => ({ name, read }))
    return objectReader((record) => changedFields(record, fieldsOf(record)))
  }
  if (schema instanceof z.ZodArray) {
    const readEntry = withoutFields(marked, schema.element as z.ZodType)
    return readEntry && objectReader((list) => readEntries(list as unknown as readonly unknown[], readEntry))
  }
  if (schema instanceof z.ZodUnion) {
    const readers = schema.options.flatMap((option) => withoutFields(marked, option as z.ZodType) ?? [])
    // The value isn't matched to an option: each reader works on what the one before it left.
    return readers.length > 0 ? (value) => readers.reduce((rest, read) => read(rest), value) : undefined
  }
  // Optional, nullable, with a default …
  return 'unwrap' in schema ? withoutFields(marked, (schema as z.ZodOptional).unwrap() as z.ZodType) : undefined
}

type Fields = Readonly<Record<string, unknown>>

function objectReader(read: (value: Fields) => unknown): Reader<unknown> {
  const readOnce = remembered(read)
  return (value) => (typeof value === 'object' && value !== null ? readOnce(value as Fields) : value)
}

function changedFields(record: Fields, fields: readonly { name: string; read: Reader<unknown> }[]): Fields {
  const changed = fields.flatMap(({ name, read }) => {
    // An absent field isn't read, or its default would turn up in a record that never had it.
    const told = record[name] === undefined ? undefined : read(record[name])
    return told === record[name] ? [] : [[name, told] as const]
  })
  if (changed.length === 0) return record
  const all = Object.entries({ ...record, ...Object.fromEntries(changed) })
  // A field that became undefined loses its key, too: `{ a: 1, b: 2 }` with an optional, marked
  // `b` gives `{ a: 1 }`.
  return Object.fromEntries(all.filter(([, value]) => value !== undefined))
}
