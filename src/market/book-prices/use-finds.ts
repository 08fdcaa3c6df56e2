import { useCallback } from 'react'
import { useDraft } from '#shell/drafts/use-draft.ts'

/** Something that a reading found. */
export interface Find {
  id: string
  /** Chosen to be saved. */
  on: boolean
}

const none: readonly never[] = []

/** What a reading found in a book, as the DM corrects it before any of it is saved. */
export function useFinds<Row extends Find>(form: string, subject: string) {
  const edit = useDraft<{ rows: readonly Row[] }>({ form, subject, blank: () => ({ rows: none }) })
  const { setDraft } = edit
  // The same function for all rows, or each letter typed would draw hundreds of them anew.
  const change = useCallback(
    (id: string, fields: Partial<Row>) =>
      setDraft(({ rows }) => ({ rows: rows.map((row) => (row.id === id ? { ...row, ...fields } : row)) })),
    [setDraft],
  )
  return {
    edit,
    rows: edit.draft.rows,
    show: (rows: readonly Row[]) => edit.settle({ rows }),
    change,
    /** Something would be lost. */
    isEdited: edit.isDirty,
    settle: () => edit.settle(),
  }
}
