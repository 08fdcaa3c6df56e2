/*
 * Asks the account service for the character sheets of whoever is signed in, and shows the copy on
 * this device until the answer is there. Each reload raises a counter that is part of the key
 * `asked`, which starts the layout effect anew; the same key, stored with the answer, ends the
 * loading state. A failure leaves the last list in place beside its text, and as long as there is
 * such a text, `whileSeen` holds `reload`.
 */
import { useCallback, useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import type { SheetList } from '#contract/accounts/sheets.ts'
import { Refusal } from '#model/base/refusal.ts'
import { whileSeen } from '#platform/while-seen.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { AccountError } from '#rooms/account-service/account-request.ts'
import { onCharacterSheetChange } from '#rooms/account-service/character-sheet-change.ts'
import { askWithCopy } from '#storage/device/account-copies.ts'
import { isPreviewing, subscribePlayerPreview } from '#storage/state/preview.ts'
import { subscribeVerifiedAccount, verifiedAccountId } from '#storage/device/whose.ts'
import { failureText } from '#platform/failure-text.ts'
import { SheetRouter } from './sheet-router.ts'

/** What the signed-in account keeps. Nothing is asked, and nothing told, where nobody is signed in. */
export function useAccountSheets() {
  const accountId = useSyncExternalStore(subscribeVerifiedAccount, verifiedAccountId)
  const isPreview = useSyncExternalStore(subscribePlayerPreview, isPreviewing)
  const [readings, read] = useState(0)
  const [answer, setAnswer] = useState<{ asked: string; list?: SheetList; error: string }>()
  const isOpen = accountId !== null && !isPreview
  const asked = `${accountId} ${readings}`
  // Before the screen is drawn: behind the pictures that this asks for, the answer would wait as long again.
  useLayoutEffect(() => {
    if (!isOpen) return undefined
    const keep = (next: { list?: SheetList; error: string }) => setAnswer((last) => ({ ...last, ...next, asked }))
    // A copy only fills a gap: a list of the same account stays, and a first copy gets an empty
    // `asked`, so that loading goes on until the answer itself is stored.
    const showCopy = (list: SheetList) =>
      setAnswer((last) => (last?.list?.userId === list.userId ? last : { asked: '', error: '', ...last, list }))
    return whileWanted(
      (signal) => askWithCopy('sheets', () => SheetRouter('sheets', {}, signal), showCopy),
      (list) => keep({ list, error: '' }),
      (fault) => keep({ error: faultOf(fault) }),
    )
  }, [isOpen, asked])
  // After a change of account the former list is still in the state; comparing the ids keeps it
  // from showing under the new one.
  const list = isOpen && answer?.list?.userId === accountId ? answer.list : undefined
  const fault = isOpen ? (answer?.error ?? '') : ''
  const error = list && fault === unreachable ? unreachableNow : fault
  const reload = useCallback(() => read((count) => count + 1), [])
  useEffect(() => (error ? whileSeen(reload) : undefined), [error, reload])
  // Another name, or another campaign.
  useEffect(() => onCharacterSheetChange(reload), [reload])
  return {
    list,
    hasAccount: isOpen,
    isLoading: isOpen && answer?.asked !== asked,
    error,
    reload,
  }
}

const unreachable = 'The characters of your account can’t be reached now. Those of this campaign are here.'
const unreachableNow = 'Your account can’t be reached now. Its characters are here as this device last had them.'

function faultOf(fault: unknown): string {
  // A 401 gives an empty text, so no error shows and no reload is handed to `whileSeen`.
  if (fault instanceof AccountError && fault.status === 401) return ''
  return fault instanceof Refusal ? failureText(fault, unreachable) : unreachable
}
