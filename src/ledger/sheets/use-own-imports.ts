import { useCallback, useEffect, useState } from 'react'
import type { CharacterImport } from '#contract/accounts/sheets.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { failureText } from '#platform/failure-text.ts'
import { useWaitingImports } from '../use-room-state.ts'
import { SheetRouter } from './sheet-router.ts'

/** What the DM of the open shared campaign was asked by this account, read again with each answer. */
export function useOwnImports(code: string) {
  const waiting = useWaitingImports()
  const [readings, read] = useState(0)
  const [known, setKnown] = useState<{ requests: readonly CharacterImport[]; fault: string; isRead: boolean }>({
    requests: [],
    fault: '',
    isRead: false,
  })
  useEffect(
    () =>
      whileWanted(
        (signal) => SheetRouter('sheets/imports', { code }, signal),
        ({ requests }) => setKnown({ requests, fault: '', isRead: true }),
        (failure) => setKnown((last) => ({ ...last, fault: failureText(failure, 'Import failed.') })),
      ),
    [code, waiting, readings],
  )
  return { ...known, reread: useCallback(() => read((count) => count + 1), []) }
}
