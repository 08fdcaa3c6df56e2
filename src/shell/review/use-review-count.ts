import { useEffect, useState } from 'react'
import type * as queueRules from '#model/rules/review/review-queue.ts'
import type { ReviewRequest, ReviewType } from '#model/rules/review/review-request.ts'
import { useLedgerState, useLedgerValue } from '#ledger/use-ledger.ts'
import { useWaitingImports } from '#ledger/use-room-state.ts'
import { painted } from '#platform/painted.ts'

type QueueRules = typeof queueRules

/** The queue's rules, once loaded: the first screen is drawn without them. */
let rules: QueueRules | undefined

function useQueueRules(enabled: boolean): QueueRules | undefined {
  const { ready } = useLedgerState()
  const [loaded, setLoaded] = useState(rules)
  const isMissing = enabled && ready && !loaded
  useEffect(() => {
    if (!isMissing) return
    painted()
      .then(() => import('#model/rules/review/review-queue.ts'))
      // Without a connection there is no badge this time.
      .then(
        (queue) => setLoaded((rules = queue)),
        () => {},
      )
  }, [isMissing])
  return loaded
}

const everyRequest = () => true

/** How many requests wait for the DM, or some of them; 0 until that is known. */
export function useReviewCount(enabled = true, isCounted: (row: ReviewRequest) => boolean = everyRequest): number {
  const loaded = useQueueRules(enabled)
  const inCampaign =
    useLedgerValue((table) => loaded?.reviewTotal(loaded.waitingReviews(table).filter(isCounted)) ?? 0) ?? 0
  const imports = useWaitingImports()
  return enabled && loaded ? inCampaign + imports : 0
}

/** How many of each type wait in the campaign; undefined until that is known. */
export function useReviewCounts(): Partial<Record<ReviewType, number>> | undefined {
  const loaded = useQueueRules(true)
  return useLedgerValue(
    (table) => loaded && Object.fromEntries(loaded.reviewCountsByType(loaded.waitingReviews(table))),
  )
}
