import { findById } from '#model/base/index-of-id.ts'

/** A seat's holder within a sentence, as in "It is the DM's turn.": the DM's seat is named by what it is. */
export function seatInSentence(name: string): string {
  return name === 'Dungeon master' ? 'the DM' : name
}

interface NamedSeat {
  id: string
  name: string
  purseId?: string
}

/** What tells a seat's holder from the others: of two who share a name, their character does. */
export function nameAtTable(
  { id, name, purseId = '' }: NamedSeat,
  seats: readonly NamedSeat[],
  purses: readonly { id: string; name: string }[],
): string {
  const isShared = seats.some((other) => other.id !== id && other.name === name)
  const character = isShared && findById(purses, purseId)?.name
  return character ? `${name} (${character})` : name
}
