import { sameCanonical } from '#model/base/canonical-json.ts'
import { must } from '#model/base/refusal.ts'

const rewritten = 'Somebody else has just changed the same. Nothing was saved; look at it and try again.'

/**
 * What a form changed of the record that it showed, on the record as it is by now. Written whole, the form's version
 * would take back what happened meanwhile: goods sold, money that came in. Of the fields in `written`, which hold what
 * people type, it takes nothing that the form didn't show yet.
 */
export function withEdited<T extends object>(stored: T, edited: T, shown: T, written: readonly (keyof T)[]): T {
  const result = { ...stored }
  for (const field of new Set([...Object.keys(shown), ...Object.keys(edited)]) as Set<keyof T>) {
    if (sameCanonical(shown[field] ?? null, edited[field] ?? null)) continue
    // The form shows what others changed, but hears of it a little later.
    const isLost = stored[field] !== shown[field] && stored[field] !== edited[field]
    must(!isLost || !written.includes(field), rewritten)
    if (edited[field] === undefined) delete result[field]
    else result[field] = edited[field]
  }
  return result
}
