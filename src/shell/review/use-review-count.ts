import { useEffect, useState } from 'react'
import type * as queueRules from '#model/rules/review/review-queue.ts'
import { useLedgerState, useLedgerValue } from '#ledger/use-ledger.ts'

type QueueRules = typeof queueRules

/** The queue's rules, once loaded: the first screen is drawn without them. */
let rules: QueueRules | undefined

/** How many requests wait for the DM; 0 until that is known. */
export function useReviewCount(enabled = true): number {
  const { ready } = useLedgerState()
  const [loaded, setLoaded] = useState(rules)
  const isMissing = enabled && ready && !loaded
  useEffect(() => {
    if (!isMissing) return undefined
    const later = setTimeout(() => {
      // Without a connection there is no badge this time.
      import('#model/rules/review/review-queue.ts').then(
        (queue) => setLoaded((rules = queue)),
        () => {},
      )
    })
    return () => clearTimeout(later)
  }, [isMissing])
  return useLedgerValue((table) => (enabled && loaded ? loaded.reviewTotal(loaded.waitingReviews(table)) : 0)) ?? 0
}
