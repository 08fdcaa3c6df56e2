import type { Actor, Rights } from '../../records/actor.ts'
import type { NoteHead } from '../../records/notes/chat-note.ts'

type Address = Pick<NoteHead, 'to' | 'purseId' | 'recipientId' | 'seatId' | 'recipientSeatId'>

/**
 * Whether somebody may read a message: the party's all; a private one the DM, and whoever played the characters that
 * wrote or got it.
 */
export function canSeeNote(
  { to, purseId, recipientId, seatId, recipientSeatId }: Address,
  { id, role, purseIds }: Rights & Partial<Pick<Actor, 'id'>>,
): boolean {
  const plays = (character: string | undefined, seat = id) =>
    character !== undefined && purseIds.includes(character) && seat === id
  return to === 'party' || role === 'dm' || plays(purseId, seatId) || plays(recipientId, recipientSeatId)
}
