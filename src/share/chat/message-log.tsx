import {
  Fragment,
  memo,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { type ChatNote, inTalkOrder } from '#model/records/notes/chat-note.ts'
import { canSeeNote } from '#model/rules/journal/can-see-note.ts'
import { isOwnNote, noteThreadId } from '#model/rules/journal/note-threads.ts'
import { characterName } from '#model/rules/party/character-name.ts'
import type { ChatScope, OutboxEntry } from '#rooms/chat/chat-outbox.ts'
import { listPendingCommands } from '#rooms/room-state-store.ts'
import { useChatUnread } from '#shell/chat/use-chat-unread.ts'
import { readAlong } from '#storage/device/message-notices.ts'
import { EarlierEntriesLoader } from '#shell/history/earlier-entries.tsx'
import { ReadReport } from '#shell/history/read-report.tsx'
import { Button } from '#ui/controls/button.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import type { Conversation } from './conversations.ts'
import { DayLine, Message, NewLine, PlayerLine, UnsentMessage } from './message.tsx'

/** How many messages are drawn at first, and with each way up. */
const portion = 100
/** So soon, whoever is back has what came meanwhile. Later on they talk, and the log follows. */
const returning = 10_000
/** A reply that comes this soon after the last one needs no name again. */
const breath = 5 * 60_000
/** So much of what somebody knows is in sight above the first message that they don’t, in pixels. */
const lead = 48

const isSameTalk = (a: ChatNote, b: ChatNote) =>
  a.from === b.from && a.purseId === b.purseId && a.seatId === b.seatId && a.recipientId === b.recipientId

interface MessageLogProps extends Pick<CampaignTable, 'purses' | 'notes'> {
  scope: ChatScope
  conversation: Conversation
  former: Journal['formerCharacters']
  outbox: readonly OutboxEntry[]
  /** Where messages are written. */
  field: RefObject<HTMLTextAreaElement | null>
}

/** What was said in a conversation, from the latest message upwards. */
export const MessageLog = memo(function MessageLog(props: MessageLogProps) {
  const { scope, conversation, purses, former, notes, outbox, field } = props
  const { id, name, isOver } = conversation
  const seat = useSeat()
  const room = useRoomState()
  const isLocked = room.viewOnly && seat.role === 'player'
  const waiting = room.pending > 0 ? listPendingCommands() : []
  const lastReport = useLedgerValue(({ journal: { reports = [], lastTalk } }) =>
    lastTalk ? findById(reports, lastTalk.reportId) : reports.at(-1),
  )
  const { unread, markRead } = useChatUnread()
  const messages = useMemo(
    () => inTalkOrder(notes.filter((note) => canSeeNote(note, seat) && noteThreadId(note, seat) === id)),
    [notes, seat, id],
  )
  const player = room.seats.find(({ purseId }) => purseId === id)
  const lastOfOthers = messages.findLast(({ purseId, seatId, recipientSeatId }) => {
    const reader = purseId === id ? seatId : recipientSeatId
    return player && reader !== undefined && reader !== player.id
  })
  const unsent = outbox.filter(
    ({ thread, command }) => thread === id && !messages.some((note) => note.id === command.id),
  )
  const unreadHere = inTalkOrder(unread.filter((note) => noteThreadId(note, seat) === id))
  const [most, setMost] = useState(portion)
  const { box, sticks, isAtEnd, followScroll, goToEnd, goUpTo, goBackDown } = useLogScroll(unsent.at(-1)?.at ?? 0)
  const firstUnread = unreadHere[0]?.id
  const { isWatched, since, firstNew, beginAt } = useWatch(box, firstUnread)
  // Whoever was away reads on where they left off: at the end, all above it would count as read.
  const firstRow = useRef<HTMLLIElement>(null)
  const readOn = useEffectEvent(() => {
    const isBack = performance.now() - since < returning
    if (!firstUnread) goBackDown()
    else if (isBack && unreadHere.length > 1 && goUpTo(firstRow.current)) beginAt(firstUnread)
  })
  useLayoutEffect(() => {
    if (isWatched) readOn()
  }, [isWatched, firstUnread])
  useEffect(() => {
    if (isWatched && isAtEnd && sticks.current) markRead(id, messages)
  }, [isWatched, isAtEnd, sticks, markRead, id, messages])

  useEffect(() => (isWatched ? readAlong((note) => noteThreadId(note, seat) === id) : undefined), [isWatched, seat, id])

  const unreadFrom = messages.findIndex((note) => note.id === firstUnread)
  const shown = messages.slice(-Math.max(most, unreadFrom < 0 ? 0 : messages.length - unreadFrom + 1))
  /** Who has come to the very first one sees all that is fetched from then on; who is back at the end needs little. */
  const drawAround = (place: 'top' | 'end' | undefined) => {
    if (place === 'end') setMost(portion)
    else if (place === 'top') setMost(most + portion < messages.length ? most + portion : Infinity)
  }
  return (
    <div className="chat-log-frame">
      <div
        ref={box}
        role="log"
        aria-label="Messages"
        className="chat-log"
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it is scrolled with the keyboard, too
        tabIndex={0}
        onScroll={() => drawAround(followScroll())}
      >
        {messages.length + unsent.length === 0 && (
          <EmptyState
            icon={<NavigationEmblem icon="Messages" size={56} />}
            title="No messages yet"
            body={
              isLocked
                ? 'You can write again when the DM resumes play.'
                : !isOver && `Say hello to ${id === 'party' ? 'your party' : name}.`
            }
          />
        )}
        {shown.length === messages.length && (
          <div className="grid justify-center">
            {lastReport && (
              <ReadReport report={lastReport} variant="ghost" label="Read the last session’s messages" messagesFirst />
            )}
            <EarlierEntriesLoader list="notes" />
          </div>
        )}
        <ol>
          {shown.map((note, index) => {
            const before = shown[index - 1]
            const isNewDay = !before || new Date(before.at).toDateString() !== new Date(note.at).toDateString()
            const isAgain = !isNewDay && note.at - before.at < breath && isSameTalk(before, note)
            const { purseId, recipientId } = note
            const nameOf = (character: string) => characterName(character, purses, former)
            return (
              <Fragment key={note.id}>
                {isNewDay && <DayLine at={note.at} />}
                {note.id === firstNew && index > 0 && <NewLine />}
                <Message
                  ref={note.id === firstUnread ? firstRow : undefined}
                  note={note}
                  author={note.from === 'dm' ? 'Dungeon master' : (nameOf(purseId) ?? 'Player')}
                  portrait={findById(purses, purseId)?.portrait}
                  player={note.from === 'dm' ? undefined : findById(room.departed, note.seatId ?? '')?.name}
                  recipient={seat.role === 'dm' && recipientId ? nameOf(recipientId) : undefined}
                  isOwn={isOwnNote(note, seat)}
                  isWaiting={waiting.some((command) => note.id.startsWith(command.id))}
                  isAgain={isAgain}
                />
                {player && note === lastOfOthers && <PlayerLine player={player.name} character={name} />}
              </Fragment>
            )
          })}
          {unsent.map((entry) => (
            <UnsentMessage
              key={entry.command.id}
              scope={scope}
              entry={entry}
              isLocked={isLocked}
              onRetry={() => box.current?.focus({ preventScroll: true })}
              onEdit={() => field.current?.focus()}
            />
          ))}
        </ol>
      </div>
      {!isAtEnd && (
        <Button variant="secondary" className="chat-latest" onClick={goToEnd}>
          Jump to latest <span className="arrow arrow--down">↓</span>
          {unreadHere.length > 0 && (
            <span className="count" aria-hidden>
              {unreadHere.length}
            </span>
          )}
        </Button>
      )}
    </div>
  )
})

/**
 * Keeps the log where its reader is: at the end, while that is in sight, and else at the same messages, whatever comes
 * above or below them. An own message leads to the end.
 */
function useLogScroll(lastWritten: number) {
  const box = useRef<HTMLDivElement>(null)
  const sticks = useRef(true)
  const followed = useRef(0)
  const isShown = useRef(false)
  const anchor = useRef<{ row: HTMLElement; top: number }>(undefined)
  const ledTo = useRef<HTMLElement>(undefined)
  const [isAtEnd, setAtEnd] = useState(true)
  const stick = () => {
    const log = box.current
    if (log && sticks.current) log.scrollTop = log.scrollHeight
  }
  const follow = () => {
    sticks.current = true
    setAtEnd(true)
    stick()
  }
  const goToEnd = () => {
    // The button that leads here is gone now.
    box.current?.focus({ preventScroll: true })
    follow()
  }
  /** Shows a message that lies above what is in sight at the end. Says whether it does. */
  const goUpTo = (row: HTMLElement | null) => {
    const log = box.current
    if (!log || !row || !sticks.current || row.offsetTop >= log.scrollTop) return false
    log.scrollTop = row.offsetTop - lead
    ledTo.current = row
    sticks.current = false
    setAtEnd(false)
    return true
  }
  /** Another device has read it all: whoever was led up for that, and hasn't scrolled since, is at the end again. */
  const goBackDown = () => {
    const [log, row] = [box.current, ledTo.current]
    if (log && row && Math.abs(row.offsetTop - log.scrollTop - lead) < 2) follow()
  }
  /** Gives which end of the log its reader is close to. */
  const followScroll = () => {
    const log = box.current
    // While another tab is open, the log has no height; when it is back, it begins at its top, where no reader went.
    if (!log?.clientHeight || !isShown.current) return undefined
    sticks.current = log.scrollHeight - log.scrollTop - log.clientHeight < 60
    setAtEnd(sticks.current)
    return sticks.current ? 'end' : log.scrollTop < 600 ? 'top' : undefined
  }
  useLayoutEffect(() => {
    if (lastWritten > followed.current) sticks.current = true
    followed.current = Math.max(followed.current, lastWritten)
  }, [lastWritten])
  useLayoutEffect(() => {
    const log = box.current
    if (!log) return
    const held = anchor.current
    if (!sticks.current && held?.row.isConnected) log.scrollTop += held.row.offsetTop - held.top
    stick()
    // One in sight: with what comes below, the first ones may go.
    const rows = [...log.querySelectorAll<HTMLElement>('.chat-note')]
    const row = rows.find(({ offsetTop }) => offsetTop >= log.scrollTop)
    anchor.current = row ? { row, top: row.offsetTop } : undefined
  })
  useEffect(() => {
    // A keyboard that opens on a phone, or a text that grows below.
    const observer = new ResizeObserver(() => {
      isShown.current = Boolean(box.current?.clientHeight)
      stick()
    })
    if (box.current) observer.observe(box.current)
    return () => observer.disconnect()
  }, [])
  return { box, sticks, isAtEnd, followScroll, goToEnd, goUpTo, goBackDown }
}

/** Whether somebody looks at the log, and the first message that was new when they began to, or were back. */
function useWatch(box: RefObject<HTMLElement | null>, firstUnread: string | undefined) {
  const [watch, setWatch] = useState<{ isWatched: boolean; since: number; firstNew?: string | undefined }>({
    isWatched: false,
    since: 0,
  })
  const tell = useEffectEvent((isWatched: boolean) => {
    if (isWatched !== watch.isWatched)
      setWatch({ isWatched, since: performance.now(), firstNew: isWatched ? firstUnread : watch.firstNew })
  })
  useEffect(() => {
    const log = box.current
    if (!log) return undefined
    let isInSight = false
    const look = () => tell(isInSight && document.visibilityState === 'visible')
    const observer = new IntersectionObserver(
      (entries) => {
        isInSight = (entries.at(-1)?.intersectionRatio ?? 0) >= 0.2
        look()
      },
      { threshold: 0.2 },
    )
    observer.observe(log)
    document.addEventListener('visibilitychange', look)
    return () => {
      observer.disconnect()
      document.removeEventListener('visibilitychange', look)
    }
  }, [box])
  return { ...watch, beginAt: (firstNew: string | undefined) => setWatch({ ...watch, firstNew }) }
}
