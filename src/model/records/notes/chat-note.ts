import { byId, cutText } from '../../base/text.ts'
import { fieldsOf, firstOfEach, listIn, textOf, timeOf, trimmedText } from '../lists/stored-list.ts'

/** A message between the DM and the players. */
export interface ChatNote {
  id: string
  at: number
  /** When it was written, where it came later: it had no connection. */
  writtenAt?: number
  from: 'dm' | 'player'
  to: 'party' | 'dm' | 'player'
  /** The character that a note to a player is for. */
  recipientId?: string
  /** The character whose thread it belongs to; empty only when the DM writes to the party. */
  purseId: string
  /** The seat that played `purseId` then, or got the message for it, where somebody else may play the character by now. */
  seatId?: string
  /** The same of `recipientId`. */
  recipientSeatId?: string
  text: string
}

/** A message without its words. */
export type NoteHead = Omit<ChatNote, 'text'>

/** A message as it can be kept, or null for what is none: nobody sent it, it says nothing, or it reaches nobody. */
export function normalizeMessage(value: unknown): ChatNote | null {
  const stored = fieldsOf(value) ?? {}
  const { from, to } = stored
  const [id, purseId, recipientId] = [textOf(stored['id']), textOf(stored['purseId']), textOf(stored['recipientId'])]
  const text = cutText(trimmedText(stored['text']), 500)
  if (!id || !text || (from !== 'dm' && from !== 'player')) return null
  const [seatId, recipientSeatId] = [textOf(stored['seatId']), textOf(stored['recipientSeatId'])]
  const seats = { ...(seatId && { seatId }), ...(recipientSeatId && { recipientSeatId }) }
  const writtenAt = timeOf(stored['writtenAt'])
  const times = { at: timeOf(stored['at']), ...(writtenAt > 0 && { writtenAt }) }
  const note: Omit<ChatNote, 'to'> = { id, ...times, from, purseId, ...seats, text }
  if (to === 'player') return from === 'player' && purseId && recipientId ? { ...note, to, recipientId } : null
  if (to === 'party') return from === 'dm' || purseId ? { ...note, to } : null
  return purseId ? { ...note, to: 'dm' } : null
}

/** The messages of a list, or of the record that keeps it, in the order of a conversation. */
export function normalizeMessages(stored: unknown): ChatNote[] {
  const notes = listIn(stored, 'notes').flatMap((entry) => normalizeMessage(entry) ?? [])
  return inTalkOrder(firstOfEach(notes, 'id'))
}

/** A campaign may hold its messages in any order. */
export function inTalkOrder(notes: readonly ChatNote[]): ChatNote[] {
  return notes.toSorted((a, b) => a.at - b.at || byId(a, b))
}

/** The messages of two devices together; what is held already stays as it is. */
export function mergeMessages(held: readonly ChatNote[], incoming: readonly ChatNote[]): ChatNote[] {
  return normalizeMessages([...held, ...incoming])
}
