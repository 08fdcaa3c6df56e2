import { useCallback, useState } from 'react'

/** Something that a reading found. */
export interface Find {
  id: string
  /** Chosen to be saved. */
  on: boolean
}

const none: readonly never[] = []

/** What a reading found, as the DM corrects it before any of it is saved. */
export function useFinds<Row extends Find>() {
  const [rows, setRows] = useState<readonly Row[]>(none)
  const [isEdited, setEdited] = useState(false)
  const show = (found: readonly Row[]) => {
    setRows(found)
    setEdited(false)
  }
  // The same function for all rows, or each letter typed would draw hundreds of them anew.
  const change = useCallback((id: string, fields: Partial<Row>) => {
    setRows((last) => last.map((row) => (row.id === id ? { ...row, ...fields } : row)))
    setEdited(true)
  }, [])
  return {
    rows,
    show,
    change,
    /** Something would be lost. */
    isEdited,
    settle: () => setEdited(false),
  }
}
