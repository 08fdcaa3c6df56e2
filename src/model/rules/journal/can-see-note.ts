import type { Actor } from '../../records/actor.ts'
import type { ChatNote } from '../../records/notes/chat-note.ts'

/** Whether somebody may read a message: the party's all; a private one the DM, and whose characters wrote or got it. */
export function canSeeNote(
  { to, purseId, recipientId }: Pick<ChatNote, 'to' | 'purseId' | 'recipientId'>,
  seat: Pick<Actor, 'role' | 'purseIds'>,
): boolean {
  if (to === 'party' || seat.role === 'dm') return true
  return seat.purseIds.includes(purseId) || (recipientId !== undefined && seat.purseIds.includes(recipientId))
}
