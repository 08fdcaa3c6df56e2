import { useRouter } from '@tanstack/react-router'
import { useEffect, useEffectEvent, useRef } from 'react'
import { toast } from '#platform/toasts.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { reviewLink, reviewTotal, waitingReviews } from '#model/rules/review/review-queue.ts'
import type { ReviewRequest } from '#model/rules/review/review-request.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'

/** The map itself shows a token's move that waits. */
const isNews = ({ kind, isOwn }: ReviewRequest) => kind !== 'move' && !isOwn

const messageId = 'review-news'

/** Tells the DM at a map what players have just asked for: the Desk, where it waits, is out of sight. */
export function ReviewNews() {
  const router = useRouter()
  const waiting = useLedgerValue(waitingReviews)
  const known = useRef<ReadonlySet<string>>(undefined)
  const told = useRef('')
  const tell = useEffectEvent((rows: readonly ReviewRequest[]) => {
    const last = known.current
    known.current = new Set(rows.map(({ key }) => key))
    const news = last && rows.findLast((row) => isNews(row) && !last.has(row.key))
    // Withdrawn, or decided elsewhere.
    if (told.current && !known.current.has(told.current)) toast.dismiss(messageId)
    if (!news) return
    told.current = news.key
    toast.info(`${news.who}: ${news.what}`, {
      id: messageId,
      // `HeardArrivals` says this on every screen.
      description: <span aria-hidden>{countOf(reviewTotal(rows), 'request')} waiting in Review Inbox</span>,
      duration: 12_000,
      action: { label: 'Look', onClick: () => navigateTo(router, reviewLink(news) ?? '/features/review') },
    })
  })
  useEffect(() => {
    if (waiting) tell(waiting)
  }, [waiting])
  return null
}
