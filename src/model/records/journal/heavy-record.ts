import { z } from '../../base/schema.ts'

/**
 * A record with megabytes of text or thousands of ids. When reading changes nothing, the schema gives back the very
 * object it got: a reader would find that out only by writing the whole record as text, twice.
 */
export function heavyRecord<S extends z.ZodType>(schema: S) {
  return z.unknown().transform((value, context): z.output<S> => {
    const result = schema.safeParse(value)
    if (result.success) return sameParts(result.data, value) ? (value as z.output<S>) : result.data
    for (const { path, message } of result.error.issues) context.addIssue({ code: 'custom', path, message })
    return z.NEVER
  })
}

function sameParts(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (!isRecord(a) || !isRecord(b)) return false
  const names = Object.keys(a)
  return names.length === Object.keys(b).length && names.every((name) => name in b && sameParts(a[name], b[name]))
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}
