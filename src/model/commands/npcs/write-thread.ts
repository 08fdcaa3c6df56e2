import type { TableDraft } from '../../records/campaign-table.ts'
import type { Conversation, ConversationMessage } from '../../records/npcs/conversation.ts'
import { emptyWorld } from '../../records/world/world-state.ts'

interface Talk extends Pick<Conversation, 'npcId' | 'purseId'> {
  /** Whether the DM answers by now; what asks nothing, such as a rumour, leaves that as it was. */
  asksDm?: boolean
}

/** Adds to what a character and an NPC have said to each other; a message that is there already isn't said again. */
export function writeThread(draft: TableDraft, { npcId, purseId, asksDm }: Talk, message: ConversationMessage): void {
  draft.journal.world ??= emptyWorld()
  const { conversations } = draft.journal.world
  const id = `${npcId}:${purseId}`
  const thread = conversations.find((each) => each.id === id)
  if (thread && asksDm !== undefined) thread.asksDm = asksDm || undefined
  if (!thread) conversations.push({ id, npcId, purseId, messages: [message], ...(asksDm && { asksDm }) })
  else if (thread.messages.every((each) => each.id !== message.id)) thread.messages.push(message)
}
