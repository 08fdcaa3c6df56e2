/*
 * Takes what is typed for one conversation and turns it into an outbox entry. The text isn't
 * component state: it is a draft in the chat scope, filed under the conversation's id, so it
 * outlives a switch of conversation, and a copy kept on the device fills it again after a reload.
 * Button and shortcut both end in `sendChatDraft`, which checks, addresses and stores the message,
 * empties the draft and then starts the sending without waiting for it. Only the fault from the
 * last attempt is local.
 */
import { type KeyboardEvent, type RefObject, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { toast } from '#platform/toasts.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { randomId } from '#contract/cryptography.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import {
  type ChatScope,
  chatScopeState,
  type OutboxEntry,
  saveOutbox,
  setChatDraft,
  subscribeChatOutbox,
} from '#rooms/chat/chat-outbox.ts'
import { isPreviewing, PreviewReadOnlyError } from '#storage/state/preview.ts'
import { useKeptFields } from '#shell/drafts/use-kept-fields.ts'
import { modifierKey } from '#shell/shortcuts/modifier-key.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { lengthFault, longestMessage } from '../message-length.ts'
import { addressIn, type Conversation, pickWritingCharacter } from './conversations.ts'
import { sendOutboxEntry } from './send-message.ts'

/**
 * `field` belongs to the parent, which can thereby put the cursor here itself. `purses` serves to
 * find the character that a player writes as.
 */
interface ComposerProps {
  scope: ChatScope
  conversation: Conversation
  purses: readonly Purse[]
  field: RefObject<HTMLTextAreaElement | null>
  takesFocus: boolean
}

/** Where a message is written. What can't be sent stays there, with the reason. */
export function Composer({ scope, conversation, purses, field, takesFocus }: ComposerProps) {
  const { id, name, isOver = false } = conversation
  const { role, purseIds } = useSeat()
  const { viewOnly, live } = useRoomState()
  // View-only stops players alone; the DM can still write.
  const isEnded = viewOnly && role === 'player'
  const { drafts, outbox } = useSyncExternalStore(subscribeChatOutbox, () => chatScopeState(scope))
  const [fault, setFault] = useState('')
  useEffect(() => {
    if (takesFocus) field.current?.focus()
  }, [field, takesFocus])
  const draft = drafts[id] ?? ''
  // An empty draft gives undefined, so there is nothing to keep. The memo hands on the same object
  // until the text changes.
  const kept = useMemo(() => (draft ? { text: draft } : undefined), [draft])
  useKeptFields(`message/${id}`, kept, ({ text: left }) => {
    // A kept text only fills an empty draft; otherwise an older copy could replace what has been
    // typed since. What comes from storage is checked to be a string first.
    if (typeof left === 'string' && !draft) setChatDraft(scope, id, left)
  })
  // Limit and sending go by the trimmed text, while the counter shows the draft as typed: ` Hi `
  // counts 4 and is sent as 2 characters.
  const text = draft.trim()
  const tooLong = lengthFault(text)
  // Looks at the whole scope, so a message on its way in another conversation counts too.
  const isSending = outbox.some(({ status }) => status === 'sending')

  const sendChatDraft = () => {
    // Whoever writes goes on writing, and a phone's keyboard stays open.
    field.current?.focus()
    // The disabled button doesn't stop the shortcut, so the same conditions are checked here.
    if (isEnded || isOver || tooLong) return
    // A second press while the message is on its way means nothing.
    if (!text) return isSending ? undefined : setFault('Write a message first.')
    if (isPreviewing()) return void toast.error(new PreviewReadOnlyError().message)
    // The DM needs no writer, as `addressIn` leaves it out for that role. A player without one
    // can't send, and the draft stays.
    const writer = role === 'player' ? pickWritingCharacter(purseIds, purses) : ''
    if (role === 'player' && !writer) return setFault('Your character is no longer assigned. Ask the host for help.')
    // Ana writing to Ben gives `to: 'player'`, `purseId: 'ana'` and `recipientId: 'ben'`.
    const command = { kind: 'message', id: randomId(), ...addressIn(id, role, writer), text } as const
    const entry: OutboxEntry = { command, thread: id, at: Date.now() }
    // The outbox is read afresh, since the one from the render may lack an entry added since, and
    // saving would drop it. Storing comes before the draft is emptied: if it throws, the text is
    // still in the field.
    saveOutbox(scope, [...chatScopeState(scope).outbox, entry])
    setChatDraft(scope, id, '')
    void sendOutboxEntry(scope, entry)
  }
  const onSubmit = () => {
    sendChatDraft()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter alone stays a line break.
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    sendChatDraft()
  }
  return (
    <Form className="chat-composer" data-tone="paper" onSend={onSubmit}>
      <TextArea
        ref={field}
        grows
        rows={2}
        aria-label={`Message to ${name}`}
        placeholder={`Message ${name}…`}
        disabled={isEnded}
        value={draft}
        onChange={(text) => {
          // The fault was about the earlier attempt, so the first change to the text removes it.
          setFault('')
          setChatDraft(scope, id, text)
        }}
        onKeyDown={onKeyDown}
      />
      <div className="chat-composer-note small hint">
        <span className="figure">
          {draft.length}/{longestMessage}
        </span>
        {isEnded ? (
          <span role="status"> · View-only until the DM resumes play</span>
        ) : isOver ? (
          <span role="status"> · Nobody plays this character now, so nobody would read it. Your text stays here.</span>
        ) : (
          <>
            {!live && ' · Send during any turn'}
            <span className="chat-keys"> · {modifierKey()}+Enter sends</span>
          </>
        )}
        <ErrorLine role="status">{tooLong || fault}</ErrorLine>
      </div>
      <Button
        type="submit"
        title={`Send (${modifierKey()}+Enter)`}
        aria-keyshortcuts="Control+Enter Meta+Enter"
        disabled={!text || isEnded || isOver || tooLong !== ''}
      >
        {isSending && !text ? 'Sending…' : 'Send'}
      </Button>
    </Form>
  )
}
