import { useCallback, useEffect, useState } from 'react'

interface LiveReadingOptions<Answer> {
  intervalMs: number
  /** Asks again by itself after each interval. */
  isAuto: boolean
  /** Asks as soon as somebody is back at the page, also while it doesn't ask by itself. */
  asksOnReturn: boolean
  /** What is shown after an answer; without it, the answer. */
  merge?: (shown: Answer | undefined, next: Answer) => Answer
}

interface LiveReading<Answer> {
  answer: Answer | undefined
  /** Why there is no answer, if the last try failed. */
  fault: unknown
  isBusy: boolean
  /** When the last answer came, also after a failure. */
  answeredAt: number | undefined
  /** Goes on each second. */
  now: number
  /** Asks at once, whatever is under way. */
  refresh: () => void
  /** Forgets what is shown, and asks at once. */
  startOver: () => void
}

const patience = 12_000

/**
 * Reads something again and again while the page can be seen. A failure takes the last answer from the screen: the
 * monitor never shows as current what it can't confirm. `ask` must stay the same function.
 */
export function useLiveReading<Answer>(
  ask: (signal: AbortSignal) => Promise<Answer>,
  { intervalMs, isAuto, asksOnReturn, merge }: LiveReadingOptions<Answer>,
): LiveReading<Answer> {
  const [answer, setAnswer] = useState<Answer>()
  const [fault, setFault] = useState<unknown>()
  const [isBusy, setBusy] = useState(false)
  const [answeredAt, setAnsweredAt] = useState<number>()
  const [now, setNow] = useState(Date.now)
  const [refreshes, setRefreshes] = useState(0)

  useEffect(() => {
    let request: AbortController | undefined
    let isOver = false

    async function load() {
      if (request || document.visibilityState !== 'visible') return
      const current = new AbortController()
      request = current
      setBusy(true)
      const timeout = setTimeout(
        () => current.abort(new DOMException('The operation timed out.', 'TimeoutError')),
        patience,
      )
      try {
        const next = await ask(current.signal)
        if (isOver) return
        setAnswer((shown) => (merge ? merge(shown, next) : next))
        setFault(undefined)
        setAnsweredAt(Date.now())
        setNow(Date.now())
      } catch (error) {
        if (isOver) return
        setAnswer(undefined)
        setFault(error ?? new Error())
      } finally {
        clearTimeout(timeout)
        request = undefined
        if (!isOver) setBusy(false)
      }
    }

    const loadNow = () => void load()
    loadNow()
    const timer = isAuto ? setInterval(loadNow, intervalMs) : undefined
    const follows = isAuto || asksOnReturn
    if (follows) document.addEventListener('visibilitychange', loadNow)
    if (asksOnReturn) window.addEventListener('online', loadNow)
    return () => {
      isOver = true
      request?.abort()
      setBusy(false)
      clearInterval(timer)
      document.removeEventListener('visibilitychange', loadNow)
      window.removeEventListener('online', loadNow)
    }
  }, [ask, merge, intervalMs, isAuto, asksOnReturn, refreshes])

  useEffect(() => {
    const clock = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(clock)
  }, [])

  const refresh = useCallback(() => setRefreshes((count) => count + 1), [])
  const startOver = useCallback(() => {
    setAnswer(undefined)
    setFault(undefined)
    refresh()
  }, [refresh])
  return { answer, fault, isBusy, answeredAt, now, refresh, startOver }
}
