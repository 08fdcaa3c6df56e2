import { useState } from 'react'

interface Kept<T> {
  draft: T
  base: T
  /** What the source was when the draft was saved: until it changes, the form goes on showing what was saved. */
  savedOver?: { text: string | undefined }
}

export interface FormDraft<T> {
  value: T
  /** The stored value that the draft was made of. */
  base: T
  dirty: boolean
  /** The stored value changed elsewhere while it was edited here. */
  isClashing: boolean
  set: (next: T | ((now: T) => T)) => void
  /** Says that the draft was saved. */
  settle: () => void
  /** Says which of the two counts where they clash. */
  decide: (prefer: 'mine' | 'theirs') => void
}

/** None for a value that isn't there yet. */
const textOf = (value: unknown): string | undefined => JSON.stringify(value)

/** A form's own copy of a stored value. What isn't edited follows the stored one. */
export function useFormDraft<T>(source: T): FormDraft<T> {
  const [kept, setKept] = useState<Kept<T>>()
  const sourceText = textOf(source)
  const savedOver = kept?.savedOver
  const isOver = kept && (savedOver ? savedOver.text !== sourceText : textOf(kept.draft) === sourceText)
  if (isOver) setKept(undefined)
  const { draft: value, base } = kept && !isOver ? kept : { draft: source, base: source }
  const dirty = kept !== undefined && !isOver && !savedOver
  return {
    value,
    base,
    dirty,
    isClashing: dirty && base !== source && textOf(base) !== sourceText,
    set: (next) =>
      setKept((last) => {
        const now: Kept<T> = last && !isOver ? last : { draft: source, base: source }
        // What is edited after a save began with what was saved.
        const before = now.savedOver ? now.draft : now.base
        return { draft: next instanceof Function ? next(now.draft) : next, base: before }
      }),
    settle: () => setKept((last) => last && { ...last, savedOver: { text: sourceText } }),
    decide: (prefer) =>
      setKept((last) => (last && prefer === 'mine' ? { draft: last.draft, base: source } : undefined)),
  }
}
