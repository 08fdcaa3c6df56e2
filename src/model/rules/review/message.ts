import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Conversation, ConversationMessage } from '../../records/npcs/conversation.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import { hasSpeaker, isNpcVisible, isSpeakerThere } from '../npcs/npc-presence.ts'
import { hasLetter, isLetter, isSold } from '../npcs/thread-messages.ts'
import { npcOf, type ReviewRule } from './review-rule.ts'

/** What a character said last, by letter too, and nobody answered yet. */
export const unanswered = remembered(({ messages, heardId }: Conversation): readonly ConversationMessage[] => {
  const settled = messages.findLastIndex(
    (message) => message.id === heardId || (message.author === 'npc' && !isSold(message)),
  )
  return messages.slice(settled + 1).filter(({ author }) => author === 'character')
})

const waitingThreads = remembered((threads: readonly Conversation[]) =>
  threads.filter((thread) => unanswered(thread).length > 0),
)

/**
 * Whether somebody waits for an answer. For talk that is older than the last evening nobody does any more; it stands in the
 * conversation. A letter was paid for, and waits.
 */
export function isAwaited({ journal }: CampaignTable, thread: Conversation): boolean {
  const lastEvening = journal.sessions.findLast(({ endedAt }) => endedAt !== undefined)?.startedAt ?? 0
  return unanswered(thread).some((message) => message.at >= lastEvening || isLetter(message))
}

/** Whether the DM has to answer. Whoever speaks for the NPC reads its letters from anywhere, and all else when they meet it. */
export function asksDmInTalk(table: CampaignTable, npc: Npc, thread: Conversation): boolean {
  if (thread.asksDm) return true
  const reads = hasSpeaker(npc, table) && hasLetter(thread) && isNpcVisible(npc, table)
  return !reads && !isSpeakerThere(npc, table)
}

/** One row for all that a character said since the last answer: what is added meanwhile joins it. */
export const messageReview: ReviewRule<'message'> = {
  kind: 'message',
  type: 'messages',
  waiting: (table) =>
    waitingThreads(table.journal.world?.conversations ?? []).flatMap((thread) => {
      const { npcId, purseId } = thread
      const [first] = unanswered(thread)
      const npc = npcOf(table, npcId)
      const purse = findById(table.purses, purseId)
      // Nobody can answer a character who was removed.
      if (!first || !npc || !purse || !isAwaited(table, thread) || !asksDmInTalk(table, npc, thread)) return []
      return {
        key: `message:${first.id}`,
        kind: 'message',
        type: 'messages',
        id: first.id,
        who: purse.name,
        what: `To ${npc.name}`,
        at: first.at,
        count: 1,
      }
    }),
  outcome: () => 'resolved',
  link: () => '/features/npcs',
}

/** The conversation to which a message belongs. */
export function threadOf({ journal }: CampaignTable, messageId: string): Conversation | undefined {
  return journal.world?.conversations.find(({ messages }) => messages.some(({ id }) => id === messageId))
}
