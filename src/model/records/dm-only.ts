import { type Reader, readEntries } from '../base/reader.ts'
import { remembered } from '../base/remembered.ts'
import { z } from '../base/schema.ts'

export const dmFields = z.registry<{ isDms: true }>()

/** A field for the DM alone: whatever players see of its record, they get it as if it had never been filled in. */
export function dmOnly<S extends z.ZodOptional | z.ZodDefault>(field: S): S {
  // The same schema may serve other fields, too.
  return field.clone().register(dmFields, { isDms: true }) as S
}

/**
 * Takes the DM's fields out of whatever a schema describes, however deep they lie; undefined where it has none. What has
 * nothing in them stays the very same object.
 */
export function withoutDmFields(schema: z.ZodType): Reader<unknown> | undefined {
  if (dmFields.get(schema)) return () => schema.parse(undefined)
  if (schema instanceof z.ZodObject) {
    const fields = Object.entries<z.ZodType>(schema.shape).flatMap(([name, field]) => {
      const read = withoutDmFields(field)
      return read ? { name, read } : []
    })
    return fields.length > 0 ? objectReader((record) => changedFields(record, fields)) : undefined
  }
  if (schema instanceof z.ZodRecord) {
    const read = withoutDmFields(schema.valueType as z.ZodType)
    if (!read) return undefined
    const fieldsOf = (record: Fields) => Object.keys(record).map((name) => ({ name, read }))
    return objectReader((record) => changedFields(record, fieldsOf(record)))
  }
  if (schema instanceof z.ZodArray) {
    const readEntry = withoutDmFields(schema.element as z.ZodType)
    return readEntry && objectReader((list) => readEntries(list as unknown as readonly unknown[], readEntry))
  }
  if (schema instanceof z.ZodUnion) {
    const readers = schema.options.flatMap((option) => withoutDmFields(option as z.ZodType) ?? [])
    return readers.length > 0 ? (value) => readers.reduce((rest, read) => read(rest), value) : undefined
  }
  // Optional, nullable, with a default …
  return 'unwrap' in schema ? withoutDmFields((schema as z.ZodOptional).unwrap() as z.ZodType) : undefined
}

/** Gives records of a kind as players have them: by that, a command tells whether one still is as its user saw it. */
export function asPlayersHave<Schema extends z.ZodType>(schema: Schema) {
  const read = withoutDmFields(schema)
  return <T extends z.output<Schema>>(record: T): T => (read ? (read(record) as T) : record)
}

type Fields = Readonly<Record<string, unknown>>

function objectReader(read: (value: Fields) => unknown): Reader<unknown> {
  const readOnce = remembered(read)
  return (value) => (typeof value === 'object' && value !== null ? readOnce(value as Fields) : value)
}

function changedFields(record: Fields, fields: readonly { name: string; read: Reader<unknown> }[]): Fields {
  const changed = fields.flatMap(({ name, read }) => {
    const told = record[name] === undefined ? undefined : read(record[name])
    return told === record[name] ? [] : [[name, told] as const]
  })
  if (changed.length === 0) return record
  const all = Object.entries({ ...record, ...Object.fromEntries(changed) })
  return Object.fromEntries(all.filter(([, value]) => value !== undefined))
}
