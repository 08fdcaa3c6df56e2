import { useState, useSyncExternalStore } from 'react'
import type { ReviewOutcome, ReviewRequest } from '#model/rules/review/review-request.ts'
import { isAwaiting } from '#rooms/command-outcome.ts'
import { subscribeRoomState } from '#rooms/room-state-store.ts'
import type { ReviewDecision } from './review-cards.ts'

const keyOf = ({ key }: ReviewRequest) => key

export interface ReviewRow {
  key: string
  item: ReviewRequest
  decided: ReviewDecision | undefined
}

/**
 * Keeps what was decided in its place for as long as the screen is open: a list that closes up makes the next press hit
 * something else. What left the list without a decision here, `outcomeOf` tells of. Give the very same list while
 * nothing changes.
 */
export function useReviewRows(
  items: readonly ReviewRequest[],
  outcomeOf: (item: ReviewRequest) => ReviewOutcome,
): { rows: ReviewRow[]; mark: (key: string, decision: ReviewDecision) => void } {
  const [decisions, setDecisions] = useState<ReadonlyMap<string, ReviewDecision>>(new Map())
  const [kept, setKept] = useState<{ items: readonly ReviewRequest[]; seen: ReadonlyMap<string, ReviewRequest> }>()
  let seen = kept?.seen ?? new Map<string, ReviewRequest>()
  if (kept?.items !== items) {
    // A key that is set again stays where it was.
    seen = new Map([...seen, ...items.map((item) => [keyOf(item), item] as const)])
    setKept({ items, seen })
    // An answer holds for good, but what was only set right can stand still again.
    const before = new Set(kept?.items.map(keyOf))
    const again = items.map(keyOf).filter((key) => decisions.get(key)?.outcome === 'resolved' && !before.has(key))
    if (again.length > 0) setDecisions(new Map([...decisions].filter(([key]) => !again.includes(key))))
  }
  const waiting = new Set(items.map(keyOf))
  // The room may refuse what waited for it: from then on, the campaign says what became of the request.
  useSyncExternalStore(subscribeRoomState, () => [...decisions.values()].filter(isAwaiting).length)
  const standing = (decision?: ReviewDecision) =>
    decision?.status !== 'pending' || isAwaiting(decision) ? decision : undefined
  return {
    rows: [...seen].map(([key, item]) => ({
      key,
      item,
      decided: standing(decisions.get(key)) ?? (waiting.has(key) ? undefined : { outcome: outcomeOf(item) }),
    })),
    mark: (key, decision) => setDecisions((last) => new Map([...last, [key, decision]])),
  }
}
