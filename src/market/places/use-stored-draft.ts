import { useState } from 'react'

interface StoredDraft<Stored, Fields> {
  /** What was stored when somebody began to type: sent along, so that nobody else's change is written over. */
  before: Stored
  fields: Fields
  dirty: boolean
  set: (change: Partial<Fields>) => void
  /** Shows what is stored again. */
  drop: () => void
}

/** A form's fields over a stored value, which they follow until somebody types. */
export function useStoredDraft<Stored, Fields extends object>(
  stored: Stored,
  fieldsOf: (stored: Stored) => Fields,
): StoredDraft<Stored, Fields> {
  const [kept, setKept] = useState<{ before: Stored; fields: Fields }>()
  const dirty = kept !== undefined && trimmedText(kept.fields) !== trimmedText(fieldsOf(kept.before))
  // Typed back to what it was, but by now something else is stored.
  if (kept && !dirty && kept.before !== stored) setKept(undefined)
  const { before, fields } = kept ?? { before: stored, fields: fieldsOf(stored) }
  return {
    before,
    fields,
    dirty,
    set: (change) => setKept((last = { before, fields }) => ({ ...last, fields: { ...last.fields, ...change } })),
    drop: () => setKept(undefined),
  }
}

/** Blanks around a text are no change. */
function trimmedText(fields: object): string {
  return JSON.stringify(fields, (_, value: unknown) => (typeof value === 'string' ? value.trim() : value))
}
