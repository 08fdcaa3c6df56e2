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

export type Columns = z.infer<typeof columnsSchema>

type Flat<T> = Record<keyof T, string | number | boolean>

/** What these records say beyond the expected ones. */
export function toColumns<T extends Flat<T>>(records: readonly T[], expected: readonly T[] = []): Columns {
  const fields: Columns['fields'] = {}
  for (const name of Object.keys(records[0] ?? {}) as (keyof T & string)[]) {
    const column = records.map((record) => record[name])
    const isExpected =
      records.length === expected.length && column.every((value, row) => value === expected[row]?.[name])
    if (!isExpected) fields[name] = column.every((value) => value === column[0]) ? column[0] : column
  }
  return { count: records.length, fields }
}

/** The records again, or a refusal: each field is checked as a whole, in a tenth of the time that each record takes. */
export function fromColumns<S extends z.ZodObject>(
  { shape }: S,
  { count, fields }: Columns,
  expected: readonly z.output<S>[] = [],
): z.output<S>[] {
  const columns = Object.entries<z.ZodType>(shape).map(([name, field]) => {
    const { [name]: written } = fields
    const column = written === undefined ? expected.map((record) => record[name]) : written
    const isRead = Array.isArray(column)
      ? column.length === count && z.array(field).safeParse(column).success
      : field.safeParse(column).success
    must(isRead, `"${name}" can’t be read.`)
    return [name, column] as const
  })
  return Array.from({ length: count }, (_, row) => {
    const record: Record<string, unknown> = {}
    for (const [name, column] of columns) record[name] = Array.isArray(column) ? column[row] : column
    return record as z.output<S>
  })
}
