import { useState } from 'react'

interface Kept<T> {
  draft: T
  /** What the source was when the draft was saved: until it changes, the form goes on showing what was saved. */
  savedOver?: string | undefined
}

export interface FormDraft<T> {
  value: T
  dirty: boolean
  set: (next: T | ((now: T) => T)) => void
  /** Says that the draft was saved. */
  settle: () => void
}

const textOf = (value: unknown) => JSON.stringify(value)

/** A form's own copy of a stored value. What isn't edited follows the stored one. */
export function useFormDraft<T>(source: T): FormDraft<T> {
  const [kept, setKept] = useState<Kept<T>>()
  const sourceText = textOf(source)
  const isSaved = kept?.savedOver !== undefined
  const isOver = kept && (isSaved ? kept.savedOver !== sourceText : textOf(kept.draft) === sourceText)
  if (isOver) setKept(undefined)
  const value = kept && !isOver ? kept.draft : source
  return {
    value,
    dirty: kept !== undefined && !isOver && !isSaved,
    set: (next) =>
      setKept((last) => {
        const now = last && !isOver ? last.draft : source
        return { draft: next instanceof Function ? next(now) : next }
      }),
    settle: () => setKept((last) => last && { draft: last.draft, savedOver: sourceText }),
  }
}
