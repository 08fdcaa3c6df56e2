import { useCallback, useLayoutEffect, useRef, useState } from 'react'

let lastKey = 0

export interface SheetRows<Entry> {
  /** One for each entry: what is typed in a row stays in it while others come and go. */
  keys: readonly number[]
  add: (entry: Entry) => void
  change: (index: number, changes: Partial<Entry>) => void
  remove: (index: number) => void
  /** Changes one and adds others, as a pasted list does. */
  spread: (index: number, changes: Partial<Entry>, others: readonly Entry[]) => void
}

/** The rows of one of the sheet's lists. Their functions stay the same, so that only the row in hand is drawn again. */
export function useSheetRows<Entry extends object>(
  entries: readonly Entry[],
  onChange: (entries: Entry[]) => void,
): SheetRows<Entry> {
  const [kept, setKeys] = useState<readonly number[]>([])
  const keys = kept.length === entries.length ? kept : entries.map((_, index) => kept[index] ?? ++lastKey)
  if (keys !== kept) setKeys(keys)

  const latest = useRef({ entries, onChange })
  useLayoutEffect(() => {
    latest.current = { entries, onChange }
  })
  const replace = useCallback((next: (entries: readonly Entry[]) => Entry[]) => {
    latest.current.onChange(next(latest.current.entries))
  }, [])
  return {
    keys,
    add: useCallback((entry) => replace((now) => [...now, entry]), [replace]),
    change: useCallback(
      (index, changes) => replace((now) => now.with(index, { ...now[index], ...changes } as Entry)),
      [replace],
    ),
    spread: useCallback(
      (index, changes, others) =>
        replace((now) => [...now.with(index, { ...now[index], ...changes } as Entry), ...others]),
      [replace],
    ),
    remove: useCallback(
      (index) => {
        setKeys((now) => now.toSpliced(index, 1))
        replace((now) => now.toSpliced(index, 1))
      },
      [replace],
    ),
  }
}
