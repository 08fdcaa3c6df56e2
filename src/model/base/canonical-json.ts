/**
 * JSON text with every record's keys in ascending code-unit order: the form in which values are compared and hashed.
 * Written directly: a rebuilt, sorted record would still put number-like keys first.
 */
export function canonicalJson(value: unknown): string {
  return write(value, '') ?? 'null'
}

/** Whether two values are the same to the campaign; a missing value counts as null. */
export function sameCanonical(a: unknown, b: unknown): boolean {
  return Object.is(a, b) || canonicalJson(a) === canonicalJson(b)
}

function write(input: unknown, key: string): string | undefined {
  const value = hasToJson(input) ? input.toJSON(key) : input
  if (value === null || typeof value !== 'object') return JSON.stringify(value)
  if (Array.isArray(value)) return `[${value.map((entry, index) => write(entry, String(index)) ?? 'null').join(',')}]`
  const members: string[] = []
  for (const name of Object.keys(value).sort()) {
    const text = write((value as Record<string, unknown>)[name], name)
    if (text !== undefined) members.push(`${JSON.stringify(name)}:${text}`)
  }
  return `{${members.join(',')}}`
}

function hasToJson(value: unknown): value is { toJSON(key: string): unknown } {
  return typeof value === 'object' && value !== null && 'toJSON' in value && typeof value.toJSON === 'function'
}
