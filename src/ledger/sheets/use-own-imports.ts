import { useCallback, useEffect, useState } from 'react'
import type { CharacterImport } from '#contract/accounts/sheets.ts'
import { failureText } from '../run.ts'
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
  useEffect(() => {
    const abort = new AbortController()
    SheetRouter('sheets/imports', { code }, abort.signal).then(
      ({ requests }) => !abort.signal.aborted && setKnown({ requests, fault: '', isRead: true }),
      (failure: unknown) =>
        !abort.signal.aborted && setKnown((last) => ({ ...last, fault: failureText(failure, 'Import failed.') })),
    )
    return () => abort.abort()
  }, [code, waiting, readings])
  return { ...known, reread: useCallback(() => read((count) => count + 1), []) }
}
