import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { id, timestamp, trimmed } from '../fields.ts'

const conversationMessageSchema = z.strictObject({
  /** The id of the command that wrote it, for letters, answers and rumours with an ending of its own. */
  id,
  author: z.enum(['character', 'npc']),
  text: trimmed(1, 2000),
  at: timestamp,
})

export type ConversationMessage = z.infer<typeof conversationMessageSchema>

/** All that one character and one NPC have said to each other. */
export const npcConversationThreadSchema = z.strictObject({
  /** The NPC's id, a colon and the character's, so it may be longer than other ids. */
  id: z.string().min(1).max(301),
  npcId: id,
  purseId: id,
  messages: z.array(conversationMessageSchema),
  /** Up to this message, the DM needed to answer nothing. */
  heardId: id.optional(),
  /** The player who speaks for the NPC isn't at the table: the DM answers. */
  asksDm: dmOnly(z.literal(true).optional()),
})

export type Conversation = z.infer<typeof npcConversationThreadSchema>
