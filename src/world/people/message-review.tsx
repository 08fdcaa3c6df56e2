/*
 * Turns a row of the request list into a card that decides on a character's messages to an NPC.
 * The outer component finds the thread and its NPC, and draws nothing when either is missing. The
 * inner card lists the unanswered messages, keeps the reply as a draft, and sends one of two
 * commands under the row's id: the reply itself, or a note that the messages were heard.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { answerTo } from '#model/base/derived-id.ts'
import type { Conversation } from '#model/records/npcs/conversation.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { threadHref } from '#model/rules/answers/people-answers.ts'
import { npcOf } from '#model/rules/npcs/barter/barter-table.ts'
import { isNpcVisible, npcPresentForGroups } from '#model/rules/npcs/npc-presence.ts'
import { hasLetter } from '#model/rules/npcs/thread-messages.ts'
import { purseStandpoints } from '#model/rules/party/group-members.ts'
import { threadOf, unanswered } from '#model/rules/review/message.ts'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import './people.css'

/** What a character said or wrote to somebody of the world, in every list of requests. */
export function MessageReview(props: ReviewCardProps) {
  const thread = threadOf(props.table, props.row.id)
  const npc = thread && npcOf(props.table, thread.npcId)
  // Card calls hooks and reads the thread at once, so the check has to stand out here: hooks may
  // not follow an early return.
  return npc && <Card {...props} thread={thread} npc={npc} />
}

interface CardProps extends ReviewCardProps {
  thread: Conversation
  npc: Npc
}

function Card({ table, thread, npc, ...props }: CardProps) {
  const { command } = useLedgerActions()
  const { npcId, purseId } = thread
  // Later messages are answered with the same words.
  const edit = useTextDraft({
    form: `npc-message/${npcId}/${purseId}`,
    subject: 'answer of an NPC',
    isOver: props.decided !== undefined,
  })
  const { text } = edit
  const { id, who } = props.row
  // The last of these gives the id that goes out with "No answer needed"; when the list is empty,
  // the row's own id is sent instead.
  const messages = unanswered(thread)
  // A thread for which `hasLetter` holds can be answered wherever the NPC is; any other needs the
  // NPC present for the purse's standpoints. When this is false, the text field and `onApprove`
  // are both left out, so a draft written earlier can't be sent.
  const canAnswer = hasLetter(thread) || npcPresentForGroups(npc, table, purseStandpoints(table, purseId))
  return (
    <ReviewDecisionCard
      {...props}
      edit={edit}
      label="Message"
      endsAs="resolved"
      approveLabel="Send NPC response"
      {...(!text.trim() && { approveBlocked: canAnswer ? `Write what ${npc.name} says.` : '' })}
      {...(canAnswer && {
        // The text goes out as typed, since `trim` only decides whether approval is blocked: two
        // spaces block it, while a reply with a space in front keeps that space.
        onApprove: () => command(answerTo(id, { kind: 'npc-message', npcId, purseId, asNpc: true, text })),
      })}
      denyLabel="No answer needed"
      onDeny={() =>
        command(answerTo(id, { kind: 'npc-message-heard', npcId, purseId, messageId: messages.at(-1)?.id ?? id }))
      }
      receiptHref={threadHref(thread)}
      receiptLabel="Open the conversation"
    >
      <div className="grid gap-2">
        <ul className="people-thread">
          {messages.map((message) => (
            <li key={message.id}>{message.text}</li>
          ))}
        </ul>
        {canAnswer ? (
          <LongTextField label={`${npc.name} says`} rows={2} maxLength={2000} value={text} onChange={edit.write} />
        ) : (
          <p className="small hint">
            {npc.name} isn’t where {who} is. They can talk when they meet again.
          </p>
        )}
        {canAnswer && !isNpcVisible(npc, table) && (
          <p className="small hint">
            {who} reads the answer once players can see {npc.name} again.
          </p>
        )}
      </div>
    </ReviewDecisionCard>
  )
}
