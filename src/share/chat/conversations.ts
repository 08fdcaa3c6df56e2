import type { SeatEntry } from '#contract/rooms/room-answers.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import type { Actor } from '#model/records/actor.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterControl } from '#model/rules/characters/character-control.ts'
import { characterName } from '#model/rules/party/character-name.ts'
import { canSeeNote } from '#model/rules/journal/can-see-note.ts'
import { noteThreadId } from '#model/rules/journal/note-threads.ts'
import type { MessageCommand } from '#rooms/chat/chat-outbox.ts'

type Reader = Pick<Actor, 'role' | 'purseIds'>

export interface Conversation {
  /** `party`, `dm`, or the character that it is held with. */
  id: string
  name: string
  portrait?: string | undefined
  /** Nobody plays that character any more: what was written stays readable. */
  isOver?: boolean
}

const isPlayed = (purse: Purse) => characterControl(purse) === 'player'

/** Whether a player sits there for a character. Before the room has answered, nobody is known to be missing. */
export function hasPlayer(purseId: string, seats: readonly Pick<SeatEntry, 'purseId'>[]): boolean {
  return seats.length === 0 || seats.some((seat) => seat.purseId === purseId)
}

/**
 * The conversations of a seat. `written` are those that it has open, or where it has something that isn't sent yet: in none
 * of them, words that are meant for one alone may come before others.
 */
export function listConversations(
  { purses, notes }: Pick<CampaignTable, 'purses' | 'notes'>,
  seat: Reader,
  written: readonly string[] = [],
  former?: Journal['formerCharacters'],
): Conversation[] {
  const partners = purses.filter(
    (purse) => isPlayed(purse) && !(seat.role === 'player' && seat.purseIds.includes(purse.id)),
  )
  const open: Conversation[] = [
    { id: 'party', name: 'Party chat' },
    ...(seat.role === 'player' ? [{ id: 'dm', name: 'Dungeon master' }] : []),
    ...partners.map(({ id, name, portrait }) => ({ id, name, portrait })),
  ]
  const known = new Set(open.map(({ id }) => id))
  const threads = notes.filter((note) => canSeeNote(note, seat)).map((note) => noteThreadId(note, seat))
  const over = [...new Set([...threads, ...written])].filter((id) => !known.has(id))
  // Until the room has answered, nobody is known to be missing.
  const isOver = purses.length > 0
  const nameOf = (id: string) => characterName(id, purses, former) ?? (isOver ? 'Former character' : 'Somebody')
  return [...open, ...over.map((id) => ({ id, name: nameOf(id), isOver }))]
}

/**
 * The character for whom a player writes. One that this device doesn't know may still be the seat's: the room decides.
 * Empty when there is none.
 */
export function pickWritingCharacter(purseIds: readonly string[], purses: readonly Purse[]): string {
  const own = purses.find((purse) => purseIds.includes(purse.id) && isPlayed(purse))
  return own?.id ?? purseIds.find((id) => !purses.some((purse) => purse.id === id)) ?? ''
}

/** Whom a message of a conversation goes to, and whom it comes from. */
export function addressIn(
  thread: string,
  role: Reader['role'],
  writer: string,
): Pick<MessageCommand, 'to' | 'purseId' | 'recipientId'> {
  if (thread === 'party') return { to: 'party', purseId: role === 'dm' ? '' : writer }
  if (role === 'dm') return { to: 'dm', purseId: thread }
  if (thread === 'dm') return { to: 'dm', purseId: writer }
  return { to: 'player', purseId: writer, recipientId: thread }
}
