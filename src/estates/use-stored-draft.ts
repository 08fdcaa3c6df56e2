import { useState } from 'react'
import { sameParts } from '#model/base/same-parts.ts'
import { askConfirm } from '#platform/dialogs.ts'

/**
 * A form's own copy of what is stored. It follows until something is typed. From then on it stays as it was left, and
 * tells when the source that it was made of has changed: whoever saves it has to look first.
 */
export function useStoredDraft<T extends object, S>(stored: T, source: S) {
  const [kept, setKept] = useState<{ draft: T; base: T; source: S }>()
  const edited = kept && !sameParts(kept.draft, kept.base) ? kept : undefined
  return {
    draft: edited?.draft ?? stored,
    /** What the draft was made of. */
    source: edited ? edited.source : source,
    isDirty: edited !== undefined,
    isStale: edited !== undefined && !sameParts(edited.source, source),
    change: (changes: Partial<T>) => {
      const { draft, ...begun } = edited ?? { draft: stored, base: stored, source }
      setKept({ ...begun, draft: { ...draft, ...changes } })
    },
    /** From here on it shows what is stored. */
    release: () => setKept(undefined),
    /** The same, if what was typed may go; true when it did. */
    reload: async (title: string, body?: string): Promise<boolean> => {
      if (edited && !(await askConfirm({ title, ...(body && { body }), tone: 'discard' }))) return false
      setKept(undefined)
      return true
    },
  }
}
