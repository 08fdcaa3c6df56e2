import { sameCanonical } from '#model/base/canonical-json.ts'

/**
 * What a form changed of the record that it showed, on the record as it is by now. Written whole, the form's version
 * would take back what happened meanwhile: goods sold, money that came in.
 */
export function withEdited<T extends object>(stored: T, edited: T, shown: T): T {
  const result = { ...stored }
  for (const field of new Set([...Object.keys(shown), ...Object.keys(edited)]) as Set<keyof T>) {
    if (sameCanonical(shown[field] ?? null, edited[field] ?? null)) continue
    if (edited[field] === undefined) delete result[field]
    else result[field] = edited[field]
  }
  return result
}
