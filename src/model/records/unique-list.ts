import { isRecord } from '../base/is-record.ts'
import { z } from '../base/schema.ts'
import { allDistinct } from './fields.ts'

/** A list in which no two records have the same value in one field. */
export function uniqueList<S extends z.ZodType<object>>(
  record: S,
  field: keyof z.output<S> & string,
  sentence: string,
) {
  // Section readers look at a list before they look at its records: an entry can still be anything.
  const identity = (entry: unknown) => (isRecord(entry) ? entry[field] : undefined) ?? entry
  return z.array(record).refine((list) => allDistinct(list.map(identity)), sentence)
}
