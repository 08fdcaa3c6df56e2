import type { Rights } from '../../records/actor.ts'
import type { ChatNote } from '../../records/notes/chat-note.ts'

/** Whether somebody wrote a message. In what they read, only others who played their character have a seat. */
export function isOwnNote(
  { from, purseId, seatId }: Pick<ChatNote, 'from' | 'purseId' | 'seatId'>,
  { role, purseIds }: Rights,
): boolean {
  return from === role && (role === 'dm' || (purseIds.includes(purseId) && !seatId))
}

/**
 * The conversation in which somebody finds a message: `party`, `dm`, or the character that it is held with. What two
 * players write to each other, the DM finds in one of both, whoever wrote it.
 */
export function noteThreadId(
  { to, purseId, recipientId = purseId }: Pick<ChatNote, 'to' | 'purseId' | 'recipientId'>,
  { role, purseIds }: Rights,
): string {
  if (to === 'party') return 'party'
  if (role === 'dm') return purseId < recipientId ? purseId : recipientId
  if (to === 'dm') return 'dm'
  return purseIds.includes(purseId) ? recipientId : purseId
}
