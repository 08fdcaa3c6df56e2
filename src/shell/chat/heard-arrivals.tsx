import { useEffect, useRef, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { useReviewCount } from '../review/use-review-count.ts'
import { useChatUnread } from './use-chat-unread.ts'

/** What somebody reads as it comes is read by then. */
const readingTime = 1000

/** Says that something has come in, on whatever screen: all others see it by a number in the menu. */
export function HeardArrivals() {
  const { count: messages } = useChatUnread()
  const requests = useReviewCount(useSeat().role === 'dm')
  return (
    <>
      <HeardCount count={messages} text={countOf(messages, 'unread message')} />
      <HeardCount count={requests} text={`${countOf(requests, 'request')} waiting in Review Inbox`} />
    </>
  )
}

/** Only more of them are news. */
function HeardCount({ count, text }: { count: number; text: string }) {
  const last = useRef(0)
  const [heard, setHeard] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => {
      setHeard(count > last.current ? text : '')
      last.current = count
    }, readingTime)
    return () => clearTimeout(timer)
  }, [count, text])
  return (
    // An open dialog silences everything beside it but what says `aria-live` itself.
    <p role="status" aria-live="polite" className="read-aloud">
      {heard}
    </p>
  )
}
