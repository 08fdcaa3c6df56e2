import { CircleAlert, Clock } from 'lucide-react'
import { memo, type Ref } from 'react'
import { clsx } from 'clsx'
import { aroundNames } from '#model/base/text.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { addToDraft, type ChatScope, dropFromOutboxes, type OutboxEntry } from '#rooms/chat/chat-outbox.ts'
import { Button } from '#ui/controls/button.tsx'
import { ChatFace } from './chat-face.tsx'
import { sendOutboxEntry } from './send-message.ts'

const clock = new Intl.DateTimeFormat(undefined, { hour: 'numeric', minute: '2-digit' })
const day = new Intl.DateTimeFormat(undefined, { dateStyle: 'full' })

/** A time from a file may lie beyond all calendars. */
const dateOf = (at: number) => new Date(Math.min(at, 8.64e15))

/** What had no connection tells its own day among those with which it came. */
function Time({ at, writtenAt = at }: Pick<ChatNote, 'at' | 'writtenAt'>) {
  const date = dateOf(writtenAt)
  const moment = formatMoment(date.getTime())
  return (
    <time dateTime={date.toISOString()} title={moment}>
      {date.toDateString() === dateOf(at).toDateString() ? clock.format(date) : moment}
    </time>
  )
}

interface MessageProps {
  ref?: Ref<HTMLLIElement> | undefined
  note: ChatNote
  author: string
  portrait: string | undefined
  /** Named to the DM where they are gone: by now, somebody else may play the author. */
  player: string | undefined
  /** Named where a third person reads along. */
  recipient: string | undefined
  isOwn: boolean
  /** It tells of something that the room doesn't have yet, such as a gift. */
  isWaiting: boolean
  /** The same person has just spoken. */
  isAgain: boolean
}

export const Message = memo(function Message(props: MessageProps) {
  const { ref, note, author, portrait, player, recipient, isOwn, isWaiting, isAgain } = props
  return (
    <li ref={ref} className={clsx('chat-note', isOwn && 'chat-note--own', isAgain && 'chat-note--again')}>
      {!isOwn && !isAgain && <ChatFace name={author} portrait={portrait} isDm={note.from === 'dm'} />}
      <span className={isOwn || isAgain ? 'read-aloud' : 'name'}>
        {isOwn ? 'You' : author}
        {player && <span className="hint"> ({player})</span>}
        {recipient && <span className="hint"> to {recipient}</span>}
      </span>
      {/* What a command tells is a sentence of ours; what somebody wrote goes the way of its own script. */}
      <p>{note.id.includes('-note') ? aroundNames(note.text) : note.text}</p>
      <span className="chat-at">
        <Time at={note.at} writtenAt={note.writtenAt} />
        {isOwn && (isWaiting ? ' · Waiting' : ' · Sent')}
      </span>
    </li>
  )
})

interface UnsentMessageProps {
  scope: ChatScope
  entry: OutboxEntry
  isLocked: boolean
  /** Both take the button away, and with it the place of whoever uses the keyboard. */
  onRetry: () => void
  onEdit: () => void
}

/** Still a slip of paper: the room doesn't have it yet. */
export function UnsentMessage({ scope, entry, isLocked, onRetry, onEdit }: UnsentMessageProps) {
  const { command, status, error, thread } = entry
  const isSending = status === 'sending'
  /** What the room has refused is nowhere else: it can be written anew. */
  const takeBack = () => {
    addToDraft(scope, thread, command.text)
    dropFromOutboxes((id) => id === command.id)
    onEdit()
  }
  const retry = () => {
    void sendOutboxEntry(scope, entry)
    onRetry()
  }
  return (
    <li
      className={clsx('chat-note chat-note--own chat-note--slip', !isSending && 'chat-note--failed')}
      // It is heard once: as sent, or that it failed.
      aria-live={isSending ? 'off' : undefined}
    >
      <span className="read-aloud">You</span>
      <p data-tone="paper">{command.text}</p>
      {isSending ? (
        <span className="chat-at">
          <Clock className="ico" aria-hidden />
          Sending…
        </span>
      ) : (
        <>
          <span className="chat-at">
            <span className="error">
              <CircleAlert className="ico" aria-hidden />
              Failed — not confirmed
            </span>{' '}
            {error || 'Retry when you are connected.'}
          </span>
          <span className="chat-slip-acts">
            {status === 'refused' && (
              <Button variant="ghost" onClick={takeBack}>
                Edit
              </Button>
            )}
            <Button variant="secondary" disabled={isLocked} onClick={retry}>
              Retry
            </Button>
          </span>
        </>
      )}
    </li>
  )
}

/** Where another day begins. */
export function DayLine({ at }: { at: number }) {
  return <li className="chat-line hint">{day.format(dateOf(at))}</li>
}

/** Where somebody left off reading. */
export function NewLine() {
  return <li className="chat-line chat-line--new">New messages</li>
}

/** Where the talk with an earlier player ends: an answer to it would reach somebody else. */
export function PlayerLine({ player, character }: { player: string; character: string }) {
  return (
    <li className="chat-line hint">
      {player} plays {character} now, and can’t read what is above
    </li>
  )
}
