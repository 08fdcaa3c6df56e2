import { useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Conversation } from '#model/records/npcs/conversation.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { hasLetter, isKept, isRumour } from '#model/rules/npcs/thread-messages.ts'
import { unanswered } from '#model/rules/review/message.ts'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { ShareRumourButton } from '../talk/services/share-rumour-button.tsx'
import { useMessageKept } from './keep-message.tsx'

interface NpcThreadProps {
  npc: Pick<Npc, 'id' | 'name'> & Partial<Npc>
  character: Pick<Purse, 'id' | 'name'>
  thread: Conversation | undefined
  isHere: boolean
  /** Whether the user speaks for the NPC. */
  mayAnswer: boolean
  onWrite?: (() => void) | undefined
}

/** As many as a phone shows above the field for the next one. */
const latest = 8

/** What an NPC and a character have said to each other, and what the user can add. */
export function NpcThread({ npc, character, thread, isHere, mayAnswer, onWrite }: NpcThreadProps) {
  const writesBack = mayAnswer && thread !== undefined && hasLetter(thread)
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  // Whoever speaks for an NPC doesn't speak for those who come to them.
  const isOwn = isDm || seat.purseIds.includes(character.id)
  const [isWhole, setWhole] = useState(false)
  const messages = thread?.messages ?? []
  const isAsked = thread !== undefined && unanswered(thread).length > 0
  const earlier = Math.max(messages.length - latest, 0)
  return (
    <>
      {earlier > 0 && (
        <Button variant="ghost" className="justify-self-start" onClick={() => setWhole(!isWhole)}>
          {isWhole ? 'Show only the latest' : `Show ${countOf(earlier, 'earlier message')}`}
        </Button>
      )}
      {/* Readers hear each answer, but not what was said before: another conversation, or more of it, is another list. */}
      <ul key={`${character.id}/${isWhole}`} className="people-thread" aria-live="polite">
        {messages.slice(isWhole ? 0 : earlier).map(({ id, author, text }) => (
          <li key={id}>
            <strong>
              {author === 'npc' ? npc.name : character.name}
              <span className="read-aloud">:</span>
            </strong>{' '}
            {text}
            {isRumour({ id }) && (
              <p className="flex flex-wrap items-center gap-x-3">
                <Badge>Rumour</Badge>
                <ShareRumourButton text={text} npcName={npc.name} purseId={character.id} />
              </p>
            )}
          </li>
        ))}
      </ul>
      {isAsked && !mayAnswer && <p className="small hint">No answer yet.</p>}
      {isHere && !isDm && thread && messages.length > 0 && !isKept(thread) && (
        <p className="small hint">
          You can read this only while {npc.name} is near. Write what matters into your{' '}
          <TextLink href="/features/journal">journal</TextLink>.
        </p>
      )}
      {isHere || writesBack ? (
        <MessageForm
          key={character.id}
          npcId={npc.id}
          npcName={npc.name}
          purseId={character.id}
          isAsked={mayAnswer && isAsked}
          isOverheard={!mayAnswer && Boolean(npc.controllerPurseId)}
          isHere={isHere}
          speaksFor={isHere && isOwn ? (mayAnswer ? 'both' : 'character') : 'npc'}
          onWrite={onWrite}
        />
      ) : (
        <p className="hint">
          {mayAnswer ? `${npc.name} isn’t where ${character.name} is.` : "Visit this NPC's location to interact."}{' '}
          {isDm && (
            // A new campaign's party is nowhere, and nothing else here says where that changes.
            <ArrowLink href="/market">Party location</ArrowLink>
          )}
        </p>
      )}
    </>
  )
}

interface MessageFormProps {
  npcId: string
  npcName: string
  purseId: string
  /** The character waits for an answer. */
  isAsked: boolean
  /** Another player speaks for the NPC. */
  isOverheard: boolean
  /** Both are at one place; else it is a letter that is answered. */
  isHere: boolean
  /** Whom the user may speak for; for both, it is mostly the NPC. */
  speaksFor: 'character' | 'npc' | 'both'
  onWrite?: (() => void) | undefined
}

function MessageForm(props: MessageFormProps) {
  const { npcId, npcName, purseId, isAsked, isOverheard, isHere, speaksFor, onWrite } = props
  const edit = useTextDraft({ form: `npc-message/${npcId}/${purseId}`, subject: 'message' })
  const { text } = edit
  const [speaksAsNpc, setSpeaksAsNpc] = useState(true)
  const asNpc = speaksFor === 'both' ? speaksAsNpc : speaksFor === 'npc'
  // Letters are answered from anywhere.
  const forget = useMessageKept({
    npcId,
    npcName,
    purseId,
    text: isHere ? text : '',
    giveUp: edit.giveUp,
  })
  return (
    <WorldActionForm
      label={asNpc ? 'Send NPC response' : 'Speak to NPC'}
      variant={isAsked ? 'primary' : 'secondary'}
      edit={edit}
      submit={() => ({ kind: 'npc-message', npcId, purseId, asNpc, text })}
      onDone={forget}
    >
      <LongTextField
        label="Message"
        hint={isOverheard && `Another player speaks for ${npcName} and reads this.`}
        required
        rows={2}
        maxLength={2000}
        value={text}
        onChange={(written) => {
          edit.write(written)
          onWrite?.()
        }}
      />
      {isHere && speaksFor !== 'character' && (
        <CheckboxRow
          label={`Speak as ${npcName}`}
          checked={asNpc}
          disabled={speaksFor === 'npc'}
          onChange={setSpeaksAsNpc}
        />
      )}
    </WorldActionForm>
  )
}
