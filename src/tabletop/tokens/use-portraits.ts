import { useMemo } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'

/** The pictures that characters have chosen, by the ids of their purses. */
export function usePortraits(): ReadonlyMap<string, string | undefined> {
  const purses = useLedgerValue((table) => table.purses)
  return useMemo(
    () => new Map(purses?.map(({ id, portrait, sheet }) => [id, portrait || sheet?.portrait || undefined])),
    [purses],
  )
}
