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

/** Adds pieces to one text: lists of them to join would take twice as long. */
function write(input: unknown, key: string | number): string | undefined {
  const value = hasToJson(input) ? input.toJSON(String(key)) : input
  if (value === null || typeof value !== 'object') return JSON.stringify(value)
  let text = ''
  if (Array.isArray(value)) {
    for (let index = 0; index < value.length; index += 1)
      text += `${index > 0 ? ',' : ''}${write(value[index], index) ?? 'null'}`
    return `[${text}]`
  }
  for (const name of Object.keys(value).sort()) {
    const member = write((value as Record<string, unknown>)[name], name)
    if (member !== undefined) text += `${text && ','}${JSON.stringify(name)}:${member}`
  }
  return `{${text}}`
}

function hasToJson(value: unknown): value is { toJSON(key: string): unknown } {
  return typeof value === 'object' && value !== null && 'toJSON' in value && typeof value.toJSON === 'function'
}
