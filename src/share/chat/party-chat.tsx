/*
 * Draws the chat of one seat: the choice of conversations, the log of the chosen one, the older
 * messages and the composer. The ledger gives purses, notes and former characters, while the
 * outbox store gives drafts, unsent messages and a warning; both meet in the list of
 * conversations. A choice flows up from the radio buttons into state, is kept for the tab, and
 * comes back down as the conversation that log and composer are keyed by. Changing it therefore
 * mounts both anew, with fresh scroll position and local state.
 */
import { reportFailure } from '#ledger/run.ts'
import { Download, Lock, MessageCircle } from 'lucide-react'
import { useEffect, useId, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { noteThreadId } from '#model/rules/journal/note-threads.ts'
import { keepValue, ownersKey, readValue } from '#platform/device-values.ts'
import { type ChatScope, chatScopeState, subscribeChatOutbox } from '#rooms/chat/chat-outbox.ts'
import { useChatNotes, useChatUnread } from '#shell/chat/use-chat-unread.ts'
import { Button } from '#ui/controls/button.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { ChatFace } from './chat-face.tsx'
import { Composer } from './composer.tsx'
import { type Conversation, hasPlayer, listConversations } from './conversations.ts'
import { exportChat } from './export-chat.ts'
import { MessageLog } from './message-log.tsx'
import { OlderMessages } from './older-messages.tsx'

const pursesOf = ({ purses }: CampaignTable) => purses
const formerOf = ({ journal }: CampaignTable) => journal.formerCharacters
/**
 * One shared array instead of a new one per render: a fresh fallback would change the dependencies
 * of the memo below and the props of the memoized log each time.
 */
const none: never[] = []

/** The conversations of a seat: the party's, and those with one other person. */
export function PartyChat({ scope }: { scope: ChatScope }) {
  const seat = useSeat()
  const purses = useLedgerValue(pursesOf) ?? none
  const former = useLedgerValue(formerOf)
  const notes = useChatNotes() ?? none
  // React compares the results by identity, so chatScopeState has to give the same object until
  // something changes, or rendering would not come to rest.
  const { drafts, outbox, warning } = useSyncExternalStore(subscribeChatOutbox, () => chatScopeState(scope))
  const { unread } = useChatUnread()
  const openKey = ownersKey`coinreckon.chat.open.${scope.code}.${scope.seatId}`
  const { lastSync } = useRoomState()
  // Whoever comes to answer a whisper, or back to one, doesn't write to the whole party. Until a player's room has
  // answered, the messages are those of the room before.
  const [{ id: chosen, byMouse }, setChosen] = useState(() => {
    const told = seat.role === 'dm' || lastSync > 0 ? unread : []
    const whispers = told.map((note) => noteThreadId(note, seat)).filter((id) => id !== 'party')
    // The latest unread whisper wins, then what this tab had open, then the party. With unread
    // notes in the threads party, a and b, in this order, b opens. This runs on mount only, so a
    // whisper that comes later doesn't pull the reader away.
    return { id: whispers.at(-1) ?? readValue(openKey, 'sessionStorage') ?? 'party', byMouse: false }
  })
  // Keeps what was chosen, even while the fallback below shows another conversation.
  useEffect(() => void keepValue(openKey, chosen, 'sessionStorage'), [openKey, chosen])
  const field = useRef<HTMLTextAreaElement>(null)
  // An emptied draft no longer holds its conversation in the list.
  const written = Object.keys(drafts).filter((id) => drafts[id])
  // Joined into one string because the arrays are new with each render, while equal strings leave
  // the memo alone: typing on in a draft changes nothing here. Chosen a, with a draft and an
  // unsent message in b, gives a, b, b, so an id may come twice. No id may contain a line break.
  const held = [chosen, ...written, ...outbox.map(({ thread }) => thread)].join('\n')
  const conversations = useMemo(
    () => listConversations({ purses, notes }, seat, held.split('\n').filter(Boolean), former),
    [purses, notes, seat, held, former],
  )
  // A chosen id that isn't listed falls back to the first conversation, and the state stays as it
  // is, so the choice shows again once it is listed.
  const conversation = conversations.find(({ id }) => id === chosen) ?? conversations[0]
  if (!conversation) return null
  const unreadIn = (id: string) => unread.filter((note) => noteThreadId(note, seat) === id).length
  return (
    <section className="chat" aria-label="Live party chat">
      <ConversationChoice
        conversations={conversations}
        value={conversation.id}
        onChange={setChosen}
        unreadIn={unreadIn}
      />
      <div className="chat-thread">
        <header className="chat-head">
          {conversation.id === 'party' ? (
            <MessageCircle className="ico" aria-hidden />
          ) : (
            <Lock className="ico" aria-hidden />
          )}
          <h2 className="subheading">{conversation.name}</h2>
          <Audience {...conversation} isPlayer={seat.role === 'player'} />
          {outbox.some(({ status }) => status !== 'sending') && (
            <Button
              variant="ghost"
              className="as-icon"
              onClick={() =>
                void reportFailure(() => exportChat(scope), 'Could not export unsent chat. It is still in this tab.')
              }
            >
              <Download className="ico" aria-hidden />
              <span>Export unsent chat</span>
            </Button>
          )}
        </header>
        {warning && (
          <p role="status" className="banner banner--danger">
            {warning}
          </p>
        )}
        <MessageLog
          key={`log ${conversation.id}`}
          scope={scope}
          conversation={conversation}
          outbox={outbox}
          field={field}
          purses={purses}
          former={former}
          notes={notes}
        />
        <OlderMessages scope={scope} thread={conversation.id} />
        <Composer
          key={`composer ${conversation.id}`}
          scope={scope}
          conversation={conversation}
          purses={purses}
          field={field}
          takesFocus={byMouse}
        />
      </div>
    </section>
  )
}

/** Who reads what is written here. */
function Audience({ id, isOver, isPlayer }: Conversation & { isPlayer: boolean }) {
  // The seats decide whether a character has a player now. A conversation that is over never gets
  // the hint that nobody plays the character.
  const { seats } = useRoomState()
  const isWithCharacter = id !== 'party' && id !== 'dm'
  const isAlone = isWithCharacter && !isOver && !hasPlayer(id, seats)
  return (
    <p className="small hint">
      <span>{id === 'party' ? 'Everyone in this room' : 'Private conversation'}</span>
      {isPlayer && isWithCharacter && !isAlone && <span> · The DM can read it</span>}
      {isAlone && (
        <span> · Nobody plays this character now{isPlayer ? ': only the DM can read it until somebody does' : ''}</span>
      )}
    </p>
  )
}

interface ConversationChoiceProps {
  conversations: readonly Conversation[]
  value: string
  /**
   * Both values travel together, so the composer that mounts for the new conversation already
   * knows whether to take the focus.
   */
  onChange: (choice: { id: string; byMouse: boolean }) => void
  unreadIn: (id: string) => number
}

/** Whoever chooses with a mouse writes next; a finger would bring up the keyboard, and arrow keys have to go on. */
const isMouse = (event: Event) => event instanceof PointerEvent && event.pointerType === 'mouse'

/**
 * The value is the conversation on display, not the stored choice, so the checked button matches
 * the log even after a fallback.
 */
function ConversationChoice({ conversations, value, onChange, unreadIn }: ConversationChoiceProps) {
  // The shared name makes the radio buttons one group, in which arrow keys move the choice; being
  // unique, it doesn't mix with other groups on the page.
  const name = useId()
  return (
    <fieldset className="chat-talks">
      <legend className="read-aloud">Conversation</legend>
      {conversations.map((conversation) => {
        const { id } = conversation
        // Screen readers hear the full number, while the badge stops at 99: 120 unread are read as
        // 120 and drawn as 99+.
        const unread = unreadIn(id)
        return (
          <label key={id} className="chat-talk">
            <input
              type="radio"
              name={name}
              value={id}
              checked={id === value}
              onChange={({ nativeEvent }) => onChange({ id, byMouse: isMouse(nativeEvent) })}
            />
            {id === 'party' ? (
              <span className="chat-party">
                <NavigationEmblem icon="Messages" size={28} />
              </span>
            ) : (
              <ChatFace {...conversation} isDm={id === 'dm'} />
            )}
            <span className="name">{conversation.name}</span>
            {unread > 0 && (
              <>
                <span className="read-aloud"> ({unread} unread)</span>
                <span className="count" aria-hidden>
                  {unread > 99 ? '99+' : unread}
                </span>
              </>
            )}
          </label>
        )
      })}
    </fieldset>
  )
}
