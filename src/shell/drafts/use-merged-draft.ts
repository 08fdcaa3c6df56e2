import { type SetStateAction, useState } from 'react'
import { sameParts } from '#model/base/same-parts.ts'

export interface MergedDraftOptions<T> {
  /** The record as it is by now; none while there is none. */
  stored: T | undefined
  /** What the form begins with where nothing is stored. */
  blank: () => T
  /** The record with the changes of both; nothing where they clash and nobody is preferred. */
  merge: (base: T, mine: T, theirs: T, prefer?: 'mine' | 'theirs') => T | undefined
  isSame?: (a: T, b: T) => boolean
}

export type MergedDraft<T extends object> = ReturnType<typeof useMergedDraft<T>>

/**
 * A form's own copy of a record. What isn't edited there follows the stored one, so that a save writes only what was
 * edited; where both changed the same field, the user decides.
 */
export function useMergedDraft<T extends object>({ stored, blank, merge, isSame = sameParts }: MergedDraftOptions<T>) {
  const [kept, setKept] = useState(() => {
    const start = stored ?? blank()
    return { base: start, draft: start }
  })
  let { base, draft } = kept
  const merged = stored && !isSame(stored, base) ? merge(base, draft, stored) : undefined
  if (stored && merged) {
    base = stored
    draft = merged
    setKept({ base, draft })
  }
  return {
    draft,
    /** The stored record that the draft was made of. */
    base,
    isDirty: !isSame(draft, base),
    /** The record changed elsewhere where it was edited here. */
    isClashing: stored !== undefined && !isSame(stored, base),
    setDraft: (change: SetStateAction<T>) =>
      setKept((last) => ({ ...last, draft: typeof change === 'function' ? change(last.draft) : change })),
    decide: (prefer: 'mine' | 'theirs'): void => {
      const decided = stored && merge(base, draft, stored, prefer)
      if (decided) setKept({ base: stored, draft: decided })
    },
    /** The form turns to another record; `stored` has to do so as well. */
    begin: (next: T) => setKept({ base: next, draft: next }),
    /** This was stored; what was edited since stays. */
    settle: (saved: T) => setKept((last) => ({ ...last, base: saved })),
  }
}
