import { useCallback, useEffect, useState } from 'react'
import type { CharacterImport } from '#contract/accounts/sheets.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { failureText } from '#platform/failure-text.ts'
import { useRoomState } from '../use-room-state.ts'
import { SheetRouter } from './sheet-router.ts'

/** What the DM of the open shared campaign was asked by this account, read again with each answer. */
export function useOwnImports(code: string) {
  const { waitingImports, revision } = useRoomState()
  const [readings, read] = useState(0)
  const [known, setKnown] = useState<{ requests: readonly CharacterImport[]; fault: string; isRead: boolean }>({
    requests: [],
    fault: '',
    isRead: false,
  })
  // One that was answered and another one in its place make the same count, but each counts the room's revision up.
  const news = known.requests.some(({ status }) => status === 'pending') ? revision : 0
  useEffect(
    () =>
      whileWanted(
        (signal) => SheetRouter('sheets/imports', { code }, signal),
        ({ requests }) => setKnown({ requests, fault: '', isRead: true }),
        (failure) => setKnown((last) => ({ ...last, fault: failureText(failure, 'Import failed.') })),
      ),
    [code, waitingImports, news, readings],
  )
  return { ...known, reread: useCallback(() => read((count) => count + 1), []) }
}
