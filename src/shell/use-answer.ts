import { useCallback, useEffect, useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { whileWanted } from '#platform/while-wanted.ts'
import { accountChangedEvent } from '#rooms/account-service/account-request.ts'

interface Heard<Answer> {
  /** The latest answer, also while a newer one is awaited or after one failed. */
  answer: Answer | undefined
  error: string
  isLoading: boolean
  reload: () => void
}

/**
 * Asks now, and again when `ask` is another function or on `reload`. A newer question ends the one under way, and so does
 * leaving the screen. It is also asked again when `refresh` has risen.
 */
export function useAnswer<Answer>(
  ask: (signal: AbortSignal) => Promise<Answer>,
  { fallback, refresh = 0 }: { fallback?: string; refresh?: number } = {},
): Heard<Answer> {
  const [reloads, setReloads] = useState(0)
  const round = reloads + refresh
  const [answer, setAnswer] = useState<Answer>()
  const [settled, setSettled] = useState<{ ask: typeof ask; round: number; error: string }>()
  useEffect(() => {
    const settle = (error: string) => setSettled({ ask, round, error })
    const show = (heard: Answer) => {
      setAnswer(() => heard)
      settle('')
    }
    return whileWanted(ask, show, (fault) => settle(failureText(fault, fallback)))
  }, [ask, round, fallback])
  const isLoading = settled?.ask !== ask || settled.round !== round
  const reload = useCallback(() => setReloads((last) => last + 1), [])
  const error = isLoading ? '' : settled.error
  const hasFailed = error !== ''
  useEffect(() => {
    if (!hasFailed) return undefined
    // It may have failed for want of a session.
    window.addEventListener(accountChangedEvent, reload)
    return () => window.removeEventListener(accountChangedEvent, reload)
  }, [hasFailed, reload])
  return { answer, isLoading, error, reload }
}
