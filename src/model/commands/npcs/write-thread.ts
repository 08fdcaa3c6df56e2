import type { Conversation, ConversationMessage } from '../../records/npcs/conversation.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import type { CommandContext } from '../command-context.ts'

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
  if (thread.messages.every((each) => each.id !== message.id)) thread.messages.push(message)
}
