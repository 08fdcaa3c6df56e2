import { useEffect, useRef, useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { campaignQuests } from '#model/rules/quests/quest-lists.ts'
import type { ReviewRequest } from '#model/rules/review/review-request.ts'
import { poolLots } from '#model/rules/treasure/pool-lots.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { isRoomFullySynced, roomStatusLines } from '#rooms/status/room-status.ts'
import { useSettledRoom } from '../connection/use-settled-room.ts'
import { useReviewCount } from '../review/use-review-count.ts'
import { useChatUnread } from './use-chat-unread.ts'

/** What somebody reads as it comes is read by then. */
const readingTime = 1000

/** What the DM began needs no telling. */
const isAsked = ({ isOwn }: ReviewRequest) => !isOwn

/**
 * Says on whatever screen how play goes in the room, and that something has come in. All others see it in the frame, which
 * is drawn anew with each screen: there it would be said every time.
 */
export function HeardArrivals() {
  const { count, unread } = useChatUnread()
  const { role } = useSeat()
  const news = useLedgerValue(({ journal }) => journal.news)
  const quests = useLedgerValue(campaignQuests)
  const treasure = useLedgerValue(poolLots)?.flatMap(({ pool }) => pool ?? [])
  // What moves coins, brings treasure or reveals a quest also writes into the chat, at the same moment: players are told
  // of it already.
  const told = role === 'dm' ? [] : [news, treasure, ...(quests ?? []).map(({ log }) => log)]
  const messages = unread.filter(
    ({ at, writtenAt = at }) => !told.some((all) => all?.some((entry) => entry.at === writtenAt)),
  ).length
  const requests = useReviewCount(role === 'dm')
  const asked = useReviewCount(role === 'dm', isAsked)
  return (
    <>
      <HeardRoom />
      <HeardCount count={messages} text={countOf(count, 'unread message')} />
      <HeardCount count={asked} text={`${countOf(requests, 'request')} waiting in Review Inbox`} />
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
  return <Heard>{heard}</Heard>
}

/**
 * Only what changed is said, and it can be read there for as long as it is so. What the room lacks has a banner of its own,
 * and no news when it is over. The DM decides on all but whose turn it is, and hears it from what they press.
 */
export function HeardRoom() {
  const room = useSettledRoom()
  const isOnline = useIsOnline()
  const last = useRef<readonly string[]>([])
  const [heard, setHeard] = useState('')
  const { mode, room: place, play, turn } = roomStatusLines(room)
  const text = [mode, place, play, turn].filter(Boolean).join(' · ')
  const isCalm = isRoomFullySynced(room, isOnline)
  const isKnown = room.lastSync > 0
  const isHost = room.role === 'dm'
  useEffect(() => {
    if (!isKnown) return undefined
    // A new room takes a moment to become what its DM wants.
    const timer = setTimeout(() => {
      const now = text.split(' · ')
      const news = now.filter((part) => !last.current.includes(part))
      const decidesAll = isHost && last.current.length > 0
      last.current = now
      if (!isCalm) setHeard('')
      else if (news.length > 0) setHeard(news.filter((part) => !decidesAll || part === turn).join(' · '))
    }, readingTime)
    return () => clearTimeout(timer)
  }, [text, turn, isCalm, isKnown, isHost])
  return <Heard>{heard}</Heard>
}

function Heard({ children }: { children: string }) {
  return (
    // An open dialog silences everything beside it but what says `aria-live` itself.
    <p role="status" aria-live="polite" className="read-aloud">
      {children}
    </p>
  )
}
