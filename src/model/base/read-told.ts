import { isRecord } from './is-record.ts'
import { z } from './schema.ts'

/**
 * Reads what a server or another window tells. Either may have been updated since this page was opened, and tell of fields
 * that closed records (`strictObject`) refuse here: until the page is loaded anew, it goes on without them. Undefined when
 * it is still no such thing.
 */
export function readTold<S extends z.ZodType>(schema: S, value: unknown): z.output<S> | undefined {
  return schema.safeParse(value).data ?? schema.safeParse(withKnownFields(schema, value)).data
}

/** A value without the fields that its schema refuses, however deep they lie. */
export function withKnownFields(schema: z.ZodType, value: unknown): unknown {
  if (schema instanceof z.ZodArray)
    return Array.isArray(value) ? value.map((entry) => withKnownFields(schema.element as z.ZodType, entry)) : value
  if (schema instanceof z.ZodUnion) {
    const readings = schema.options.map(
      (option) => [option as z.ZodType, withKnownFields(option as z.ZodType, value)] as const,
    )
    return readings.find(([option, reading]) => option.safeParse(reading).success)?.[1] ?? value
  }
  // Optional, nullable, with a default …
  if ('unwrap' in schema) return withKnownFields((schema as z.ZodOptional).unwrap() as z.ZodType, value)
  if (!isRecord(value) || !(schema instanceof z.ZodObject || schema instanceof z.ZodRecord)) return value
  const isClosed = schema instanceof z.ZodObject && schema.def.catchall instanceof z.ZodNever
  const partOf = (name: string) =>
    (schema instanceof z.ZodRecord ? schema.valueType : schema.shape[name]) as z.ZodType | undefined
  const fields = Object.entries(value).flatMap(([name, field]) => {
    const part = partOf(name)
    if (part) return [[name, withKnownFields(part, field)]]
    return isClosed ? [] : [[name, field]]
  })
  return Object.fromEntries(fields)
}
