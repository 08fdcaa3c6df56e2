import type { Conversation, ConversationMessage } from '../../records/npcs/conversation.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import type { CommandContext } from '../command-context.ts'
import { isUnplayed } from './trades.ts'

/** Adds to what a character and an NPC have said to each other; a message that is there already isn't said again. */
export function writeThread(
  context: CommandContext,
  { npcId, purseId }: Pick<Conversation, 'npcId' | 'purseId'>,
  message: ConversationMessage,
): void {
  const { journal } = context.draft
  journal.world ??= emptyWorld()
  const { conversations } = journal.world
  const id = `${npcId}:${purseId}`
  let thread = conversations.find((each) => each.id === id)
  if (!thread) {
    thread = { id, npcId, purseId, messages: [] }
    conversations.push(thread)
  }
  if (thread.messages.some((each) => each.id === message.id)) return
  thread.messages.push(message)
  // Somebody else may speak for the NPC since the last question, or nobody who is there.
  if (message.author !== 'character') return
  if (isUnplayed(context, npcId)) thread.asksDm = true
  else delete thread.asksDm
}
