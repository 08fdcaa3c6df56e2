import { must } from './refusal.ts'
import { z } from './schema.ts'

/**
 * Records of one shape, field by field: thousands of them repeat neither their fields' names nor what they all share.
 * A field is missing where it is as expected, and has a single value where all records have that one.
 */
export const columnsSchema = z.strictObject({
  count: z.int().min(0).max(200_000),
  fields: z.record(z.string(), z.unknown()),
})

type Columns = z.infer<typeof columnsSchema>

type Flat<T> = Record<keyof T, string | number | boolean>

/** What these records say beyond the expected ones. */
export function toColumns<T extends Flat<T>>(records: readonly T[], expected: readonly T[]): Columns {
  const fields: Columns['fields'] = {}
  for (const name of Object.keys(records[0] ?? {}) as (keyof T & string)[]) {
    const column = records.map((record) => record[name])
    const isExpected =
      records.length === expected.length && column.every((value, row) => value === expected[row]?.[name])
    if (!isExpected) fields[name] = column.every((value) => value === column[0]) ? column[0] : column
  }
  return { count: records.length, fields }
}

/** The records again, or a refusal. Each value is checked once, however many records have it: that is most of the time. */
export function fromColumns<S extends z.ZodObject>(
  { shape }: S,
  { count, fields }: Columns,
  expected: readonly z.output<S>[],
): z.output<S>[] {
  // Where there were none, nothing is as expected, and no field was written.
  if (count === 0) return []
  const names = Object.keys(shape)
  const columns = names.map((name): readonly unknown[] => {
    const { [name]: written } = fields
    if (written === undefined) {
      must(expected.length === count, `"${name}" is missing.`)
      return expected.map((record) => record[name])
    }
    const values = Array.isArray(written) ? written : Array.from({ length: count }, () => written)
    const isRead = (value: unknown) => (shape[name] as z.ZodType).safeParse(value).success
    must(values.length === count && [...new Set(values)].every(isRead), `"${name}" can’t be read.`)
    return values
  })
  return Array.from({ length: count }, (_, row) => {
    const record: Record<string, unknown> = {}
    for (const [place, name] of names.entries()) record[name] = columns[place]?.[row]
    return record as z.output<S>
  })
}
